import type { CSSProperties } from 'react';
import { cropPresentationStyle, type Fit, FULL_CROP, type Size, type SourceBox, sameCrop } from '../../composition';

/**
 * Lays out an element that shows a whole picture so that its crop fills the layer. The element gets its full size
 * instead of being scaled: a scale would multiply the browser's rounding errors, and a cropped picture would tremble.
 */
export const croppedPictureStyle = (box: SourceBox, source: Size, scale: number, fit?: Fit): CSSProperties => {
  const { left, top, width, height, scaleX, scaleY, clipPath } = cropPresentationStyle({
    crop: box.crop,
    sourceWidth: source.width,
    sourceHeight: source.height,
    wrapper: { x: 0, y: 0, w: box.w * scale, h: box.h * scale },
    fit,
  });
  const placed = { left, top, width: width * scaleX, height: height * scaleY };
  return sameCrop(box.crop, FULL_CROP) ? placed : { ...placed, clipPath };
};
