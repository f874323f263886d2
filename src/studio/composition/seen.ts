import { FULL_CROP, fitBoxToPicture, normalizeCrop, sameCrop } from './crop';
import { type Box, boxOf, designFrameFor, frameBox, type Orientation, type Size } from './frame';
import { cropInOtherShape, cropToAspect, cropWithin } from './newLayers';
import { isSameBox, ratioOf } from './placement';
import { rotatedBounds } from './rotation';
import type { Crop, RemoteSource, SourceBox } from './sources';

/**
 * What is seen of a layer, when its picture may have another shape than the one for which the operator arranged it: a
 * guest has turned their phone, a shared window is maximised, another picture has taken the place of the old one.
 * Nothing of this is stored, so all is as before when the old shape returns.
 */

export type PictureKind = 'camera' | 'remote' | 'screen' | 'web' | 'image' | 'media';

/** Relative. A smaller difference comes from rounding. */
const SAME_SHAPE = 0.002;

/** Width by height of the whole picture for which a layer was arranged: what is seen of it filled the box. */
export const shapeArrangedFor = ({ w, h, crop }: SourceBox): number => {
  const seen = normalizeCrop(crop);
  return (w * seen.h) / (h * seen.w);
};

/** True if no box of this shape is larger in the frame. */
export const isLargest = (box: Box, orientation: Orientation): boolean =>
  isSameBox(box, fitBoxToPicture(frameBox(orientation), { width: box.w, height: box.h }));

/**
 * Where a length of another size begins in the frame. The distances to both edges keep their proportion, so what stands
 * at an edge stays there. What hangs over an edge is hidden by the same fraction, and what is outside stays outside.
 */
const resizedFrom = (start: number, size: number, next: number, frame: number): number => {
  const end = frame - start - size;
  if (start < 0 && end >= 0) return frame - next - resizedFrom(end, size, next, frame);
  if (start >= 0 && end < 0) return start < frame ? frame - ((frame - start) * next) / size : start;
  const isAsLarge = Math.abs(start + end) < 1;
  return (frame - next) * (isAsLarge ? 0.5 : start / (start + end));
};

/** The place of a box that gets another size. */
const withSize = (box: SourceBox, { w, h }: Pick<Box, 'w' | 'h'>, orientation: Orientation): Box => {
  const { width, height } = designFrameFor(orientation);
  const before = rotatedBounds(box, box.rotation ?? 0);
  const after = rotatedBounds({ ...box, w, h }, box.rotation ?? 0);
  const left = resizedFrom(before.left, before.width, after.width, width);
  const top = resizedFrom(before.top, before.height, after.height, height);
  return { x: left + (after.width - w) / 2, y: top + (after.height - h) / 2, w, h };
};

/**
 * The crop with which a picture of another shape fills its box again. What the operator cropped by hand stays hidden,
 * unless the picture was turned: then it shows something else. A camera stands still, so it always keeps that hidden.
 */
const refilled = (kind: PictureKind, crop: Crop, box: number, before: number, after: number): Crop => {
  const filling = (shape: number) => cropToAspect(shape, box) ?? FULL_CROP;
  if (sameCrop(crop, filling(before), 0.005)) return filling(after);
  if (kind === 'camera') return cropInOtherShape(crop, box, before, after);
  return before >= 1 === after >= 1 ? cropWithin(crop, after, box) : filling(after);
};

/** The layer with the box and the crop that are seen. `picture` is the size of its picture, if that is known. */
export const seenOf = <Layer extends SourceBox>(
  kind: PictureKind,
  layer: Layer,
  picture: Partial<Size> | undefined,
  orientation: Orientation,
): Layer => {
  const crop = normalizeCrop(layer.crop);
  const before = shapeArrangedFor(layer);
  const after = ratioOf(picture?.width, picture?.height);
  if (!after || !(before > 0) || Math.abs(after / before - 1) < SAME_SHAPE) return layer;
  // In a window or a page, a crop hides something at a certain place, such as an address bar.
  const keepsCrop = kind === 'screen' || kind === 'web' || sameCrop(crop, FULL_CROP);
  if (kind === 'camera' || !keepsCrop)
    return { ...layer, crop: refilled(kind, crop, layer.w / layer.h, before, after) };
  // A picture that was as large as the frame allows is so again, but a guest would cover the host beside them.
  const standsForFrame = kind !== 'remote' && isLargest(layer, orientation);
  const room = standsForFrame ? frameBox(orientation) : layer;
  const size = fitBoxToPicture(room, { width: after * 1000, height: 1000 }, crop);
  return { ...layer, ...withSize({ ...layer, ...boxOf(room) }, size, orientation) };
};

/** A guest with their present picture, or else the last one that has come. */
export const seenGuest = (guest: RemoteSource, orientation: Orientation, picture?: Size): RemoteSource =>
  seenOf('remote', guest, picture ?? { width: guest.videoWidth, height: guest.videoHeight }, orientation);

/**
 * What to store when the operator changes what is seen of a layer. If they only move it, its place moves along. Another
 * size or another crop is a new place.
 */
export const placeAfter = <Change extends Partial<SourceBox>>(
  kind: PictureKind,
  layer: SourceBox,
  change: Change,
  picture: Partial<Size> | undefined,
  orientation: Orientation,
): Change & Partial<SourceBox> => {
  const seen = seenOf(kind, layer, picture, orientation);
  if (seen === layer) return change;
  const wanted = { ...seen, ...change };
  const keeps = (...fields: (keyof SourceBox)[]) => fields.every((field) => wanted[field] === seen[field]);
  const isSeenAt = (place: SourceBox) => isSameBox(seenOf(kind, place, picture, orientation), wanted);
  if (keeps('w', 'h') && sameCrop(wanted.crop, seen.crop)) {
    const { crop } = layer;
    if (keeps('x', 'y', 'rotation')) return { ...change, ...boxOf(layer), crop };
    const moved = { ...wanted, ...withSize(wanted, layer, orientation), crop };
    if (isSeenAt(moved)) return { ...change, ...boxOf(moved), crop };
  }
  return { ...change, ...boxOf(wanted), crop: wanted.crop };
};
