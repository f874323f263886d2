import { type Box, type Crop, intersectBoxes } from '../../composition';
import { filtersOf, type PicturePlacement, placePicture } from '../../drawing';
import type { Delivery, Want } from '../../feeds';
import { filterChainSignature } from '../../filters';

/** How a layer's picture is drawn. `part` is the part of the bitmap that shows, in its pixels; without it all of it. */
export type Shown = { placement: PicturePlacement; bitmap: ImageBitmap; part?: Box };

const areaOf = ({ w, h }: Pick<Box, 'w' | 'h'>): number => w * h;

/** Where a part of the source lies in a bitmap that holds another part of it. It may reach beyond. */
const partOf = ({ width, height }: ImageBitmap, held: Crop, wanted: Crop): Box => ({
  x: ((wanted.x - held.x) / held.w) * width,
  y: ((wanted.y - held.y) / held.h) * height,
  w: (wanted.w / held.w) * width,
  h: (wanted.h / held.h) * height,
});

/**
 * Draws a layer from what was made for others, for as long as its source has not delivered it in its own size: a picture
 * that is soft for a moment is better than none. But it has been through the same filters: a green wall, or the room
 * behind a person, must not flash up. Nothing when the layer is off the stage, or there is no such picture.
 */
export const standInFor = ({ layer, stage }: Want, { size, placed, bitmaps }: Delivery): Shown | undefined => {
  const placement = size && placePicture(layer, stage, size);
  if (!placement) return undefined;
  const wanted = placement.crop;
  const filters = filterChainSignature(filtersOf(layer));
  const [best] = Object.values(placed)
    .flatMap((one) => {
      const bitmap = one && bitmaps[one.bitmap];
      const common = one && intersectBoxes(one.placement.crop, wanted);
      if (!bitmap || !common || one.filters !== filters) return [];
      if (one.placement.isBackdrop !== placement.isBackdrop) return [];
      const share = Math.round((100 * areaOf(common)) / areaOf(wanted));
      return { bitmap, share, part: partOf(bitmap, one.placement.crop, wanted) };
    })
    .sort((a, b) => b.share - a.share || areaOf(b.part) - areaOf(a.part));
  return best && { placement, bitmap: best.bitmap, part: best.part };
};
