import { cloneComposition, type UnknownRecord } from '../composition';
import { initialState, loadFirstRunSetupDone, type StateParts, type StudioState } from '../runtime';
import { MAIN_SCENE_ID } from '../scenes';

const restoreWorkspace = (parts: StateParts, state: StudioState, saved: UnknownRecord): StudioState =>
  Object.assign({ ...state }, ...parts.map(({ restore }) => restore?.(saved)));

/** Reads a saved production into a new state, such as that of a preset. */
export const restoredWorkspace = (parts: StateParts, saved: UnknownRecord): StudioState =>
  restoreWorkspace(parts, initialState(parts, null), saved);

/** A production without scenes gets one, unless the operator has deleted them all: then the id is empty. */
const withMainScene = (state: StudioState): StudioState => {
  if (state.scenes.length > 0 || state.activeScene === '') return state;
  const now = Date.now();
  const composition = cloneComposition(state);
  const scene = { id: MAIN_SCENE_ID, name: 'Main', composition, createdAt: now, updatedAt: now };
  return { ...state, scenes: [scene], activeScene: MAIN_SCENE_ID };
};

type Given = {
  parts: StateParts;
  user: StudioState['user'];
  /** The saved production; empty when there is none. */
  saved: UnknownRecord;
  /** This Studio has a dialog in which new operators set up their devices. */
  offersDeviceSetup: boolean;
};

/** The state of the Studio at its start, with the production as it was left. */
export const createInitialStudioState = ({ parts, user, saved, offersDeviceSetup }: Given): StudioState => {
  const state = initialState(parts, user);
  const isEmpty = Object.keys(saved).length === 0;
  const deviceSetupOpen = offersDeviceSetup && isEmpty && !loadFirstRunSetupDone();
  return withMainScene({ ...(isEmpty ? state : restoreWorkspace(parts, state, saved)), deviceSetupOpen });
};
