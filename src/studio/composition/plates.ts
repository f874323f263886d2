import { type Box, designFrameFor, intersectBoxes } from './frame';
import { type Layered, layersInOrder } from './layerOrder';
import type { Composition, ImageLayer } from './sources';

type Canvas = Layered & Pick<Composition, 'orientation'>;

export const holdsMiddleOf = (layer: Box, other: Box): boolean => {
  const x = other.x + other.w / 2;
  const y = other.y + other.h / 2;
  return x >= layer.x && x <= layer.x + layer.w && y >= layer.y && y <= layer.y + layer.h;
};

/**
 * The picture that a text is written on, such as the bar of a lower third. It lies directly behind the text, where other
 * texts may lie on it, too, and covers less than half of the frame. A larger picture is a background.
 */
export const plateOf = (canvas: Canvas, textId: string): ImageLayer | undefined => {
  const { textSources = [], imageLayers = [] } = canvas;
  const layers = layersInOrder(canvas);
  const at = layers.findIndex(({ id }) => id === textId);
  const text = layers[at];
  if (!text) return undefined;
  const isText = (id: string) => textSources.some((other) => other.id === id);
  const isPicture = (id: string) => imageLayers.some((layer) => layer.id === id);
  const behind = layers
    .slice(0, at)
    .findLast(
      (layer) => holdsMiddleOf(layer, text) && !isText(layer.id) && (layer.visible !== false || isPicture(layer.id)),
    );
  const picture = imageLayers.find(({ id }) => id === behind?.id);
  const { width, height } = designFrameFor(canvas.orientation);
  const seen = picture && intersectBoxes(picture, { x: 0, y: 0, w: width, h: height });
  return seen && seen.w * seen.h < (width * height) / 2 ? picture : undefined;
};

/**
 * The order of the layers with these guests in front of everything but the texts at the very front and their plates.
 * Layers that cannot be seen there change nothing.
 */
export const orderWithGuests = (canvas: Canvas, guestIds: readonly string[]): string[] => {
  const { textSources = [], mediaSources = [] } = canvas;
  const layers = layersInOrder(canvas).filter(({ id }) => !guestIds.includes(id));
  const isText = (id: string) => textSources.some((text) => text.id === id);
  const isSound = (id: string) => mediaSources.some((clip) => clip.id === id && clip.kind === 'audio');
  const ids = layers.map(({ id }) => id);
  let front = ids.length;
  let rest = layers;
  while (rest.length > 0) {
    const next = rest.findLast(({ id, visible }) => isText(id) || (visible !== false && !isSound(id)));
    if (!next || !isText(next.id)) break;
    front = ids.indexOf(plateOf(canvas, next.id)?.id ?? next.id);
    rest = layers.slice(0, front);
  }
  return [...ids.slice(0, front), ...guestIds, ...ids.slice(front)];
};
