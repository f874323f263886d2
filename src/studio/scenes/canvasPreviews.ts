import { createStore } from '../../store';
import type { Composition, LayerList, OverlayKey, SourceBox, TextSource } from '../composition';
import type { SourceFilter } from '../filters';
import { changeLayer } from './layerLists';

export type SourceKind = 'camera' | 'remote' | 'screen' | 'media' | 'web' | 'text' | 'image' | 'overlay';
/** Identifies a source on the canvas. The only picture and the only camera of old workspaces have no id. */
export type SelectionKey = `${SourceKind}:${string}` | 'image' | 'camera';

/** An id may contain colons, too. */
export const parseSelectionKey = (key: string | null): { kind: string; id: string } | undefined => {
  const colon = key?.indexOf(':') ?? -1;
  return key && colon > 0 ? { kind: key.slice(0, colon), id: key.slice(colon + 1) } : undefined;
};

export type LayerPreview = Partial<SourceBox & Pick<TextSource, 'style' | 'raisedFrom'>> & { filters?: SourceFilter[] };
export type LayerPreviews = Readonly<Partial<Record<SelectionKey, LayerPreview>>>;

const LIST_OF_KIND = {
  camera: 'cameraSources',
  remote: 'remoteSources',
  screen: 'screenShares',
  media: 'mediaSources',
  web: 'webSources',
  text: 'textSources',
  image: 'imageLayers',
} as const satisfies Partial<Record<SourceKind, LayerList>>;

const withPreview = <Canvas extends Composition>(canvas: Canvas, key: string, preview: LayerPreview): Canvas => {
  if (key === 'camera') return { ...canvas, cameraBox: { ...canvas.cameraBox, ...preview } };
  if (key === 'image') return { ...canvas, imageBox: { ...canvas.imageBox, ...preview } };
  const [kind] = key.split(':', 1) as [SourceKind];
  const id = key.slice(kind.length + 1);
  if (kind !== 'overlay') return changeLayer(canvas, LIST_OF_KIND[kind], id, (layer) => ({ ...layer, ...preview }));
  const box = canvas.overlayBoxes[id as OverlayKey];
  return box ? { ...canvas, overlayBoxes: { ...canvas.overlayBoxes, [id]: { ...box, ...preview } } } : canvas;
};

/** The canvas as it looks during a drag, for views outside the editor. On one screen, that is what is on air. */
export const withPreviews = <Canvas extends Composition>(canvas: Canvas, previews: LayerPreviews): Canvas =>
  (Object.entries(previews) as [SelectionKey, LayerPreview][]).reduce<Canvas>(
    (shown, [key, preview]) => withPreview(shown, key, preview),
    canvas,
  );

/**
 * The places of layers while the operator drags them. The state changes only once, when the drag ends: many changes a
 * second would wake the whole Studio.
 */
export const createCanvasPreviews = (page: Window) => {
  const store = createStore<LayerPreviews>({});

  const clear = () => store.update((previews) => (Object.keys(previews).length > 0 ? {} : previews));

  /**
   * Releasing the pointer also ends a drag whose component is gone: the layer goes back. Others have committed by then.
   */
  const clearLater = () => setTimeout(clear);
  page.addEventListener('pointerup', clearLater, true);
  page.addEventListener('pointercancel', clearLater, true);

  return {
    store,
    isInteracting: () => Object.keys(store.getState()).length > 0,
    show: (key: SelectionKey, change: LayerPreview) =>
      store.update((previews) => ({ ...previews, [key]: { ...previews[key], ...change } })),
    end: (key: SelectionKey) =>
      store.update((previews) => {
        if (!(key in previews)) return previews;
        const { [key]: _ended, ...others } = previews;
        return others;
      }),
    dispose: () => {
      page.removeEventListener('pointerup', clearLater, true);
      page.removeEventListener('pointercancel', clearLater, true);
    },
  };
};
export type CanvasPreviews = ReturnType<typeof createCanvasPreviews>;
