import {
  type Box,
  type Crop,
  centreOf,
  fitCroppedSource,
  fromBoxAxes,
  intersectBoxes,
  normalizeCrop,
  rotatedBounds,
  type Size,
  seenOf,
  solidSize,
} from '../composition';
import { BACKDROP_SCALE } from './backdrop';
import type { PictureLayer } from './programLayers';
import { boxOnStage, type Stage, wholePixels } from './stage';

/** The place of a layer's picture in an output, and which part of its source it needs, at which size. */
export type PicturePlacement = {
  /** The layer's box in whole pixels. Everything turns about its centre. */
  box: Box;
  /** Degrees, clockwise. */
  rotation: number;
  /** Shown flipped, left to right. */
  isMirrored: boolean;
  /** The part of the source's picture that shows, in its unit square. */
  crop: Crop;
  /** The place of that part before the rotation, in whole pixels. A bitmap of this size is drawn 1:1. */
  picture: Box;
  /** Shown out of focus, behind the same picture. */
  isBackdrop: boolean;
};

/** The smallest whole pixels that hold all of a box. */
export const pixelsAround = ({ x, y, w, h }: Box): Box => {
  const left = Math.floor(x);
  const top = Math.floor(y);
  return { x: left, y: top, w: Math.ceil(x + w) - left, h: Math.ceil(y + h) - top };
};

export const boundsOf = (box: Box, rotation: number): Box => {
  const { left, top, width, height } = rotatedBounds(box, rotation);
  return { x: left, y: top, w: width, h: height };
};

/** The upright rectangle around a box that is rotated about `pivot`. */
export const boundsAbout = (pivot: { x: number; y: number }, box: Box, rotation: number): Box => {
  const centre = centreOf(box);
  const offset = fromBoxAxes(centre.x - pivot.x, centre.y - pivot.y, rotation);
  return boundsOf({ ...box, x: pivot.x + offset.x - box.w / 2, y: pivot.y + offset.y - box.h / 2 }, rotation);
};

/** The area of the frame in the axes of a rotated box. */
export const frameInBoxAxes = (frame: Box, box: Box, rotation: number): Box =>
  pixelsAround(boundsAbout(centreOf(box), frame, -rotation));

const enlarged = ({ x, y, w, h }: Box, by: number): Box => ({
  x: x - (w * (by - 1)) / 2,
  y: y - (h * (by - 1)) / 2,
  w: w * by,
  h: h * by,
});

/** Reduces a crop that fills `picture` to the `part` of it that is shown. */
const cropTo = (crop: Crop, picture: Box, part: Box): Crop => ({
  x: crop.x + (crop.w * (part.x - picture.x)) / picture.w,
  y: crop.y + (crop.h * (part.y - picture.y)) / picture.h,
  w: (crop.w * part.w) / picture.w,
  h: (crop.h * part.h) / picture.h,
});

/** Converts a crop of the mirrored picture into one of the original, and back. */
export const mirroredCrop = (crop: Crop): Crop => ({ ...crop, x: 1 - crop.x - crop.w });

/** False for a share that covers its box, and for a guest's shared screen, whose blurred copy fills the box. */
const isShapedByPicture = (layer: PictureLayer): boolean =>
  !(layer.type === 'screen' && layer.fill) && !(layer.type === 'remote' && layer.isBackdrop !== undefined);

/** Half a percent is less than anybody sees, and a black line at one side is not. */
const isAbout = (length: number, other: number): boolean => Math.abs(length - other) <= 1 + other * 0.006;

/**
 * `undefined` for a layer that lies completely off the stage. `source` is the size that the source reports; its frames
 * may have another size.
 */
export const placePicture = (layer: PictureLayer, stage: Stage, source: Size): PicturePlacement | undefined => {
  const { rotation } = layer;
  const isMirrored = layer.type === 'remote' && layer.isMirrored;
  const { width, height } = solidSize(source);
  const arranged = { ...layer.box, rotation, crop: layer.crop };
  const seen = isShapedByPicture(layer) ? seenOf(layer.type, arranged, source, stage.orientation) : arranged;
  const box = boxOnStage(seen, stage);
  if (!intersectBoxes(boundsOf(box, rotation), stage.frame)) return undefined;

  const isBackdrop = layer.type === 'remote' && layer.isBackdrop === true;
  const fit = isBackdrop || (layer.type === 'screen' && layer.fill) ? 'cover' : 'contain';
  const fitted = fitCroppedSource({
    crop: seen.crop,
    sourceWidth: width,
    sourceHeight: height,
    destination: isBackdrop ? enlarged(box, BACKDROP_SCALE) : box,
    fit,
  });
  const rounded = wholePixels(fitted.destination);
  const isFilled = isAbout(rounded.w, box.w) && isAbout(rounded.h, box.h);
  const whole = isFilled ? box : rounded;
  const inBox = intersectBoxes(whole, box) ?? box;
  // A picture that is enlarged far beyond the frame would need a bitmap of that size. One that merely hangs off the
  // frame stays whole, so that it can be moved without being scaled again.
  const isEnlarged = inBox.w > stage.frame.w || inBox.h > stage.frame.h;
  const picture = isEnlarged ? intersectBoxes(inBox, frameInBoxAxes(stage.frame, box, rotation)) : inBox;
  if (!picture) return undefined;

  const crop = cropTo(normalizeCrop(seen.crop), whole, picture);
  return {
    box,
    rotation,
    isMirrored,
    isBackdrop,
    crop: isMirrored ? mirroredCrop(crop) : crop,
    picture,
  };
};

/** Reduces a placement to the visible part of the source, so that the rest is never scaled, sent or drawn. */
export const narrowPlacement = (placement: PicturePlacement, part: Crop): PicturePlacement | undefined => {
  const { crop, picture, isMirrored } = placement;
  const seen = intersectBoxes(crop, part);
  if (!seen) return undefined;
  if (isMirrored) return placement;
  const across = picture.w / crop.w;
  const down = picture.h / crop.h;
  const exact = {
    x: picture.x + (seen.x - crop.x) * across,
    y: picture.y + (seen.y - crop.y) * down,
    w: seen.w * across,
    h: seen.h * down,
  };
  const narrowed = intersectBoxes(pixelsAround(exact), picture) ?? picture;
  return { ...placement, crop: cropTo(crop, picture, narrowed), picture: narrowed };
};
