import { fieldsOf, textOf } from '../../../bridge/reading';
import {
  type AspectLayouts,
  type Composition,
  clamp,
  defaultOverlayBoxes,
  emptyAspectLayouts,
  emptyCanvas,
  finiteOr,
  LAYER_LISTS,
  migrateLegacyCamera,
  normalizeCameraBox,
  normalizeStyleColor,
  orderedLayerIds,
  orientationOf,
  type SourceFlags,
  type StagePlan,
  type UnknownRecord,
} from '../composition';
import { entriesLike, loadChosenCamera, membersLike, type StatePart, type StudioState, textsOf } from '../runtime';
import { restoreAspectLayouts, restoreCanvas, restoreFlags, restoreScenes } from './saved/restoreCanvas';
import { serializeCanvas } from './saved/savedSources';
import { sanitizeStreamTitle } from './streamTitle';

export type OutputQuality = {
  mode: string;
  resolution: string;
  fps: number;
  videoBitrate: number;
  audioBitrate: number;
  encoder: string;
  ingestProtocol: string;
  lowLatency: boolean;
  recordLocal: boolean;
  outputMode: string;
  orientation: 'landscape' | 'portrait';
  recordingFormat: 'mp4';
};

export type Scene = {
  id: string;
  name: string;
  composition: Composition;
  /** Each scene remembers its own other orientation, because a duplicate has the same layers in other places. */
  aspectLayouts?: AspectLayouts;
  /** Only for a webinar: the stage of each scene stays as the host arranged it. */
  stagePlan?: StagePlan | null;
  createdAt: number;
  updatedAt: number;
  durationSec?: number;
};

/** A canvas with its scenes. */
export type Production = Composition & {
  /** Of the scene on the canvas. */
  aspectLayouts: AspectLayouts;
  scenes: Scene[];
  /** Empty when the operator has deleted every scene. */
  activeScene: string;
  /** Nothing reads it. Saved files hold it, so it stays. */
  sourceOrder: string[];
  sourceCustomNames: Record<string, string>;
  /** Of the scene on the canvas. Only a webinar's stage arranges itself. */
  stagePlan: StagePlan | null;
};

/** The production that waits while the other one is on the canvas, as it was left. */
export type SetAside = Production &
  Pick<StudioState, 'studioScreenMode' | 'veroSync' | 'veroSyncTransition' | 'channels'> & {
    /** The scene that was on Vero. */
    onAir: { composition: Composition; sceneId: string } | null;
  };

/** The canvas that is being edited: a composition, and what belongs to editing it. */
export type ScenesState = Production & {
  setAside: SetAside | null;
  quality: OutputQuality;
  /** The title of the show; on air, that of the next one. */
  streamTitle: string;
  lastShowTitle: string;
  drawingTool: 'select' | 'draw' | 'erase';
  drawingColor: string;
  drawingSize: number;
  drawingBrush: 'pen' | 'marker' | 'pencil';
};

declare module '../runtime/state' {
  interface StudioState extends ScenesState {}
}

export const MAIN_SCENE_ID = 'scene-main';

export const defaultQuality: Readonly<OutputQuality> = {
  mode: 'Auto',
  resolution: '1920x1080',
  fps: 30,
  videoBitrate: 5000,
  audioBitrate: 128,
  encoder: 'libx264',
  ingestProtocol: 'RTMP',
  lowLatency: true,
  recordLocal: false,
  outputMode: 'Balanced',
  orientation: 'landscape',
  recordingFormat: 'mp4',
};

const flags = (visible: boolean): SourceFlags => ({ enabled: false, visible, locked: false });
const OFF = flags(false);
const defaultSourceFlags: Readonly<Record<string, SourceFlags>> = {
  mainCamera: flags(true),
  gameCapture: flags(true),
  screenShare: flags(true),
  obsRelay: flags(true),
  customImage: flags(true),
  logoOverlay: OFF,
  alertBox: OFF,
  chatBox: OFF,
  background: OFF,
};
/** These are off after a restart, until the operator switches them on. */
const NOT_RESTORED = ['logoOverlay', 'background', 'alertBox'];

const restoreSourceFlags = (saved: unknown): Composition['sources'] => ({
  ...restoreFlags(saved, defaultSourceFlags),
  ...Object.fromEntries(['mainCamera', ...NOT_RESTORED].map((key) => [key, OFF])),
});

/** A name that an old version set by itself, with its typos. */
const LEGACY_GAMEPLAY_NAME = /^\s*game\s*[- ]?play\s*scr(e|ea)a?n\s*$/i;

const restoreCustomNames = (saved: unknown): Record<string, string> => {
  const { screenShare, ...names } = entriesLike('', saved);
  return screenShare && !LEGACY_GAMEPLAY_NAME.test(screenShare) ? { screenShare, ...names } : names;
};

/** The resolutions that a broadcast, a recording and the replay buffer can have. */
const RESOLUTIONS = ['1920x1080', '1280x720'];

const restoreQuality = (saved: unknown): OutputQuality => {
  const quality = { ...defaultQuality, ...membersLike(defaultQuality, saved), recordingFormat: 'mp4' as const };
  const { resolution, orientation } = quality;
  return {
    ...quality,
    resolution: RESOLUTIONS.includes(resolution) ? resolution : defaultQuality.resolution,
    orientation: orientationOf(orientation),
  };
};

const restore = (saved: UnknownRecord): Partial<ScenesState> => {
  const quality = restoreQuality(saved.quality);
  const { orientation } = quality;
  const canvas = restoreCanvas(saved, orientation);
  const sourceCustomNames = restoreCustomNames(saved.sourceCustomNames);
  const cameras = {
    selectedCameraId: loadChosenCamera().deviceId,
    mainCameraName: sourceCustomNames.mainCamera,
    orientation,
  };
  const { cameraSources, layerOrder } = migrateLegacyCamera({
    ...cameras,
    cameraSources: saved.cameraSources,
    cameraBox: saved.cameraBox,
    mainCamera: fieldsOf(saved.sources).mainCamera,
    layerOrder: saved.layerOrder,
  });
  const restored = [...canvas.webSources, ...canvas.screenShares, ...canvas.mediaSources].map(({ id }) => id);
  const scenes = restoreScenes(saved.scenes, cameras);
  const activeScene = typeof saved.activeScene === 'string' ? saved.activeScene : MAIN_SCENE_ID;
  const isKnown = activeScene === '' || scenes.some(({ id }) => id === activeScene);

  return {
    ...canvas,
    quality,
    cameraSources,
    layerOrder: [...new Set([...layerOrder, ...restored])],
    scenes,
    activeScene: isKnown ? activeScene : (scenes[0]?.id ?? MAIN_SCENE_ID),
    aspectLayouts: restoreAspectLayouts(saved.aspectLayouts),
    streamTitle: sanitizeStreamTitle(saved.streamTitle),
    lastShowTitle: textOf(saved.lastShowTitle),
    sources: restoreSourceFlags(saved.sources),
    sourceOrder: textsOf(saved.sourceOrder).filter((key) => !NOT_RESTORED.includes(key)),
    sourceCustomNames,
    drawingColor: normalizeStyleColor(saved.drawingColor, DRAWING.drawingColor),
    drawingSize: clamp(finiteOr(saved.drawingSize, DRAWING.drawingSize), 2, 32),
  };
};

const DRAWING = { drawingColor: '#b980ff', drawingSize: 4 };

export const scenesPart: StatePart<ScenesState> = {
  initial: () => ({
    orientation: 'landscape',
    cameraBox: normalizeCameraBox(undefined),
    imageBox: { x: 128, y: 93, w: 277, h: 156, rotation: 0 },
    ...emptyCanvas(),
    overlayBoxes: defaultOverlayBoxes('landscape'),
    sources: Object.fromEntries(Object.keys(defaultSourceFlags).map((key) => [key, flags(false)])),
    sourceAssetNames: {},

    setAside: null,
    aspectLayouts: emptyAspectLayouts(),
    quality: { ...defaultQuality },
    scenes: [],
    activeScene: MAIN_SCENE_ID,
    streamTitle: '',
    lastShowTitle: '',
    sourceOrder: [],
    sourceCustomNames: {},
    stagePlan: null,
    drawingTool: 'select',
    ...DRAWING,
    drawingBrush: 'pen',
  }),
  saved: [
    'scenes',
    'activeScene',
    'streamTitle',
    'lastShowTitle',
    'cameraBox',
    'imageBox',
    ...LAYER_LISTS,
    'drawingStrokes',
    'drawingColor',
    'drawingSize',
    'layerOrder',
    'overlayBoxes',
    'aspectLayouts',
    'quality',
    'sourceOrder',
    'sources',
    'sourceAssetNames',
    'sourceCustomNames',
  ],
  write: (state) => ({
    ...serializeCanvas(state),
    // Name every layer: the others are sorted by kind, and would come back on top.
    layerOrder: orderedLayerIds(state),
    scenes: state.scenes.map((scene) => ({ ...scene, composition: serializeCanvas(scene.composition) })),
  }),
  restore,
};
