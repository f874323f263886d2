import { cloneComposition, type UnknownRecord } from '../composition';
import { initialState, loadFirstRunSetupDone, type StateParts, type StudioState } from '../runtime';
import { MAIN_SCENE_ID } from '../scenes';

const restoreWorkspace = (parts: StateParts, state: StudioState, saved: UnknownRecord): StudioState =>
  Object.assign({ ...state }, ...parts.map(({ restore }) => restore?.(saved)));

/** A production that somebody else has written down, on a canvas of its own. */
export const restoredWorkspace = (parts: StateParts, saved: UnknownRecord): StudioState =>
  restoreWorkspace(parts, initialState(parts, null), saved);

/** An empty id means that the operator has deleted every scene. */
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
  /** What was saved the last time; empty when nothing was. */
  saved: UnknownRecord;
  /** Whether there is a dialog in which a new operator sets up the devices. */
  offersDeviceSetup: boolean;
};

/** The production as it was left. */
export const createInitialStudioState = ({ parts, user, saved, offersDeviceSetup }: Given): StudioState => {
  const state = initialState(parts, user);
  const isEmpty = Object.keys(saved).length === 0;
  const deviceSetupOpen = offersDeviceSetup && isEmpty && !loadFirstRunSetupDone();
  return withMainScene({ ...(isEmpty ? state : restoreWorkspace(parts, state, saved)), deviceSetupOpen });
};
