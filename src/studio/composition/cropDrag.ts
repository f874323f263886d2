import { MIN_CROP_SIZE, normalizeCrop, type PartialBox, solidBox, solidSize } from './crop';
import type { Box, Size } from './frame';
import { centreOf, fitRotatedBoxInFrame, fromBoxAxes, isRotatedBoxInFrame } from './rotation';
import type { Crop } from './sources';
import { clamp, finiteOr } from './values';

/** A box and the part of the picture that it shows, which change together. */
export type CroppedBox = { box: Box; crop: Crop };

type CropDrag = {
  edge: 'n' | 's' | 'e' | 'w';
  box: Box;
  crop?: PartialBox;
  deltaX: number;
  deltaY: number;
  sourceSize: Size;
  minSourcePixels: number;
  minBoxWidth?: number;
  minBoxHeight?: number;
  /** Without it, the box may leave the frame. */
  frame?: Size;
};

/** One axis of a box and its crop: where they start, and their sizes. */
type Span = { start: number; size: number; cropStart: number; cropSize: number };
type SpanLimits = { leastSize: number; leastCrop: number; frameSize: number | undefined };

const dragStart = (span: Span, delta: number, { leastSize, leastCrop, frameSize }: SpanLimits): Span => {
  const { start, size, cropStart, cropSize } = span;
  const cropPerUnit = cropSize / size;
  const low = Math.max(-cropStart / cropPerUnit, frameSize === undefined ? Number.NEGATIVE_INFINITY : -start);
  const moved = clamp(delta, low, Math.min((cropSize - leastCrop) / cropPerUnit, size - leastSize));
  return {
    start: start + moved,
    size: size - moved,
    cropStart: cropStart + moved * cropPerUnit,
    cropSize: cropSize - moved * cropPerUnit,
  };
};

const dragEnd = (span: Span, delta: number, { leastSize, leastCrop, frameSize }: SpanLimits): Span => {
  const { start, size, cropStart, cropSize } = span;
  const cropPerUnit = cropSize / size;
  const roomInFrame = frameSize === undefined ? Number.POSITIVE_INFINITY : frameSize - start - size;
  const moved = clamp(
    delta,
    Math.max((leastCrop - cropSize) / cropPerUnit, leastSize - size),
    Math.min((1 - cropStart - cropSize) / cropPerUnit, roomInFrame),
  );
  return { ...span, size: size + moved, cropSize: cropSize + moved * cropPerUnit };
};

/** Moves one edge of the visible part. The picture keeps its scale. */
export const applyCropDrag = (drag: CropDrag): CroppedBox => {
  const { edge, sourceSize, frame, minBoxWidth = 24, minBoxHeight = 24 } = drag;
  const box = solidBox(drag.box);
  const picture = solidSize(sourceSize);
  const leastPixels = Math.max(1, finiteOr(drag.minSourcePixels, 1));
  const leastCrop = Math.max(
    MIN_CROP_SIZE,
    Math.min(1, leastPixels / picture.width),
    Math.min(1, leastPixels / picture.height),
  );
  const crop = normalizeCrop(drag.crop, leastCrop);
  const move = edge === 'w' || edge === 'n' ? dragStart : dragEnd;

  if (edge === 'w' || edge === 'e') {
    const limits = { leastSize: clamp(minBoxWidth, 1, box.w), leastCrop, frameSize: frame?.width };
    const span = { start: box.x, size: box.w, cropStart: crop.x, cropSize: crop.w };
    const { start: x, size: w, cropStart, cropSize } = move(span, finiteOr(drag.deltaX, 0), limits);
    return { box: { ...box, x, w }, crop: normalizeCrop({ ...crop, x: cropStart, w: cropSize }, leastCrop) };
  }
  const limits = { leastSize: clamp(minBoxHeight, 1, box.h), leastCrop, frameSize: frame?.height };
  const span = { start: box.y, size: box.h, cropStart: crop.y, cropSize: crop.h };
  const { start: y, size: h, cropStart, cropSize } = move(span, finiteOr(drag.deltaY, 0), limits);
  return { box: { ...box, y, h }, crop: normalizeCrop({ ...crop, y: cropStart, h: cropSize }, leastCrop) };
};

const mix = (a: Box, b: Box, fraction: number): Box => {
  const t = clamp(finiteOr(fraction, 0), 0, 1);
  const between = (from: number, to: number) => from + (to - from) * t;
  return { x: between(a.x, b.x), y: between(a.y, b.y), w: between(a.w, b.w), h: between(a.h, b.h) };
};

export const lerpBox = (a: Box, b: Box, fraction: number): Box => solidBox(mix(solidBox(a), solidBox(b), fraction));

export const lerpCrop = (a: PartialBox, b: PartialBox, fraction: number): Crop =>
  normalizeCrop(mix(normalizeCrop(a), normalizeCrop(b), fraction));

/**
 * An edit in a layer's own axes keeps the opposite side in place only there: the layer is rotated about its centre,
 * which has moved. This moves the box so that the opposite side stays in place on the screen, too.
 */
export const rotateCropAroundBox = <Edit extends { box: Box }>(before: Box, edit: Edit, rotation = 0): Edit => {
  if (Math.abs((((finiteOr(rotation, 0) % 360) + 540) % 360) - 180) <= 0.000001) return edit;
  const pivot = centreOf(solidBox(before));
  const solid = solidBox(edit.box);
  const moved = centreOf(solid);
  const offset = fromBoxAxes(moved.x - pivot.x, moved.y - pivot.y, rotation);
  const { x, y } = pivot;
  return { ...edit, box: { ...edit.box, x: x + offset.x - solid.w / 2, y: y + offset.y - solid.h / 2 } };
};

type ConstrainedDrag = { rotationDegrees: number; original: CroppedBox; proposed: CroppedBox; frame: Size };

/** Applies an edit of a rotated layer as far as the frame allows, to box and crop alike. */
export const constrainCropDrag = ({ rotationDegrees, original, proposed, frame }: ConstrainedDrag): CroppedBox => {
  const from = solidBox(original.box);
  const to = solidBox(proposed.box);
  const crop = normalizeCrop(proposed.crop);
  const fits = (box: Box) => isRotatedBoxInFrame(box, rotationDegrees, frame);
  if (fits(to)) return { box: to, crop };
  if (!fits(from)) return { box: fitRotatedBoxInFrame(to, frame, rotationDegrees), crop };
  let allowed = 0;
  let refused = 1;
  for (let round = 0; round < 48; round += 1) {
    const middle = (allowed + refused) / 2;
    if (fits(lerpBox(from, to, middle))) allowed = middle;
    else refused = middle;
  }
  return { box: lerpBox(from, to, allowed), crop: lerpCrop(original.crop, crop, allowed) };
};
