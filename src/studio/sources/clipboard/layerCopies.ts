import type { ImageLayer, TextSource } from '../../composition';
import type { CanvasActions } from '../../scenes';

export type CopyOperations = Pick<CanvasActions, 'addImageLayer' | 'addTextSource' | 'updateTextSourceBox'>;

/** A copy exactly on top of its original would be invisible. */
export const COPY_OFFSET = 24;

type Place = { x: number; y: number };
const isAt =
  ({ x, y }: Place) =>
  (layer: Place) =>
    Math.abs(layer.x - x) < 1 && Math.abs(layer.y - y) < 1;
export const movedBy = ({ x, y }: Place, offset: number): Place => ({
  x: Math.round(x + offset),
  y: Math.round(y + offset),
});

/** The place of the original, so that a copy does not jump between scenes, or the next free one beside it. */
export const freePlace = (wanted: Place, layers: readonly Place[]): Place =>
  layers.some(isAt(wanted)) ? freePlace(movedBy(wanted, COPY_OFFSET), layers) : wanted;

export const addTextCopy = (layers: CopyOperations, text: TextSource, { x, y }: Place): void => {
  const { name, content, style, w, h, rotation, visible } = text;
  const copy = layers.addTextSource({ name: `${name} copy`, content, style, visible });
  layers.updateTextSourceBox(copy, { x, y, w, h, rotation });
};

/** Keeps the path of the file. Otherwise the whole picture would be saved in each scene. */
export const addImageCopy = (layers: CopyOperations, image: ImageLayer, { x, y }: Place = image): void => {
  const { url, name, w, h, rotation, crop, assetPath, visible, enabled } = image;
  const copy = { x, y, w, h, rotation, crop, assetPath, visible, enabled };
  layers.addImageLayer(url, `${name || 'Image'} copy`, copy);
};
