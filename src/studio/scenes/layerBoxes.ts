/*
 * Places layers in two stages. During a drag, a preview is shown under a key made of the kind and
 * the id, and the store stays as it is. At the end, the change goes into the store first, and then
 * the preview under that key ends. Layers in lists are found by id, while the single camera and
 * image boxes are fields of the state, and overlays share one record.
 */
import type { Store } from '../../store';
import {
  type Composition,
  clampWebBox,
  designFrameFor,
  isSameBox,
  type LayerIn,
  type LayerList,
  type OverlayKey,
  type SourceBox,
} from '../composition';
import type { StudioState } from '../runtime';
import type { CanvasPreviews, LayerPreview, SourceKind } from './canvasPreviews';
import { changeEveryScene } from './everyCanvas';
import { changeLayer, patchRecord } from './layerLists';

/**
 * Without a box, the key stays in the record with the value undefined.
 */
const withOverlayAt = <Canvas extends Composition>(canvas: Canvas, key: OverlayKey, box?: SourceBox): Canvas => ({
  ...canvas,
  overlayBoxes: { ...canvas.overlayBoxes, [key]: box },
});

/** The chat is in every scene. It also moves in those in which it still stands where it stood in this one. */
export const withChatAt = (state: StudioState, box: SourceBox | undefined): StudioState => {
  const before = state.overlayBoxes.chatBox;
  if (box === before) return state;
  // If the chat stands at the same place here and in "Intro" but elsewhere in "Talk", a move here
  // changes "Intro" and leaves "Talk". Two scenes without a box match as well. The orientation
  // must agree, because equal numbers mean another place in a frame of another shape.
  const isThere = ({ orientation, overlayBoxes: { chatBox } }: Composition): boolean =>
    orientation === state.orientation &&
    (chatBox === before || Boolean(chatBox && before && isSameBox(chatBox, before)));
  // The canvas itself passes the test, since its own box is `before`.
  return changeEveryScene(state, (canvas) => (isThere(canvas) ? withOverlayAt(canvas, 'chatBox', box) : canvas));
};

type Given = { store: Store<StudioState>; previews: CanvasPreviews };

/** The places of layers. Each kind has one operation for the drag, and one for its end. */
export const createLayerBoxes = ({ store, previews }: Given) => {
  const preview = (kind: SourceKind) => (id: string, change: LayerPreview) => previews.show(`${kind}:${id}`, change);

  // Builds the operation that ends a drag for one kind of layer. `settle` gets the patched layer
  // and can still correct it, as web pages do to fit the frame of the current orientation. If no
  // field differs, `patchRecord` returns the same layer, and the state stays the same object.
  const update =
    <List extends LayerList>(
      kind: SourceKind,
      list: List,
      settle = (layer: LayerIn<List>, _state: StudioState): LayerIn<List> => layer,
    ) =>
    (id: string, change: Partial<LayerIn<List>>) => {
      store.update((state) =>
        changeLayer(state, list, id, (layer) => settle(patchRecord<LayerIn<List>>(layer, change), state)),
      );
      // Runs even if the layer is gone or has not moved, so that no preview is left behind.
      previews.end(`${kind}:${id}`);
    };

  // There is one box of each of these, so the key of the preview needs no id.
  const updateBox = (field: 'cameraBox' | 'imageBox', key: 'camera' | 'image') => (change: Partial<SourceBox>) => {
    store.update((state) => ({ ...state, [field]: { ...state[field], ...change } }));
    previews.end(key);
  };

  return {
    updateCameraBox: updateBox('cameraBox', 'camera'),
    updateImageBox: updateBox('imageBox', 'image'),
    // Must use the same key as `updateImageBox`, which ends this preview.
    previewImageBox: (box: LayerPreview) => previews.show('image', box),
    updateImageLayer: update('image', 'imageLayers'),
    previewImageLayer: preview('image'),
    // Only the chat can move in other scenes too; the other overlays change on the canvas alone.
    updateOverlayBox: (key: OverlayKey, box: SourceBox) => {
      store.update((state) => (key === 'chatBox' ? withChatAt(state, box) : withOverlayAt(state, key, box)));
      previews.end(`overlay:${key}`);
    },
    previewOverlayBox: preview('overlay') as (key: OverlayKey, box: LayerPreview) => void,
    updateScreenShareBox: update('screen', 'screenShares'),
    previewScreenShareBox: preview('screen'),
    updateCameraBoxById: update('camera', 'cameraSources'),
    previewCameraBoxById: preview('camera'),
    updateRemoteSourceBox: update('remote', 'remoteSources'),
    previewRemoteSourceBox: preview('remote'),
    updateWebSourceBox: update('web', 'webSources', (page, { orientation }) =>
      patchRecord(page, clampWebBox(page, designFrameFor(orientation))),
    ),
    previewWebSourceBox: preview('web'),
    updateMediaSourceBox: update('media', 'mediaSources'),
    previewMediaSourceBox: preview('media'),
    updateTextSourceBox: update('text', 'textSources'),
    previewTextSourceBox: preview('text'),
  };
};
