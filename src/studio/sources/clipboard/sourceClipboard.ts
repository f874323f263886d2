/*
 * Keeps one copied source in memory and adds it to the active scene on request. A selection key is
 * first resolved to a clip or to a sentence that explains the refusal; only a clip is stored,
 * together with the orientation it was copied in. Pasting turns the layer if the orientation has
 * changed and then hands it to the operation for its kind. Guests take a path of their own,
 * because a hidden layer in the scene may be reused instead of adding one.
 */
import type { Store } from '../../../store';
import {
  type CameraSource,
  type ImageLayer,
  type Orientation,
  orderWithGuests,
  type RemoteSource,
  type ScreenSource,
  type TextSource,
  turnLayer,
  type WebSource,
} from '../../composition';
import { createArea, type StudioState } from '../../runtime';
import { type CanvasActions, duplicationRuleOf, parseSelectionKey, SOURCE_DUPLICATION_RULES } from '../../scenes';
import { addImageCopy, addTextCopy, type CopyOperations, freePlace } from './layerCopies';

/** A copied layer is kept as it was. */
type SourceClip =
  | { kind: 'camera'; layer: CameraSource }
  | { kind: 'screen'; layer: ScreenSource }
  | { kind: 'remote'; layer: RemoteSource; sceneId: string }
  | { kind: 'image'; layer: ImageLayer }
  | { kind: 'text'; layer: TextSource }
  | { kind: 'web'; layer: WebSource };

/**
 * What the clipboard needs from outside. The two operations that return a boolean answer false
 * when no copy could be made, which a paste turns into a refusal.
 */
type Given = {
  store: Store<StudioState>;
  layers: CopyOperations & {
    /**
     * Receives the copied layer besides the device id, so that settings such as filters can
     * follow, even if the original has been removed.
     */
    addCamera: (deviceId: string, copied: CameraSource) => Promise<void>;
    addScreenShareCopy: (source: ScreenSource) => boolean;
    addWebOverlayCopy: (source: WebSource) => boolean;
    duplicateRemoteSource: (id: string) => void;
    toggleRemoteSource: (id: string) => Promise<void>;
  } & Pick<CanvasActions, 'updateRemoteSourceBox' | 'setLayerOrder'>;
};

/** The reason, as a sentence for the operator, why nothing was copied or pasted; undefined if it worked. */
type Refusal = string | undefined;

const GONE = 'The source is gone.';

const NO_CUT = {
  screen: 'A screen share stops when it is removed, so it cannot be cut. Copy it, or delete it.',
  remote: 'A guest leaves the canvas when removed, so it cannot be cut. Copy it, or delete it.',
};

/**
 * A string is a refusal and an object is a clip; callers tell them apart by `typeof`. Nothing is
 * changed here, so a failed lookup has no effect.
 */
const clipFromSelection = (state: StudioState, key: string | null): SourceClip | string => {
  const selected = parseSelectionKey(key);
  if (!selected) return 'Select a source on the canvas first.';
  const { kind, id } = selected;
  const isSelected = (source: { id: string }) => source.id === id;
  switch (kind) {
    case 'camera': {
      const layer = state.cameraSources.find(isSelected);
      // An unknown id, a missing device and a camera still waiting for a choice share one answer,
      // as none of them can be opened again.
      return layer?.deviceId && !layer.waitsForChoice ? { kind, layer } : 'This camera is not connected.';
    }
    case 'screen': {
      const layer = state.screenShares.find(isSelected);
      return layer ? { kind, layer } : GONE;
    }
    case 'remote': {
      const layer = state.remoteSources.find(isSelected);
      // The scene is remembered so that a paste can tell the same scene, where a second view is
      // wanted, from another one.
      return layer ? { kind, layer, sceneId: state.activeScene } : GONE;
    }
    case 'image': {
      const layer = state.imageLayers.find(isSelected);
      return layer ? { kind, layer } : GONE;
    }
    case 'text': {
      const layer = state.textSources.find(isSelected);
      return layer ? { kind, layer } : GONE;
    }
    case 'web': {
      const layer = state.webSources.find(isSelected);
      return layer ? { kind, layer } : GONE;
    }
    default: {
      // Kinds without a case of their own end here. 'media' has a rule and gives its reason;
      // 'overlay' has none and gets the general sentence.
      const hasRule = kind in SOURCE_DUPLICATION_RULES;
      const reason = hasRule && duplicationRuleOf(kind as keyof typeof SOURCE_DUPLICATION_RULES).reason;
      return reason || 'This source cannot be copied.';
    }
  }
};

/** The Studio's own clipboard for sources. The system's clipboard is for texts that other programs read. */
export const createSourceClipboard = ({ store, layers }: Given) => {
  // Held outside the store, so undoing a step or changing the scene does not touch it. A paste
  // does not clear it either, and one copy can be pasted repeatedly.
  let clip: SourceClip | undefined;
  // The starting value is never used: a paste returns early until `keep` has set both variables.
  let copiedIn: Orientation = 'landscape';

  const keep = (copied: SourceClip | string): Refusal => {
    // Returns before the assignments, so a refused copy leaves the earlier clip in place.
    if (typeof copied === 'string') return copied;
    clip = copied;
    copiedIn = store.getState().orientation;
    return undefined;
  };

  /** Every scene has a layer of each guest. Where it is hidden, it takes the place of the copied one. */
  const pasteGuest = ({ layer, sceneId }: Extract<SourceClip, { kind: 'remote' }>): Refusal => {
    const { remoteSources, activeScene } = store.getState();
    // Matched by relay and not by layer id, so that all views of the same guest are found.
    const views = remoteSources.filter(({ relayId }) => relayId === layer.relayId);
    // In the scene of the copy a hidden view is ignored, and the paste makes a second view there.
    const hidden = activeScene === sceneId ? undefined : views.find(({ visible }) => !visible);
    // Prefers a hidden view, then the copied one, and finally any other view of the guest, in case
    // the copied one has been removed.
    const here = hidden ?? views.find(({ id }) => id === layer.id) ?? views[0];
    if (!here) return 'The copied guest is no longer on the canvas.';
    if (!hidden) {
      layers.duplicateRemoteSource(here.id);
      return undefined;
    }
    const { x, y, w, h, rotation, crop } = layer;
    // Place and order are set while the view is still hidden, so the guest does not first appear
    // in the old place.
    layers.updateRemoteSourceBox(hidden.id, { x, y, w, h, rotation, crop });
    layers.setLayerOrder(orderWithGuests(store.getState(), [hidden.id]));
    // The view is known to be hidden, so the toggle shows it. A guest copied while hidden stays
    // hidden.
    if (layer.visible) void layers.toggleRemoteSource(hidden.id);
    return undefined;
  };

  return {
    copySelectedSource: (key: string | null): Refusal => keep(clipFromSelection(store.getState(), key)),
    /** Only copies the source. The operator then confirms its removal. */
    cutSelectedSource: (key: string | null): Refusal => {
      const copied = clipFromSelection(store.getState(), key);
      // Checked after the lookup, so a share that no longer exists is reported as gone and not as
      // uncuttable.
      if (typeof copied !== 'string' && (copied.kind === 'screen' || copied.kind === 'remote'))
        return NO_CUT[copied.kind];
      return keep(copied);
    },
    pasteSourceClip: async (): Promise<Refusal> => {
      if (!clip) return undefined;
      // Read at the time of pasting, since the scene or the orientation may have changed since the
      // copy.
      const { imageLayers, textSources, orientation } = store.getState();
      // In a narrower box, the lines of a text would break.
      const kept = clip.kind === 'text' ? 'size' : 'fraction';
      // The clip itself is not overwritten. Copied in landscape and pasted in portrait, it still
      // gives its original box when pasted in landscape again.
      const layer =
        copiedIn === orientation ? clip.layer : turnLayer(clip.layer, undefined, copiedIn, orientation, kept);
      // Spreading the union loses the link between a kind and its layer type. The cast restores
      // it, so that each case below gets the right layer.
      const pasted = { ...clip, layer } as SourceClip;
      switch (pasted.kind) {
        case 'image':
          // Places are compared among pictures only, and for a text among texts only: a text may
          // lie exactly on a picture and still be seen.
          addImageCopy(layers, pasted.layer, freePlace(pasted.layer, imageLayers));
          return undefined;
        case 'text':
          addTextCopy(layers, pasted.layer, freePlace(pasted.layer, textSources));
          return undefined;
        case 'camera':
          // `addCamera` itself reports a camera that cannot be opened.
          await layers.addCamera(pasted.layer.deviceId, pasted.layer);
          return undefined;
        case 'screen':
          return layers.addScreenShareCopy(pasted.layer) ? undefined : 'The copied screen share has ended.';
        case 'web':
          return layers.addWebOverlayCopy(pasted.layer) ? undefined : duplicationRuleOf('web').reason;
        case 'remote':
          // An exception from the guest operations becomes a sentence for the operator, as with
          // the other refusals; one without a message gets the general text.
          try {
            return pasteGuest(pasted);
          } catch (failure) {
            return (failure instanceof Error && failure.message) || 'The source could not be duplicated.';
          }
      }
    },
  };
};
export const useSourceClipboard = createArea<{ actions: ReturnType<typeof createSourceClipboard> }>('sourceClipboard');
