import { type Box, OVERLAY_DESIGN_SIZES, rescaleFontSize, type Size, type SourceBox } from '../composition';
import { type CanvasActions, isSourceLocked, type LayerPreview } from '../scenes';
import type { ShownLayer } from './shownLayers';

/** The changes that a source allows, and how they are saved. No transform looks at the kind of a source. */
export type SelectionTarget = {
  box: SourceBox;
  locked: boolean;
  /** Shows a step of a drag. */
  preview: (change: LayerPreview) => void;
  /** Saves the result of a drag, or a change without one. */
  commit: (change: LayerPreview) => void;
  /** Other changes that follow when the box gets this size. */
  resizedWith?: (box: Box) => LayerPreview;
  /** Width by height, which is kept when the box is resized. 0 allows any shape. */
  aspect: number;
  minSize: Size;
  /** Only for a source whose edges crop. */
  minCropSize?: Size;
  rotatable: boolean;
  /** Only for a screen share. `covering` means that its picture covers its box. */
  fill?: { covering: boolean; toggle: () => void; clear: () => void };
};

export type BoxActions = Pick<
  CanvasActions,
  | `${'preview' | 'update'}${'CameraBoxById' | 'ImageBox' | 'ImageLayer' | 'OverlayBox' | 'ScreenShareBox'}`
  | `${'preview' | 'update'}${'Remote' | 'Media' | 'Web' | 'Text'}SourceBox`
  | 'toggleScreenShareFillFrame'
>;
type Write = (id: string, change: LayerPreview) => void;

const LEAST_PERSON = { width: 130, height: 88 };
const LEAST_PICTURE = { width: 48, height: 32 };

/** `toStore` turns a change of what is seen into one of the stored layer. */
export const selectionTargetOf = (
  layer: ShownLayer,
  actions: BoxActions,
  toStore = (change: LayerPreview) => change,
): SelectionTarget => {
  const { id, x, y, w, h, rotation, crop } = layer.source;
  const locked = isSourceLocked(layer.source);
  const writing = (preview: Write, update: Write) => ({
    preview: (change: LayerPreview) => preview(id, toStore(change)),
    commit: (change: LayerPreview) => update(id, toStore(change)),
  });
  const picture = (minSize: Size) => ({
    box: { x, y, w, h, rotation, crop },
    locked,
    aspect: Math.max(0.05, w / Math.max(1, h)),
    minSize,
    minCropSize: minSize,
    rotatable: true,
  });

  switch (layer.kind) {
    case 'camera':
      return { ...picture(LEAST_PERSON), ...writing(actions.previewCameraBoxById, actions.updateCameraBoxById) };
    case 'remote':
      return { ...picture(LEAST_PERSON), ...writing(actions.previewRemoteSourceBox, actions.updateRemoteSourceBox) };
    case 'image':
      if (layer.key === 'image')
        return {
          ...picture(LEAST_PICTURE),
          preview: (change) => actions.previewImageBox(toStore(change)),
          commit: (change) => actions.updateImageBox(toStore(change)),
        };
      return { ...picture(LEAST_PICTURE), ...writing(actions.previewImageLayer, actions.updateImageLayer) };
    case 'screen':
      return {
        ...picture({ width: 120, height: 68 }),
        ...writing(actions.previewScreenShareBox, actions.updateScreenShareBox),
        minCropSize: LEAST_PICTURE,
        fill: {
          covering: layer.source.fillFrame === true,
          toggle: () => actions.toggleScreenShareFillFrame(id),
          clear: () => actions.updateScreenShareBox(id, { fillFrame: false, fillFrameRestoreBox: null }),
        },
      };
    case 'media':
      return {
        ...picture(LEAST_PICTURE),
        ...writing(actions.previewMediaSourceBox, actions.updateMediaSourceBox),
      };
    case 'web':
      return {
        ...picture({ width: 40, height: 40 }),
        ...writing(actions.previewWebSourceBox, actions.updateWebSourceBox),
      };
    case 'text': {
      const { style } = layer.source;
      /** What the operator moves up or down, resizes or rotates no longer returns to an earlier place. */
      const arranged = (change: LayerPreview): LayerPreview => {
        const place = { y, w, h, rotation, ...change };
        const isTurned = (place.rotation ?? 0) !== (rotation ?? 0);
        const isSame = place.y === y && place.w === w && place.h === h && !isTurned;
        return isSame ? change : { ...change, raisedFrom: undefined };
      };
      return {
        box: { x, y, w, h, rotation },
        locked,
        preview: (change) => actions.previewTextSourceBox(id, arranged(change)),
        commit: (change) => actions.updateTextSourceBox(id, arranged(change)),
        resizedWith: (box) => ({ style: { ...style, fontSize: rescaleFontSize(style.fontSize, h, box.h) } }),
        aspect: 0,
        minSize: { width: 48, height: 24 },
        rotatable: true,
      };
    }
    case 'overlay': {
      const key = layer.source.id;
      const box = { x, y, w, h };
      const { width, height } = OVERLAY_DESIGN_SIZES[key];
      return {
        box,
        locked,
        preview: (change) => actions.previewOverlayBox(key, change),
        commit: (change) => actions.updateOverlayBox(key, { ...box, ...change }),
        aspect: width / height,
        minSize: { width: 90, height: 54 },
        rotatable: false,
      };
    }
  }
};
