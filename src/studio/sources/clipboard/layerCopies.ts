import type { ImageLayer, TextSource } from '../../composition';
import type { CanvasActions } from '../../scenes';

export type CopyOperations = Pick<CanvasActions, 'addImageLayer' | 'addTextSource' | 'updateTextSourceBox'>;

/** A copy that lay exactly on its original would not be seen. */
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

/** Where the original stands, so that it does not jump from scene to scene, or beside what lies there already. */
export const freePlace = (wanted: Place, layers: readonly Place[]): Place =>
  layers.some(isAt(wanted)) ? freePlace(movedBy(wanted, COPY_OFFSET), layers) : wanted;

export const addTextCopy = (layers: CopyOperations, text: TextSource, { x, y }: Place): void => {
  const { name, content, style, w, h, rotation } = text;
  const copy = layers.addTextSource({ name: `${name} copy`, content, style });
  layers.updateTextSourceBox(copy, { x, y, w, h, rotation });
};

/** With its path: without, the whole picture would have to be saved in every scene. */
export const addImageCopy = (layers: CopyOperations, image: ImageLayer, { x, y }: Place = image): void => {
  const { url, name, w, h, rotation, crop, assetPath } = image;
  layers.addImageLayer(url, `${name || 'Image'} copy`, { x, y, w, h, rotation, crop, assetPath });
};
