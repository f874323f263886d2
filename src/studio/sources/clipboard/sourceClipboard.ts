import type { Store } from '../../../store';
import type { CameraSource, ImageLayer, ScreenSource, TextSource } from '../../composition';
import { createArea, type StudioState } from '../../runtime';
import { duplicationRuleOf, parseSelectionKey, SOURCE_DUPLICATION_RULES } from '../../scenes';
import { addImageCopy, addTextCopy, type CopyOperations, freePlace } from './layerCopies';

/** A copied layer is kept as it was. A guest is the same on every canvas, so only the id is kept. */
type SourceClip =
  | { kind: 'camera'; layer: CameraSource }
  | { kind: 'screen'; layer: ScreenSource }
  | { kind: 'remote'; id: string }
  | { kind: 'image'; layer: ImageLayer }
  | { kind: 'text'; layer: TextSource };

type Given = {
  store: Store<StudioState>;
  layers: CopyOperations & {
    addCamera: (deviceId: string, copied: CameraSource) => Promise<void>;
    addScreenShareCopy: (source: ScreenSource) => boolean;
    duplicateRemoteSource: (id: string) => void;
  };
};

/** The reason, as a sentence for the operator, why nothing was copied or pasted; undefined if it worked. */
type Refusal = string | undefined;

const GONE = 'The source is gone.';

const NO_CUT = {
  screen: 'A screen share stops when it is removed, so it cannot be cut. Copy it, or delete it.',
  remote: 'A guest leaves the canvas when removed, so it cannot be cut. Copy it, or delete it.',
};

const clipFromSelection = (state: StudioState, key: string | null): SourceClip | string => {
  const selected = parseSelectionKey(key);
  if (!selected) return 'Select a source on the canvas first.';
  const { kind, id } = selected;
  const isSelected = (source: { id: string }) => source.id === id;
  switch (kind) {
    case 'camera': {
      const layer = state.cameraSources.find(isSelected);
      return layer?.deviceId ? { kind, layer } : 'This camera is not connected.';
    }
    case 'screen': {
      const layer = state.screenShares.find(isSelected);
      return layer ? { kind, layer } : GONE;
    }
    case 'remote':
      return state.remoteSources.some(isSelected) ? { kind, id } : GONE;
    case 'image': {
      const layer = state.imageLayers.find(isSelected);
      return layer ? { kind, layer } : GONE;
    }
    case 'text': {
      const layer = state.textSources.find(isSelected);
      return layer ? { kind, layer } : GONE;
    }
    default: {
      const hasRule = kind in SOURCE_DUPLICATION_RULES;
      const reason = hasRule && duplicationRuleOf(kind as keyof typeof SOURCE_DUPLICATION_RULES).reason;
      return reason || 'This source cannot be copied.';
    }
  }
};

/** The Studio's own clipboard for sources. The system's clipboard is for texts that other programs read. */
export const createSourceClipboard = ({ store, layers }: Given) => {
  let clip: SourceClip | undefined;

  const keep = (copied: SourceClip | string): Refusal => {
    if (typeof copied === 'string') return copied;
    clip = copied;
    return undefined;
  };

  return {
    copySelectedSource: (key: string | null): Refusal => keep(clipFromSelection(store.getState(), key)),
    /** Only copies the source. The operator then confirms its removal. */
    cutSelectedSource: (key: string | null): Refusal => {
      const copied = clipFromSelection(store.getState(), key);
      if (typeof copied !== 'string' && (copied.kind === 'screen' || copied.kind === 'remote'))
        return NO_CUT[copied.kind];
      return keep(copied);
    },
    pasteSourceClip: async (): Promise<Refusal> => {
      if (!clip) return undefined;
      const { imageLayers, textSources, remoteSources } = store.getState();
      switch (clip.kind) {
        case 'image':
          addImageCopy(layers, clip.layer, freePlace(clip.layer, imageLayers));
          return undefined;
        case 'text':
          addTextCopy(layers, clip.layer, freePlace(clip.layer, textSources));
          return undefined;
        case 'camera':
          // `addCamera` itself reports a camera that cannot be opened.
          await layers.addCamera(clip.layer.deviceId, clip.layer);
          return undefined;
        case 'screen':
          return layers.addScreenShareCopy(clip.layer) ? undefined : 'The copied screen share has ended.';
        case 'remote': {
          const { id } = clip;
          if (!remoteSources.some((source) => source.id === id)) return 'The copied guest is no longer on the canvas.';
          try {
            layers.duplicateRemoteSource(id);
            return undefined;
          } catch (failure) {
            return (failure instanceof Error && failure.message) || 'The source could not be duplicated.';
          }
        }
      }
    },
  };
};
export const useSourceClipboard = createArea<{ actions: ReturnType<typeof createSourceClipboard> }>('sourceClipboard');
