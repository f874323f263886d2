/*
 * Keeps one store that says which source dialog is open, and hands it to the helpers for texts,
 * images, filters and web overlays, so that opening one dialog replaces another. Their functions
 * are merged with the openers made here into one set of actions, which components reach through
 * useSourceDialogs. What was typed can outlive a dialog in a map of drafts, keyed by layer id:
 * closeSourceDialog drops the draft, while a close by closeWithLayer leaves it. Call dispose at
 * the end, since closeWithLayer stays subscribed to both stores until then.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { MediaKind } from '../../../bridge/media/media';
import { createStore, type Store } from '../../store';
import { createArea, type Notices, type StudioState } from '../runtime';
import type { Canvas } from '../scenes';
import { closeWithLayer, editedLayerOf } from './dialogs/editedLayer';
import { createFilterEditing } from './filters/filterEditing';
import { createShareSoundHint } from './hint/shareSoundHint';
import { createImageLibrary, type ImageOperations } from './images/imageLibrary';
import type { NewMedia, OpenSourceDialog, SourceDialogKind } from './openDialog';
import { createTextEditing, type TextOperations } from './text/textEditing';
import { createWebOverlayEditing } from './web/webOverlayEditing';

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  canvas: TextOperations & ImageOperations;
  endStep: () => void;
  changeHistory: Canvas['changeHistory'];
  webOverlays: Parameters<typeof createWebOverlayEditing>[0]['webOverlays'];
  notices: Notices;
  levelOf: (channel: string) => number;
  storage: Storage;
};

/** Holds which source dialog is open, and opens and closes them. */
export const createSourceDialogs = ({ store, bridge, canvas, notices, levelOf, storage, ...given }: Given) => {
  const dialog = createStore<OpenSourceDialog>(null);
  const openSourceDialog = (kind: SourceDialogKind) => dialog.update(() => ({ kind }));
  const text = createTextEditing({ store, dialog, texts: canvas, ...given });
  const images = createImageLibrary({ store, dialog, assets: bridge.assets, layers: canvas, notices });
  const filters = createFilterEditing({ store, dialog, assets: bridge.assets, notices });
  const webOverlays = createWebOverlayEditing({ store, dialog, webOverlays: given.webOverlays });
  const shareSound = createShareSoundHint({ store, levelOf, storage });
  const editMediaSource = (id: string) => dialog.update(() => ({ kind: 'media', id }));
  /**
   * What was typed into a layer's dialog that closed because its scene went away. The dialog shows it again when that
   * layer is edited next.
   */
  const drafts = new Map<string, object>();
  // The layer is read before the store is set to null, because afterwards nothing tells whose
  // draft to drop. Dialogs that edit no layer, such as 'add', leave the drafts alone.
  const closeSourceDialog = () => {
    const edited = editedLayerOf(dialog.getState());
    if (edited) drafts.delete(edited.id);
    dialog.update(() => null);
  };
  /** The clip in the open dialog gets another file and a new id. The rest of what was typed stays. */
  const goOnWithClip = (id: string, nextId: string) => {
    // A typed trim from 5 to 12 seconds becomes 0 and 0 under the new id, while the other typed
    // fields are copied. Without a draft under the old id, none is made.
    const typed = drafts.get(id);
    if (typed) drafts.set(nextId, { ...typed, startSec: 0, endSec: 0 });
    drafts.delete(id);
    // Comes after the move of the draft, so that it already lies under the new id when the editor
    // is drawn for that id. If the operator has closed the dialog or gone on to another layer,
    // that choice stands.
    if (editedLayerOf(dialog.getState())?.id === id) editMediaSource(nextId);
  };
  const stops = [text.dispose, shareSound.dispose, images.dispose, closeWithLayer(store, dialog)];

  return {
    dialog,
    shareSound,
    imageLibrary: images.library,
    drafts,
    goOnWithClip,
    actions: {
      openSourceDialog,
      chooseDawFor: (channel: string, suggested: string | null) =>
        dialog.update(() => ({ kind: 'daw-audio', channel, suggested })),
      choosePictureFor: (layerId: string) => dialog.update(() => ({ kind: 'image', layerId })),
      openAddSource: () => openSourceDialog('add'),
      closeSourceDialog,
      openMediaLibrary: (mediaKind: MediaKind) => dialog.update(() => ({ kind: 'media-library', mediaKind })),
      setUpMedia: (file: NewMedia) => dialog.update(() => ({ kind: 'new-media', file })),
      editMediaSource,
      ...text.actions,
      ...images.actions,
      ...filters,
      ...webOverlays,
    },
    dispose: () => {
      for (const stop of stops) stop();
    },
  };
};
export type SourceDialogs = ReturnType<typeof createSourceDialogs>;
export const useSourceDialogs = createArea<SourceDialogs>('sourceDialogs');
