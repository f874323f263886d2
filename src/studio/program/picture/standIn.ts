import { type Box, type Crop, intersectBoxes } from '../../composition';
import { filtersOf, type PicturePlacement, placePicture } from '../../drawing';
import type { Delivery, Want } from '../../feeds';
import { filterChainSignature } from '../../filters';

/**
 * How a layer's picture is drawn. `part` is the visible part of the bitmap, in pixels; without it, all of it is
 * visible.
 */
export type Shown = { placement: PicturePlacement; bitmap: ImageBitmap; part?: Box };

const areaOf = ({ w, h }: Pick<Box, 'w' | 'h'>): number => w * h;

/** The place of `wanted` in a bitmap that holds `held`. It may reach beyond the bitmap. */
const partOf = ({ width, height }: ImageBitmap, held: Crop, wanted: Crop): Box => ({
  x: ((wanted.x - held.x) / held.w) * width,
  y: ((wanted.y - held.y) / held.h) * height,
  w: (wanted.w / held.w) * width,
  h: (wanted.h / held.h) * height,
});

/**
 * Finds a bitmap of the source that can stand in until it delivers this layer in its own size: a picture that is soft
 * for a moment is better than none. The bitmap must have been through the same filters, so that a green wall or the
 * room behind a person never flashes up. If their settings have changed, the layer keeps the look that it had last:
 * `lastKey` is the key with which it was drawn. `undefined` if the layer is off the stage, or there is no such bitmap.
 */
export const standInFor = (
  { layer, stage }: Want,
  { size, placed, bitmaps }: Delivery,
  lastKey?: string,
): Shown | undefined => {
  const placement = size && placePicture(layer, stage, size);
  if (!placement) return undefined;
  const wanted = placement.crop;
  const filters = filterChainSignature(filtersOf(layer));
  const [best] = Object.entries(placed)
    .flatMap(([key, one]) => {
      const bitmap = one && bitmaps[one.bitmap];
      const common = one && intersectBoxes(one.placement.crop, wanted);
      if (!bitmap || !common || one.filters !== filters) return [];
      if (one.placement.isBackdrop !== placement.isBackdrop) return [];
      const share = Math.round((100 * areaOf(common)) / areaOf(wanted));
      const hasLastLook = filters !== '' && key === lastKey;
      return { bitmap, share, hasLastLook, part: partOf(bitmap, one.placement.crop, wanted) };
    })
    .sort(
      (a, b) => b.share - a.share || Number(b.hasLastLook) - Number(a.hasLastLook) || areaOf(b.part) - areaOf(a.part),
    );
  return best && { placement, bitmap: best.bitmap, part: best.part };
};
