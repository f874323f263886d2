import { stableAccountId } from '../../features/auth/session/studioSession';
import { isRecord, orderedLayerIds, type UnknownRecord } from '../composition';
import type { StudioState } from '../runtime';
import { type StoredLayout, storeLayout } from './layoutStorage';
import { serializeCanvas } from './savedSources';

const WORKSPACE_KEY = 'varnelo-desktop-studio-workspace-v3';
const UNREADABLE_KEY = 'varnelo-desktop-studio-unreadable';
const LEGACY_LAYOUT_KEY = 'varnelo-desktop-studio-layout-v2';

/**
 * A change of one of these is saved soon. Media files write their position all the time; the next save takes them
 * along.
 */
export const SAVED_FIELDS = [
  ...(['scenes', 'activeScene', 'streamTitle', 'cameraBox', 'imageBox', 'imageLayers', 'cameraSources'] as const),
  ...(['screenShares', 'webSources', 'textSources', 'drawingStrokes', 'layerOrder', 'overlayBoxes'] as const),
  ...(['aspectLayouts', 'quality', 'sourceOrder', 'sources', 'sourceAssetNames', 'sourceCustomNames'] as const),
  ...(['channels', 'restingChannels', 'programMonitorOpen', 'studioScreenMode'] as const),
] as const satisfies (keyof StudioState)[];

const workspaceOf = (state: StudioState): UnknownRecord => {
  const written = serializeCanvas(state);
  return {
    ...Object.fromEntries([...SAVED_FIELDS, 'mediaSources' as const].map((field) => [field, written[field]])),
    // Layers that the order does not name stand by their kind, and would come back on top.
    layerOrder: orderedLayerIds(state),
    scenes: state.scenes.map((scene) => ({ ...scene, composition: serializeCanvas(scene.composition) })),
  };
};

export const workspaceStorageKey = (user: StudioState['user']): string => {
  const id = stableAccountId(user);
  return id && `${WORKSPACE_KEY}:${id}`;
};

/** Without an account nothing is saved. */
export const saveWorkspaceState = (storage: Storage, state: StudioState): StoredLayout | undefined => {
  const key = workspaceStorageKey(state.user);
  return key ? storeLayout(storage, key, workspaceOf(state)) : undefined;
};

/** Empty when nothing has been saved. Throws when what was saved cannot be read. */
export const loadWorkspaceState = (storage: Storage, user: StudioState['user']): UnknownRecord => {
  storage.removeItem(LEGACY_LAYOUT_KEY);
  const key = workspaceStorageKey(user);
  const text = key && storage.getItem(key);
  if (!text) return {};
  const workspace: unknown = JSON.parse(text);
  if (!isRecord(workspace)) throw new TypeError('A workspace is a record.');
  // Destinations have a record of their own since.
  const { destinations: _old, ...saved } = workspace;
  return saved;
};

/** What cannot be read is somebody's work: it stays, out of the way of the next save. */
export const keepWorkspaceAside = (storage: Storage, user: StudioState['user']): void => {
  const key = workspaceStorageKey(user);
  const text = storage.getItem(key);
  if (!text) return;
  // There may be no room for both, nor for a longer name.
  storage.removeItem(key);
  storage.setItem(key.replace(WORKSPACE_KEY, UNREADABLE_KEY), text);
};

/** Where the one that was kept aside last still takes room from everything else that the page keeps. */
export const keyOfWorkspaceAside = (storage: Storage, user: StudioState['user']): string | undefined => {
  const key = workspaceStorageKey(user).replace(WORKSPACE_KEY, UNREADABLE_KEY);
  return key && storage.getItem(key) !== null ? key : undefined;
};
