import {
  cloneComposition,
  migrateLegacyCamera,
  orientationOf,
  type SourceFlags,
  type UnknownRecord,
} from '../composition';
import {
  createDefaultStudioState,
  defaultQuality,
  defaultSourceFlags,
  loadFirstRunSetupDone,
  MAIN_SCENE_ID,
  type StudioState,
  sanitizeStreamTitle,
} from '../runtime';
import { restoreAspectLayouts, restoreCanvas, restoreFlags, restoreScenes } from './restoreCanvas';
import { restoreChannels, restoreRestingChannels } from './restoreChannels';
import { entriesLike, membersLike, recordOf, textsOf } from './savedValues';

const OFF: SourceFlags = { enabled: false, visible: false, locked: false };
/** They come back only when the operator switches them on. */
const NOT_RESTORED = ['logoOverlay', 'background', 'alertBox'];

const restoreSourceFlags = (saved: unknown): StudioState['sources'] => ({
  ...restoreFlags(saved, defaultSourceFlags),
  ...Object.fromEntries(['mainCamera', ...NOT_RESTORED].map((key) => [key, OFF])),
});

/** Names that an old version gave by itself, with its typing errors. */
const LEGACY_GAMEPLAY_NAME = /^\s*game\s*[- ]?play\s*scr(e|ea)a?n\s*$/i;

const restoreCustomNames = (saved: unknown): Record<string, string> => {
  const { screenShare, ...names } = entriesLike('', saved);
  return screenShare && !LEGACY_GAMEPLAY_NAME.test(screenShare) ? { screenShare, ...names } : names;
};

const RESOLUTION = /^[1-9]\d{2,3}x[1-9]\d{2,3}$/;

const restoreQuality = (saved: unknown): StudioState['quality'] => {
  const quality = { ...defaultQuality, ...membersLike(defaultQuality, saved), recordingFormat: 'mp4' as const };
  const { resolution, orientation } = quality;
  return {
    ...quality,
    resolution: RESOLUTION.test(resolution) ? resolution : defaultQuality.resolution,
    orientation: orientationOf(orientation),
  };
};

const restoreWorkspace = (state: StudioState, saved: UnknownRecord): StudioState => {
  const quality = restoreQuality(saved.quality);
  const { orientation } = quality;
  const canvas = restoreCanvas(saved, orientation);
  const sourceCustomNames = restoreCustomNames(saved.sourceCustomNames);
  const cameras = {
    selectedCameraId: state.selectedCameraId,
    mainCameraName: sourceCustomNames.mainCamera,
    orientation,
  };
  const { cameraSources, layerOrder } = migrateLegacyCamera({
    ...cameras,
    cameraSources: saved.cameraSources,
    cameraBox: saved.cameraBox,
    mainCamera: recordOf(saved.sources).mainCamera,
    layerOrder: saved.layerOrder,
  });
  const restored = [...canvas.webSources, ...canvas.screenShares, ...canvas.mediaSources].map(({ id }) => id);
  const scenes = restoreScenes(saved.scenes, cameras);
  const activeScene = typeof saved.activeScene === 'string' ? saved.activeScene : MAIN_SCENE_ID;
  const isKnown = activeScene === '' || scenes.some(({ id }) => id === activeScene);

  return {
    ...state,
    ...canvas,
    quality,
    cameraSources,
    layerOrder: [...new Set([...layerOrder, ...restored])],
    scenes,
    activeScene: isKnown ? activeScene : (scenes[0]?.id ?? MAIN_SCENE_ID),
    aspectLayouts: restoreAspectLayouts(saved.aspectLayouts),
    streamTitle: sanitizeStreamTitle(saved.streamTitle),
    sources: restoreSourceFlags(saved.sources),
    sourceOrder: textsOf(saved.sourceOrder).filter((key) => !NOT_RESTORED.includes(key)),
    sourceCustomNames,
    channels: restoreChannels(saved.channels),
    restingChannels: restoreRestingChannels(saved),
    studioScreenMode: saved.studioScreenMode === 'single' ? 'single' : 'studio',
  };
};

/** A production that somebody else has written down, on a canvas of its own. */
export const restoredWorkspace = (saved: UnknownRecord): StudioState =>
  restoreWorkspace(createDefaultStudioState(null), saved);

/** An empty id means that the operator has deleted every scene. */
const withMainScene = (state: StudioState): StudioState => {
  if (state.scenes.length > 0 || state.activeScene === '') return state;
  const now = Date.now();
  const composition = cloneComposition(state);
  const scene = { id: MAIN_SCENE_ID, name: 'Main', composition, createdAt: now, updatedAt: now };
  return { ...state, scenes: [scene], activeScene: MAIN_SCENE_ID };
};

type Given = {
  user: StudioState['user'];
  /** What was saved the last time; empty when nothing was. */
  saved: UnknownRecord;
  /** Whether there is a dialog in which a new operator sets up the devices. */
  offersDeviceSetup: boolean;
};

/** The production as it was left. */
export const createInitialStudioState = ({ user, saved, offersDeviceSetup }: Given): StudioState => {
  const state = createDefaultStudioState(user);
  const isEmpty = Object.keys(saved).length === 0;
  const deviceSetupOpen = offersDeviceSetup && isEmpty && !loadFirstRunSetupDone();
  return withMainScene({ ...(isEmpty ? state : restoreWorkspace(state, saved)), deviceSetupOpen });
};
