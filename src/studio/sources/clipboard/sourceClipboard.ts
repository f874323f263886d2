import type { Store } from '../../../store';
import type { ImageLayer, TextSource } from '../../composition';
import type { SourceFilter } from '../../filters';
import { createArea, type StudioState } from '../../runtime';
import { duplicationRuleOf, parseSelectionKey, SOURCE_DUPLICATION_RULES } from '../../scenes';
import { addImageCopy, addTextCopy, COPY_OFFSET, type CopyOperations, movedBy } from './layerCopies';

/** Cameras, screens and guests run elsewhere: a clip only names them, and what must not be seen bare. Pictures and texts are kept whole, as they were. */
type SourceClip =
  | { kind: 'camera'; deviceId: string; deviceLabel: string | undefined; filters: SourceFilter[] | undefined }
  | { kind: 'screen' | 'remote'; id: string }
  | { kind: 'image'; layer: ImageLayer }
  | { kind: 'text'; layer: TextSource };

type Given = {
  store: Store<StudioState>;
  layers: CopyOperations & {
    addCamera: (deviceId: string, filters?: SourceFilter[], label?: string) => Promise<void>;
    duplicateScreenShareSource: (id: string) => void;
    duplicateRemoteSource: (id: string) => void;
  };
};

/** Why nothing was copied or pasted, as a sentence for the operator; nothing when it was. */
type Refusal = string | undefined;

const GONE = 'The source is gone.';

/** These can have a second view only while they are there. */
const SHARED = {
  screen: {
    list: 'screenShares',
    duplicate: 'duplicateScreenShareSource',
    noCut: 'A screen share stops when it is removed, so it cannot be cut. Copy it, or delete it.',
    gone: 'The copied screen share is no longer on the canvas.',
  },
  remote: {
    list: 'remoteSources',
    duplicate: 'duplicateRemoteSource',
    noCut: 'A guest leaves the canvas when removed, so it cannot be cut. Copy it, or delete it.',
    gone: 'The copied guest is no longer on the canvas.',
  },
} as const;

const clipFromSelection = (state: StudioState, key: string | null): SourceClip | string => {
  const selected = parseSelectionKey(key);
  if (!selected) return 'Select a source on the canvas first.';
  const { kind, id } = selected;
  const isSelected = (source: { id: string }) => source.id === id;
  switch (kind) {
    case 'camera': {
      const { deviceId = '', deviceLabel, filters } = state.cameraSources.find(isSelected) ?? {};
      return deviceId ? { kind, deviceId, deviceLabel, filters } : 'This camera is not connected.';
    }
    case 'screen':
    case 'remote':
      return state[SHARED[kind].list].some(isSelected) ? { kind, id } : GONE;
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

/** Copied sources stay in the Studio. The system's clipboard is for texts that other programs read. */
export const createSourceClipboard = ({ store, layers }: Given) => {
  let clip: SourceClip | undefined;
  let pastes = 0;

  const keep = (copied: SourceClip | string): Refusal => {
    if (typeof copied === 'string') return copied;
    clip = copied;
    pastes = 0;
    return undefined;
  };

  return {
    copySelectedSource: (key: string | null): Refusal => keep(clipFromSelection(store.getState(), key)),
    /** The removal is a step of its own, which the operator confirms. */
    cutSelectedSource: (key: string | null): Refusal => {
      const copied = clipFromSelection(store.getState(), key);
      if (typeof copied !== 'string' && (copied.kind === 'screen' || copied.kind === 'remote'))
        return SHARED[copied.kind].noCut;
      return keep(copied);
    },
    pasteSourceClip: async (): Promise<Refusal> => {
      if (!clip) return undefined;
      pastes += 1;
      const offset = pastes * COPY_OFFSET;
      switch (clip.kind) {
        case 'image':
          addImageCopy(layers, clip.layer, movedBy(clip.layer, offset));
          return undefined;
        case 'text':
          addTextCopy(layers, clip.layer, movedBy(clip.layer, offset));
          return undefined;
        case 'camera':
          // It tells by itself when the camera cannot be opened.
          await layers.addCamera(clip.deviceId, clip.filters, clip.deviceLabel);
          return undefined;
        case 'screen':
        case 'remote': {
          const { id } = clip;
          const { list, duplicate, gone } = SHARED[clip.kind];
          if (!store.getState()[list].some((source) => source.id === id)) return gone;
          try {
            layers[duplicate](id);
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
