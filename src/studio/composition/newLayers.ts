import { FULL_CROP } from './crop';
import { type Box, designFrameFor, frameBox, type Orientation, type Size } from './frame';
import { clampLayerBox } from './remap';
import type { CanvasSource, Crop, SourceBox } from './sources';
import { clamp } from './values';

const MARGIN = 28;
const USUAL_ASPECT = 16 / 9;
const LEAST_SHARE = 0.02;
const isPositive = (value: number): boolean => Number.isFinite(value) && value > 0;

/** New layers step down and to the right, so that none hides another. */
const cascade = (index: number): number => (Math.max(0, index) % 5) * 28 + 40;

export const defaultCameraBox = (index: number, orientation: Orientation, aspect = USUAL_ASPECT): Box => {
  const { width, height } = designFrameFor(orientation);
  const isFirst = index === 0;
  const shape = isPositive(aspect) ? clamp(aspect, 0.2, 5) : USUAL_ASPECT;
  const wanted = isFirst ? Math.min(254, width - 2 * MARGIN) : 0.28 * width;
  const scale = Math.min(
    1,
    (width - 2 * MARGIN) / Math.max(1, wanted),
    (height - 2 * MARGIN) / Math.max(1, wanted / shape),
  );
  const w = wanted * scale;
  const h = (wanted / shape) * scale;
  const firstX = orientation === 'landscape' ? 589 : width - w - MARGIN;
  const x = isFirst ? firstX : cascade(index);
  const y = isFirst ? 87 : cascade(index);
  const held = { x: clamp(x, MARGIN, width - w - MARGIN), y: clamp(y, MARGIN, height - h - MARGIN), w, h };
  return clampLayerBox(held, orientation);
};

/** Crops a picture to the shape of its box. A tall picture keeps its upper part, where the face is. */
export const cropToAspect = (pictureAspect: number, boxAspect: number): Crop | undefined => {
  const picture = isPositive(pictureAspect) ? pictureAspect : USUAL_ASPECT;
  if (!(boxAspect > 0) || Math.abs(picture - boxAspect) < 0.01) return undefined;
  if (picture > boxAspect) {
    const w = boxAspect / picture;
    return { x: (1 - w) / 2, y: 0, w, h: 1 };
  }
  const h = picture / boxAspect;
  return { x: 0, y: (1 - h) * 0.35, w: 1, h };
};

/** Fills a box with a part of a picture. Everything outside that part stays hidden. */
export const cropWithin = (part: Crop, pictureAspect: number, boxAspect: number): Crop => {
  const { x, y, w, h } = cropToAspect((part.w * pictureAspect) / part.h, boxAspect) ?? FULL_CROP;
  return { x: part.x + x * part.w, y: part.y + y * part.h, w: w * part.w, h: h * part.h };
};

/**
 * Carries a crop over when the camera's picture gets another shape. Both pictures have the same middle, and the wider
 * one shows more at the sides. The new crop has the shape of the layer's box.
 */
export const cropInOtherShape = (crop: Crop, boxAspect: number, before: number, after: number): Crop => {
  const share = after / before;
  const carried = (at: number) => clamp((at - (1 - share) / 2) / share, 0, 1);
  const x = carried(crop.x);
  const w = carried(crop.x + crop.w) - x;
  return cropWithin(w < LEAST_SHARE ? crop : { ...crop, x, w }, after, boxAspect);
};

const withCrop = (box: Box, crop: Crop | undefined): SourceBox => (crop ? { ...box, crop } : box);

export const fullFrameBox = (orientation: Orientation, pictureAspect: number): SourceBox => {
  const box = frameBox(orientation);
  return withCrop(box, cropToAspect(pictureAspect, box.w / box.h));
};

/** Fills a box with a picture that is already cropped: it keeps its middle, and is not shown larger than before. */
export const refilledBox = (box: Box, pictureAspect: number, seen: Crop): SourceBox => {
  const most = cropToAspect(pictureAspect, box.w / box.h) ?? FULL_CROP;
  const h = Math.min(most.h, seen.h);
  const w = (most.w * h) / most.h;
  const x = clamp(seen.x + (seen.w - w) / 2, 0, 1 - w);
  // As in `cropToAspect`, the upper part stays, where the face is.
  return { ...box, crop: { x, y: seen.y + (seen.h - h) * 0.35, w, h } };
};

export const defaultCameraBoxWithCrop = (index: number, orientation: Orientation, pictureAspect: number): SourceBox =>
  withCrop(defaultCameraBox(index, orientation, USUAL_ASPECT), cropToAspect(pictureAspect, USUAL_ASPECT));

export const defaultScreenBox = (frame: Size, present: number): Box => {
  const w = Math.round(frame.width * 0.6);
  const h = Math.round(frame.height * 0.6);
  const offset = cascade(present);
  return { x: clamp(offset, 0, frame.width - w), y: clamp(offset, 0, frame.height - h), w, h };
};

export const mediaOwnerIdOf = ({ id, mediaOwnerId }: { id: string; mediaOwnerId?: string }): string =>
  String(mediaOwnerId || id);

export const copyName = (name: string, used: ReadonlySet<string>): string => {
  const base = (name || 'Source').replace(/(^|\s+)copy(\s+\d+)?\s*$/i, '').trim() || 'Source';
  let copy = `${base} copy`;
  for (let number = 2; used.has(copy); number += 1) copy = `${base} copy ${number}`;
  return copy;
};

type AliasInput<Source extends CanvasSource> = {
  seed?: string;
  /** The layers of the same kind. */
  existing: readonly { id: string; name: string }[];
  kind: string;
  source: Source;
  frame: Size;
  preserveTransform?: boolean;
};

const newSeed = (): string => {
  const digits = crypto.getRandomValues(new Uint8Array(3));
  return `${Date.now().toString(36)}-${[...digits].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
};

const freeId = (wanted: string, existing: readonly { id: string }[]): string => {
  const taken = new Set(existing.map(({ id }) => id));
  let id = wanted;
  for (let number = 2; taken.has(id); number += 1) id = `${wanted}-${number}`;
  return id;
};

/**
 * Next to the original, so that the copy can be seen. In the frame's last corner, it moves up and to the left instead.
 */
const besides = ({ x, y, w, h }: Box, frame: Size): { x: number; y: number } => {
  const moved = {
    x: clamp(x + MARGIN, 0, Math.max(0, frame.width - w)),
    y: clamp(y + MARGIN, 0, Math.max(0, frame.height - h)),
  };
  if (moved.x !== x || moved.y !== y) return moved;
  return { x: Math.max(0, x - MARGIN), y: Math.max(0, y - MARGIN) };
};

/**
 * A duplicate shows the media of the layer that it copies, and owns no capture of its own. It is hidden if the original
 * is, and can always be moved.
 */
export const createAliasSource = <Source extends CanvasSource>(input: AliasInput<Source>): Source => {
  const { existing, kind, source, frame } = input;
  const seed = (input.seed || newSeed()).replace(/[^\w-]/g, '') || Date.now().toString(36);
  return {
    ...source,
    id: freeId(`${kind}-alias-${seed}`, existing),
    name: copyName(source.name, new Set(existing.map(({ name }) => name))),
    mediaOwnerId: mediaOwnerIdOf(source),
    ...(!input.preserveTransform && besides(source, frame)),
    locked: undefined,
  };
};
