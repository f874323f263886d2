import type { Store } from '../../store';
import { type Composition, type Orientation, orientationOf, turnComposition } from '../composition';
import { isBroadcasting, type StudioState } from '../runtime';

/** What belongs to a canvas, but is not saved with each scene. */
export const BESIDE = ['streamTitle', 'aspectLayouts', 'sourceOrder', 'sourceCustomNames'] as const;
/** Stay as they are here if the preset does not have them. */
export const SETTINGS = ['quality', 'drawingColor', 'drawingSize', 'fadeSeconds', 'screenShareMode'] as const;

type Settings = Pick<StudioState, (typeof SETTINGS)[number]>;
/** All that a preset may change. The guests on the canvas stay, and so does everything that is on air. */
export type WorkspacePatch = Partial<
  Omit<Composition, 'orientation' | 'remoteSources'> &
    Pick<StudioState, (typeof BESIDE)[number] | 'channels' | 'restingChannels'> &
    Omit<Settings, 'quality'>
> & { quality?: Partial<Settings['quality']> };

export const patchedWorkspace = (state: StudioState, { quality, ...fields }: WorkspacePatch): StudioState => {
  const current = state.quality.orientation;
  const wanted = orientationOf(quality?.orientation ?? current);
  // A running broadcast or recording keeps its orientation.
  const orientation = isBroadcasting(state) || state.isRecordingLocal ? current : wanted;
  const patched: StudioState = {
    ...state,
    ...fields,
    quality: { ...state.quality, ...quality, orientation },
    orientation: wanted,
  };
  const { composition, aspectLayouts } = turnComposition(patched, patched.aspectLayouts, orientation);
  // The guests stay on the canvas. They have not been in the frame of the preset.
  const before = turnComposition(state, state.aspectLayouts, orientation);
  const withGuestsOf = (side: Orientation) => {
    const { remotes = {}, remoteCrops = {} } = before.aspectLayouts[side];
    return { ...aspectLayouts[side], remotes, remoteCrops };
  };
  return {
    ...composition,
    remoteSources: before.composition.remoteSources,
    aspectLayouts: { landscape: withGuestsOf('landscape'), portrait: withGuestsOf('portrait') },
  };
};

type Given = {
  store: Store<StudioState>;
  removeCameras: () => void;
  /** Clears the undo history, which belongs to the canvas before. */
  forgetSteps: () => void;
  saveNow: () => void;
  addLog: (line: string) => void;
};

export const createWorkspacePatch = ({ store, removeCameras, forgetSteps, saveNow, addLog }: Given) => ({
  applyWorkspacePatch: (patch: WorkspacePatch) => {
    removeCameras();
    store.update((state) => patchedWorkspace(state, patch));
    forgetSteps();
    saveNow();
    addLog(`[projects] workspace applied from preset (${Object.keys(patch).length} field(s))`);
  },
});
