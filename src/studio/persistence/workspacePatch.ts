/*
 * Merges a preset into the running studio without disturbing its guests or output.
 * applyWorkspacePatch drops the protected names, and patchedWorkspace, which is pure, then builds
 * the whole next state inside one store update. The undo history is cleared and the save is made
 * after that update, so what is written is the patched workspace.
 */
import type { Store } from '../../store';
import { type Orientation, orientationOf, turnComposition } from '../composition';
import { isBroadcasting, type StudioState } from '../runtime';
import { withActiveSceneSaved } from '../scenes';

/** A preset changes the canvas. It must not change who is signed in, or what is on air. */
const NOT_PATCHED = [
  'destinations',
  'relays',
  'remoteSources',
  'user',
  'destinationDraft',
  'isVero',
  'isStartingVero',
  'micStream',
  'cameraStream',
  'systemAudioStream',
];

export type WorkspacePatch = Partial<Omit<StudioState, 'quality'>> & { quality?: Partial<StudioState['quality']> };

export const patchedWorkspace = (state: StudioState, { quality, ...fields }: WorkspacePatch): StudioState => {
  const current = state.quality.orientation;
  // A patch without an orientation asks for the one already in use.
  const wanted = orientationOf(quality?.orientation ?? current);
  // A running broadcast or recording keeps its orientation.
  const orientation = isBroadcasting(state) || state.isRecordingLocal ? current : wanted;
  // A missing id, or one that no current scene has, leaves the active scene as it is.
  const activeScene = state.scenes.some(({ id }) => id === fields.activeScene) ? fields.activeScene : state.activeScene;
  // The layers of a preset are laid out for the orientation it asks for, even when the output
  // cannot follow. With a portrait preset during a landscape recording, patched is marked portrait
  // and then turned to landscape below.
  const isPreset = fields.layerOrder !== undefined;
  // The spread order counts: activeScene, quality and orientation come after the fields and
  // override them. The scene being left is stored first, but only when the scene really changes.
  const patched: StudioState = {
    ...(activeScene === state.activeScene ? state : withActiveSceneSaved(state)),
    ...fields,
    activeScene: activeScene ?? '',
    quality: { ...state.quality, ...quality, orientation },
    orientation: fields.orientation ?? (isPreset ? wanted : state.orientation),
  };
  const { composition, aspectLayouts } = turnComposition(patched, patched.aspectLayouts, orientation);
  // The guests stay on the canvas. They have not been in the frame of the preset.
  const before = turnComposition(state, state.aspectLayouts, orientation);
  // Layers of a side come from the preset, while guests and their crops come from the state before
  // it, turned to the same orientation.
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
    const names = Object.keys(patch).filter((name) => !NOT_PATCHED.includes(name));
    // Names outside the WorkspacePatch type can arrive here at run time, so the filter works on
    // strings and not on types.
    const fields = Object.fromEntries(names.map((name) => [name, patch[name as keyof WorkspacePatch]]));
    store.update((state) => patchedWorkspace(state, fields));
    forgetSteps();
    saveNow();
    addLog(`[projects] workspace applied from preset (${names.length} field(s))`);
  },
});
