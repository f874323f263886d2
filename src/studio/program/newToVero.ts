import { type CanvasSource, type Composition, isLayerOn, layersInOrder, OVERLAY_NAMES } from '../composition';
import { buildProgramLayers, OVERLAY_KEYS } from '../drawing';

/** Texts have a `content`, pictures and web pages a `url`. */
type NamedLayer = Pick<CanvasSource, 'id' | 'name'> & { content?: string; url?: string };

/** What the Studio draws in front of every layer. A drawing changes with its strokes, as a text does with its words. */
const drawnInFront = ({ drawingStrokes }: Composition): NamedLayer[] => {
  const drawing = { id: 'strokes', name: 'Drawing', content: drawingStrokes.map(({ id }) => id).join() };
  return [...OVERLAY_KEYS.map((key) => ({ id: key, name: OVERLAY_NAMES[key] })), drawing];
};

/** From back to front. */
const shownLayers = (composition: Composition): NamedLayer[] => {
  const shown = new Set(buildProgramLayers(composition).map(({ id }) => id));
  return [...layersInOrder(composition), ...drawnInFront(composition)].filter(({ id }) => shown.has(id));
};

/** Sounds, and films of which only the sound is wanted. */
const heardAlone = ({ mediaSources }: Composition): NamedLayer[] =>
  mediaSources.filter((clip) => (clip.kind === 'audio' || clip.stageHidden) && isLayerOn(clip));

/** The layers that a canvas shows and Vero does not, from back to front, and the sounds that only the canvas has. */
export const newToVero = (canvas: Composition, vero: Composition): NamedLayer[] => {
  const seen = new Set(shownLayers(vero).map(({ id }) => id));
  const heard = new Set([...seen, ...heardAlone(vero).map(({ id }) => id)]);
  return [
    ...shownLayers(canvas).filter(({ id }) => !seen.has(id)),
    ...heardAlone(canvas).filter(({ id }) => !heard.has(id)),
  ];
};

/**
 * What Vero still shows and a canvas no longer does: layers that are gone or hidden, and those with other words or
 * another picture.
 */
export const leftOnVero = (canvas: Composition, vero: Composition): { layer: NamedLayer; isReworded: boolean }[] => {
  const shown = new Map(shownLayers(canvas).map((layer) => [layer.id, layer]));
  return shownLayers(vero).flatMap((layer) => {
    const now = shown.get(layer.id);
    if (now && now.content === layer.content && now.url === layer.url) return [];
    return [{ layer, isReworded: now !== undefined }];
  });
};

export const isGuestLayer = (layer: NamedLayer): boolean => 'relayId' in layer;
