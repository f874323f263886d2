import {
  applyCropDrag,
  type Box,
  type Crop,
  type CroppedBox,
  centreOf,
  constrainCropDrag,
  cropInPixels,
  cropToAspect,
  FULL_CROP,
  fitRotatedBoxInFrame,
  normalizeCrop,
  type ResizeHandle,
  resizeBoxByHandle,
  rotateCropAroundBox,
  type Size,
  type SourceBox,
  sameCrop,
  toBoxAxes,
  uncropBox,
} from '../../composition';
import type { SelectionTarget } from '../selectionTarget';

/** The effects of the selection's handles and buttons on a box. */

type Vector = { x: number; y: number };
export type Edge = 'n' | 'e' | 's' | 'w';

const ROTATE_SNAP_DEGREES = 4;
const LEAST_SOURCE_PIXELS = 24;

/** Takes an edit in the box's own axes. Keeps the opposite side in place on the screen, and stops at the frame. */
const heldInFrame = (start: SourceBox, edit: CroppedBox, frame: Size): CroppedBox =>
  constrainCropDrag({
    rotationDegrees: start.rotation ?? 0,
    original: { box: start, crop: normalizeCrop(start.crop) },
    proposed: rotateCropAroundBox(start, edit, start.rotation),
    frame,
  });

type Resizable = Pick<SelectionTarget, 'box' | 'aspect' | 'minSize'>;

export const resizedBox = (
  { box, aspect, minSize }: Resizable,
  handle: ResizeHandle,
  moved: Vector,
  frame: Size,
): Box => {
  const { x: dx, y: dy } = toBoxAxes(moved.x, moved.y, box.rotation ?? 0);
  const { width, height } = minSize;
  // The smallest box has the same shape. Otherwise, black bars would stay when it is made larger again.
  const least = aspect > 0 ? { w: Math.min(width, height * aspect), h: Math.min(height, width / aspect) } : undefined;
  const resized = resizeBoxByHandle({
    handle,
    box,
    dx,
    dy,
    frame,
    minWidth: least?.w ?? width,
    minHeight: least?.h ?? height,
    aspect,
    clampToFrame: false,
  });
  return heldInFrame(box, { box: resized, crop: normalizeCrop(box.crop) }, frame).box;
};

/** `covering` means that the picture covers its box, which hides the overflow. */
type Croppable = { box: SourceBox; minCropSize: Size; sourceSize: Size; covering?: boolean };

const seenThroughBox = ({ box, sourceSize: { width, height } }: Croppable): Crop => {
  const part = cropInPixels(box.crop, width, height);
  const aspect = box.w / box.h;
  const w = Math.min(part.w, part.h * aspect);
  const h = Math.min(part.h, part.w / aspect);
  return {
    x: (part.x + (part.w - w) / 2) / width,
    y: (part.y + (part.h - h) / 2) / height,
    w: w / width,
    h: h / height,
  };
};

export const croppedBox = (croppable: Croppable, edge: Edge, moved: Vector, frame: Size): SourceBox => {
  const { box, minCropSize, sourceSize, covering } = croppable;
  const { x: deltaX, y: deltaY } = toBoxAxes(moved.x, moved.y, box.rotation ?? 0);
  const cropped = applyCropDrag({
    edge,
    box,
    crop: covering ? seenThroughBox(croppable) : box.crop,
    deltaX,
    deltaY,
    sourceSize,
    minSourcePixels: LEAST_SOURCE_PIXELS,
    minBoxWidth: minCropSize.width,
    minBoxHeight: minCropSize.height,
  });
  const held = heldInFrame(box, cropped, frame);
  return { ...held.box, crop: held.crop };
};

const withinTurn = (degrees: number): number => ((degrees % 360) + 360) % 360;

/** Snaps near every 45 degrees. `inSteps` allows only steps of 15. */
export const snappedRotation = (degrees: number, inSteps: boolean): number => {
  const nearest = (step: number) => Math.round(degrees / step) * step;
  if (inSteps) return withinTurn(nearest(15));
  return withinTurn(Math.abs(nearest(45) - degrees) <= ROTATE_SNAP_DEGREES ? nearest(45) : degrees);
};

export const formatRotationDegrees = (degrees: number): string => `${withinTurn(Math.round(degrees))}°`;

const ARROWS: Record<string, Vector> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

export const arrowNudge = (key: string): Vector | undefined => ARROWS[key];

const sitsOnFrame = ({ x, y, w, h }: Box, { width, height }: Size): boolean =>
  [x, y, w - width, h - height].every((gap) => Math.abs(gap) < 1);

/** The facts on which a source's crop and fill depend. `covering` means that the picture covers its box. */
export type Framed = { box: SourceBox; covering: boolean; sourceSize: Size; frame: Size; isCamera: boolean };

export const isFillingFrame = ({ box, covering, frame }: Framed): boolean => covering && sitsOnFrame(box, frame);

export const fillChangesNothing = ({ box, sourceSize, frame }: Framed): boolean => {
  const crop = normalizeCrop(box.crop);
  const shape = (sourceSize.width * crop.w) / (sourceSize.height * crop.h);
  return sitsOnFrame(box, frame) && Math.abs(shape / (frame.width / frame.height) - 1) <= 0.01;
};

const cropThatFills = ({ sourceSize, frame }: Framed) =>
  cropToAspect(sourceSize.width / sourceSize.height, frame.width / frame.height);

/**
 * False for the crop that makes a source fill the frame: the operator did not make it, so there is nothing to reset. A
 * camera has no "Fit frame", so its sides come back by "Reset crop".
 */
export const isCropped = (framed: Framed): boolean => {
  const { box, covering, frame, isCamera } = framed;
  if (sameCrop(box.crop, FULL_CROP)) return false;
  if (isCamera || covering || !sitsOnFrame(box, frame)) return true;
  const crop = normalizeCrop(box.crop);
  const filling = normalizeCrop(cropThatFills(framed));
  return Math.abs(crop.w - filling.w) > 0.01 || Math.abs(crop.h - filling.h) > 0.01;
};

/** The same area around the same centre, in another shape. */
const reshaped = (box: Box, aspect: number): Box => {
  const w = Math.sqrt(Math.max(1, box.w * box.h) * aspect);
  const h = w / aspect;
  const centre = centreOf(box);
  return { x: centre.x - w / 2, y: centre.y - h / 2, w, h };
};

export const withCropReset = (framed: Framed): SourceBox => {
  const { box, covering, sourceSize, frame, isCamera } = framed;
  if (!isCamera && sitsOnFrame(box, frame))
    return { x: 0, y: 0, w: frame.width, h: frame.height, crop: covering ? undefined : cropThatFills(framed) };
  const whole = covering ? uncropBox(box, box.crop).box : reshaped(box, sourceSize.width / sourceSize.height);
  return { ...fitRotatedBoxInFrame(whole, frame, box.rotation), crop: undefined };
};
