import type { PlannedAsset } from '../../../bridge/media/projects';
import { isRecord, textOf } from '../../../bridge/reading';
import { localPathOf } from '../../config/localMedia';
import type { DeviceEntry } from '../capture';
import {
  type CameraSource,
  cloneComposition,
  LAYER_LISTS,
  listOf,
  orderedLayerIds,
  type ScreenSource,
  type UnknownRecord,
} from '../composition';
import type { StudioState } from '../runtime';
import { serializeCanvas } from '../scenes';
import {
  type FilesHere,
  filtersForProject,
  filtersFromProject,
  isWebAddress,
  pictureForProject,
  pictureFromProject,
} from './presetFiles';
import { channelsToKeep } from './presetMix';
import { BESIDE, SETTINGS, type WorkspacePatch } from './workspacePatch';

/**
 * Converts the canvas to a preset that works on any computer, and back. A preset has every field of a saved scene,
 * except for those that are taken out here, since they belong to this computer or to the people of one show.
 */

/** The layers that a preset holds. Guests belong to their show. */
const LISTS = LAYER_LISTS.filter((list) => list !== 'remoteSources');

const pick = <Field extends keyof StudioState>(state: StudioState, fields: readonly Field[]) =>
  Object.fromEntries(fields.map((field) => [field, state[field]])) as Pick<StudioState, Field>;

/** Thousands of new layers at once would hold up the picture for seconds. */
const MOST_LAYERS = 500;

export const refuseTooManyLayers = (canvas: object): void => {
  const lists = canvas as UnknownRecord;
  const count = LISTS.reduce((sum, list) => sum + listOf(lists[list]).length, 0);
  if (count > MOST_LAYERS) throw new Error(`A preset holds up to ${MOST_LAYERS} layers. This one has ${count}.`);
};

/** Without `isStopped`: the host of a webinar has stopped the camera there, not wherever the preset is loaded. */
const cameraAsHint = (
  { deviceId, deviceLabel, devicePort: _port, isStopped: _stopped, ...camera }: CameraSource,
  cameras: readonly DeviceEntry[],
) => ({
  ...camera,
  ...(deviceId && { deviceIdHint: deviceId }),
  deviceLabelHint: deviceLabel || cameras.find((device) => device.deviceId === deviceId)?.label || camera.name,
});

/**
 * The id names the camera on the computer of the preset. This one may not know it, but it tells two cameras of one model
 * apart: a choice for one layer also counts for the others that showed the same camera.
 */
const cameraFromHint = ({ deviceIdHint, deviceLabelHint, ...camera }: UnknownRecord) => ({
  ...camera,
  deviceLabel: textOf(deviceLabelHint),
  deviceId: textOf(deviceIdHint),
});

export const workspaceToPortablePreset = (state: StudioState): { workspace: UnknownRecord; assets: PlannedAsset[] } => {
  const assets: PlannedAsset[] = [];
  const plan = (asset: PlannedAsset) => {
    if (!assets.some(({ path }) => path === asset.path)) assets.push(asset);
  };
  const { remoteSources: _guests, ...canvas } = serializeCanvas(cloneComposition(state));
  const workspace = {
    // Older Studios read these three. Loading a preset changes none of them.
    studioScreenMode: state.studioScreenMode,
    screenShareSound: state.screenShareSound,
    activeScene: state.activeScene,
    ...pick(state, [...BESIDE, ...SETTINGS]),
    ...canvas,
    cameraSources: canvas.cameraSources.map((camera) => ({
      ...cameraAsHint(camera, state.cameras),
      filters: filtersForProject(camera.filters, plan),
    })),
    // The title of a window may be private, and its sound is chosen together with it.
    screenShares: canvas.screenShares.map(({ desktopSourceName: _title, withSound: _sound, ...share }) => share),
    imageLayers: canvas.imageLayers.map((picture) => pictureForProject(picture, plan)),
    webSources: canvas.webSources.map(({ error: _told, ...page }) => page),
    mediaSources: canvas.mediaSources.map((clip) => ({ ...clip, filters: filtersForProject(clip.filters, plan) })),
    sourceAssetNames: Object.fromEntries(
      Object.entries(canvas.sourceAssetNames).filter(([, name]) => !/^data:/i.test(name) && !localPathOf(name)),
    ),
    layerOrder: orderedLayerIds(state),
    channels: channelsToKeep(state.channels),
  };
  return { workspace, assets };
};

/** Cameras and screens of a preset stay closed until the operator chooses them, even if they made the preset themselves. */
const waiting = <Source extends CameraSource | ScreenSource>(source: Source): Source => ({
  ...source,
  unresolved: true,
  waitsForChoice: true,
});

type Reading = {
  files: FilesHere;
  /** Checks a saved production as at a start. */
  restoredWorkspace: (saved: UnknownRecord) => StudioState;
};

/** The change that a preset makes to the current scene. */
export const presetToWorkspacePatch = (
  workspace: UnknownRecord,
  { files, restoredWorkspace }: Reading,
): WorkspacePatch => {
  const layersOf = (list: (typeof LISTS)[number]) => listOf(workspace[list]).filter(isRecord);
  const restored = restoredWorkspace({
    ...workspace,
    cameraSources: layersOf('cameraSources').map((camera) => ({
      ...cameraFromHint(camera),
      filters: filtersFromProject(camera.filters, files),
    })),
    imageLayers: layersOf('imageLayers').map((picture) => pictureFromProject(picture, files)),
    webSources: layersOf('webSources').map(({ url, ...page }) => ({
      ...page,
      // Other addresses could show a file of this computer.
      url: isWebAddress(url) ? url : '',
      // A new id: a page that already runs under the old one may show another address by now.
      mediaOwnerId: `web-${crypto.randomUUID()}`,
    })),
    mediaSources: layersOf('mediaSources').map((clip) => ({
      ...clip,
      filters: filtersFromProject(clip.filters, files),
    })),
    scenes: [],
    activeScene: '',
  });
  // `quality` has the format of the preset. The guests on the canvas stay.
  const { orientation: _format, remoteSources: _guests, ...canvas } = cloneComposition(restored);
  return {
    ...canvas,
    ...pick(restored, BESIDE),
    ...pick(
      restored,
      SETTINGS.filter((field) => (workspace[field] ?? null) !== null),
    ),
    cameraSources: canvas.cameraSources.map(waiting),
    screenShares: canvas.screenShares.map(waiting),
  };
};
