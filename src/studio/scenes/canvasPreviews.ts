import { createStore } from '../../store';
import type { SourceBox, TextStyle } from '../composition';

export type SourceKind = 'camera' | 'remote' | 'screen' | 'media' | 'web' | 'text' | 'image' | 'overlay';
/** What names a source on the canvas everywhere. The one picture and the one camera of old workspaces have no id. */
export type SelectionKey = `${SourceKind}:${string}` | 'image' | 'camera';

export type LayerPreview = Partial<SourceBox> & { style?: TextStyle };

/**
 * Where layers are while an operator drags them. The state record learns it once, when the drag ends: many times a
 * second it would wake the whole Studio.
 */
export const createCanvasPreviews = (page: Window) => {
  const store = createStore<Readonly<Partial<Record<SelectionKey, LayerPreview>>>>({});

  const clear = () => store.update((previews) => (Object.keys(previews).length > 0 ? {} : previews));

  /** A drag that has lost its component ends with the pointer: the layer goes back. Whoever commits does so before. */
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
