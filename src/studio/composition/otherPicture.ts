import { FULL_CROP, fitBoxToPicture, normalizeCrop, sameCrop } from './crop';
import { boxOf, denormalizeBox, frameBox, normalizeBox, type Orientation, type Size } from './frame';
import { cropToAspect } from './newLayers';
import type { AspectLayouts, OrientationLayout } from './orientation';
import { isSameBox, ratioOf } from './placement';
import type { SourceBox } from './sources';

/**
 * The place of a layer that gets another picture, if that needs another one. What was cut to its box fills it again, and
 * what was as large as the frame allows is so again. All others keep their box, in which any picture is shown whole: the
 * next wide logo is not smaller because there was a square one in between.
 */
export const placeForPicture = (layer: SourceBox, picture: Size, orientation: Orientation): SourceBox | undefined => {
  const { w, h } = layer;
  const seen = normalizeCrop(layer.crop);
  const before = ratioOf(w * seen.h, h * seen.w);
  const after = ratioOf(picture.width, picture.height);
  if (!before || !after || Math.abs(after / before - 1) < 0.02) return undefined;
  if (!sameCrop(seen, FULL_CROP)) return { ...boxOf(layer), crop: cropToAspect(after, w / h) };
  const largest = (shape: Size) => fitBoxToPicture(frameBox(orientation), shape);
  return isSameBox(layer, largest({ width: w, height: h })) ? largest(picture) : undefined;
};

type Placed = (place: SourceBox, orientation: Orientation) => SourceBox | undefined;

/** Changes the remembered places of a picture or a film, in both orientations. */
export const changeRememberedPlaces = (layouts: AspectLayouts, id: string, placed: Placed): AspectLayouts => {
  const inLayout = (layout: OrientationLayout, orientation: Orientation): OrientationLayout => {
    const [boxes, crops] = layout.media?.[id]
      ? (['media', 'mediaCrops'] as const)
      : (['images', 'imageCrops'] as const);
    const box = layout[boxes]?.[id];
    const place = box && placed({ ...denormalizeBox(box, orientation), crop: layout[crops]?.[id] }, orientation);
    if (!place) return layout;
    return {
      ...layout,
      [boxes]: { ...layout[boxes], [id]: normalizeBox(place, orientation) },
      [crops]: { ...layout[crops], [id]: normalizeCrop(place.crop) },
    };
  };
  return { landscape: inLayout(layouts.landscape, 'landscape'), portrait: inLayout(layouts.portrait, 'portrait') };
};
