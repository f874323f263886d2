/*
 * Turns saved data of unknown shape into camera sources, and carries the single main camera of old
 * workspaces over into the list. Saving and restoring share one normalizer, so what is written
 * already has the form that reading produces, only without the error message. Workspaces and
 * scenes both go through `migrateLegacyCamera`, which settles the cameras first, because the layer
 * order needs the id of the first one. Cameras come out disabled, with a message that asks for a
 * reconnect.
 */
import { fieldsOf, isRecord, trimmedText } from '../../../bridge/reading';
import { normalizeFilterList } from '../filters';
import { normalizeCrop } from './crop';
import { type Orientation, orientationOf } from './frame';
import { clampOverlayBox } from './remap';
import type { CameraSource, SourceBox } from './sources';
import { finiteOr, listOf, type UnknownRecord } from './values';

export const CAMERA_RECONNECT_MESSAGE = 'Reconnect this camera to restore its live video.';
/**
 * A fixed id gives the same camera on each migration, so layer orders that name it still match.
 */
export const MIGRATED_CAMERA_ID = 'camera-migrated-main';
/** The main camera's id in the layer orders of old workspaces. */
const LEGACY_CAMERA_TOKEN = 'legacy-camera';

/** Whatever is missing comes from the place of a new camera. */
export const normalizeCameraBox = (value: unknown): SourceBox => {
  // A whole camera record may be passed in, as the box fields lie beside the others. Sides are
  // raised to at least 32, but the position is not held inside the frame here.
  const saved = fieldsOf(value);
  return {
    x: finiteOr(saved.x, 589),
    y: finiteOr(saved.y, 87),
    w: Math.max(32, finiteOr(saved.w, 254)),
    h: Math.max(32, finiteOr(saved.h, 185)),
    rotation: finiteOr(saved.rotation, 0),
    ...(isRecord(saved.crop) && { crop: normalizeCrop(saved.crop) }),
  };
};

/** A restored camera is never live: it waits to be matched to a present device. */
export const normalizeSavedCamera = (value: unknown, index: number): CameraSource | undefined => {
  const saved = fieldsOf(value);
  const id = trimmedText(saved.id);
  // Without an id no layer order could refer to the camera, so the entry is given up.
  if (!id) return undefined;
  const deviceLabel = trimmedText(saved.deviceLabel);
  const devicePort = trimmedText(saved.devicePort);
  const filters = normalizeFilterList(saved.filters);
  // Absent flags fall to their defaults: `visible` is true unless it was saved as false, while
  // `locked` and its like need an exact true. Empty optional fields are left out instead of being
  // stored as blanks.
  return {
    id,
    deviceId: trimmedText(saved.deviceId),
    ...(deviceLabel && { deviceLabel }),
    ...(devicePort && { devicePort }),
    name: trimmedText(saved.name) || `Camera ${index + 1}`,
    ...normalizeCameraBox(saved),
    visible: saved.visible !== false,
    enabled: false,
    ...(saved.locked === true && { locked: true }),
    ...(filters.length > 0 && { filters }),
    ...(saved.waitsForChoice === true && { waitsForChoice: true }),
    ...(saved.isStopped === true && { isStopped: true }),
    unresolved: true,
    error: CAMERA_RECONNECT_MESSAGE,
  };
};

export const restoreCameraSources = (saved: unknown): CameraSource[] => {
  const byId = new Map<string, CameraSource>();
  // The index counts dropped entries too, so a nameless camera is numbered by its place in the
  // saved list. For repeated ids the first entry wins, and the map keeps the saved order.
  for (const [index, value] of listOf(saved).entries()) {
    const camera = normalizeSavedCamera(value, index);
    if (camera && !byId.has(camera.id)) byId.set(camera.id, camera);
  }
  return [...byId.values()];
};

/** Cameras as they are saved with workspaces and scenes. */
export const cameraSourcesForSave = (cameras: unknown): CameraSource[] =>
  restoreCameraSources(cameras).map(({ error: _told, ...camera }) => camera);

/**
 * With `a` as first camera, `legacy-camera, text, legacy-camera, null` becomes `a, text, a` and an
 * empty id, then `a, text`. Without a camera the token turns into an empty id and drops out as
 * well.
 */
export const migrateLayerOrder = (saved: unknown, firstCameraId: string | null): string[] => {
  const ids = listOf(saved).map((entry) => {
    const id = String(entry ?? '');
    return id === LEGACY_CAMERA_TOKEN ? (firstCameraId ?? '') : id;
  });
  return [...new Set(ids)].filter(Boolean);
};

type LegacyCamera = {
  cameraSources?: unknown;
  cameraBox?: unknown;
  /** The flags of the one main camera. */
  mainCamera?: unknown;
  selectedCameraId?: unknown;
  mainCameraName?: unknown;
  layerOrder?: unknown;
  orientation?: unknown;
};

const cameraOfOldWorkspace = (input: LegacyCamera, flags: UnknownRecord): CameraSource => {
  const box = normalizeCameraBox(input.cameraBox);
  // `clampOverlayBox` returns only the four sides, so the rotation is added again. In a portrait
  // frame 540 wide, the default x of 589 is held at 540 - 254 = 286.
  return {
    id: MIGRATED_CAMERA_ID,
    deviceId: trimmedText(input.selectedCameraId),
    name: trimmedText(input.mainCameraName) || 'Camera 1',
    ...clampOverlayBox(box, orientationOf(input.orientation)),
    rotation: box.rotation,
    visible: flags.visible !== false,
    enabled: false,
    error: CAMERA_RECONNECT_MESSAGE,
  };
};

/** Restores the saved cameras. An old workspace had one main camera, which becomes the first. */
export const migrateLegacyCamera = (input: LegacyCamera): { cameraSources: CameraSource[]; layerOrder: string[] } => {
  const restored = restoreCameraSources(input.cameraSources);
  const flags = fieldsOf(input.mainCamera);
  // Tested after restoring, so a list with only unreadable entries counts as empty. A main camera
  // that was enabled but hidden is still carried over, and stays hidden.
  const isMissing = restored.length === 0 && flags.enabled === true;
  const cameraSources = isMissing ? [cameraOfOldWorkspace(input, flags)] : restored;
  return { cameraSources, layerOrder: migrateLayerOrder(input.layerOrder, cameraSources[0]?.id ?? null) };
};

type SceneOptions = { selectedCameraId?: unknown; mainCameraName?: unknown; orientation?: Orientation };

const migrateScene = (scene: UnknownRecord, options: SceneOptions) => {
  const saved = fieldsOf(scene.composition);
  const sources = fieldsOf(saved.sources);
  const mainCamera = isRecord(sources.mainCamera) ? sources.mainCamera : undefined;
  const orientation = orientationOf(saved.orientation ?? options.orientation);
  const { cameraBox, cameraSources, layerOrder } = saved;
  // Order matters: the spread of `saved` comes first, so that the cleaned lists replace its raw
  // ones. The old main camera is switched off, so migrating the scene again cannot bring it back
  // once its cameras are gone.
  const composition = {
    ...saved,
    orientation,
    imageLayers: listOf(saved.imageLayers),
    drawingStrokes: listOf(saved.drawingStrokes),
    screenShares: listOf(saved.screenShares),
    remoteSources: listOf(saved.remoteSources),
    ...migrateLegacyCamera({ ...options, orientation, cameraBox, cameraSources, layerOrder, mainCamera }),
    sources: { ...sources, mainCamera: { ...mainCamera, enabled: false, visible: false } },
  };
  return { ...scene, composition };
};

/** Saved scenes, with their cameras brought up to date. Other code restores the other lists. */
export const migrateSceneCameras = (scenes: unknown, options: SceneOptions) =>
  listOf(scenes)
    .filter(isRecord)
    .map((scene) => migrateScene(scene, options));
