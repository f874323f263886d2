import { isRecord } from '../../../bridge/reading';
import { stableAccountId } from '../../features/auth/session/studioSession';
import type { UnknownRecord } from '../composition';
import type { StateParts, StudioState } from '../runtime';
import { withSystem } from '../systems';
import { type StoredLayout, storeLayout } from './layoutStorage';

const WORKSPACE_KEY = 'varnelo-desktop-studio-workspace-v3';
const UNREADABLE_KEY = 'varnelo-desktop-studio-unreadable';
const LEGACY_LAYOUT_KEY = 'varnelo-desktop-studio-layout-v2';

const workspaceOf = (parts: StateParts, state: StudioState): UnknownRecord =>
  Object.fromEntries(
    parts.flatMap(({ saved = [], write }) => {
      const written = { ...state, ...write?.(state) };
      return saved.map((name) => [name, written[name]]);
    }),
  );

export const workspaceStorageKey = (user: StudioState['user']): string => {
  const id = stableAccountId(user);
  return id && `${WORKSPACE_KEY}:${id}`;
};

/** Saves the Studio's own production, and which one is on the canvas. Without an account nothing is saved. */
export const saveWorkspaceState = (
  storage: Storage,
  parts: StateParts,
  state: StudioState,
): StoredLayout | undefined => {
  const key = workspaceStorageKey(state.user);
  if (!key) return undefined;
  const { system } = state;
  return storeLayout(storage, key, { ...workspaceOf(parts, withSystem(state, 'studio')), system });
};

/** Returns an empty record when nothing has been saved, and throws when it cannot be read. */
export const loadWorkspaceState = (storage: Storage, user: StudioState['user']): UnknownRecord => {
  storage.removeItem(LEGACY_LAYOUT_KEY);
  const key = workspaceStorageKey(user);
  const text = key && storage.getItem(key);
  if (!text) return {};
  const workspace: unknown = JSON.parse(text);
  if (!isRecord(workspace)) throw new TypeError('A workspace is a record.');
  // Destinations now have a record of their own.
  const { destinations: _old, ...saved } = workspace;
  return saved;
};

export const webinarStageKey = (user: StudioState['user']): string => {
  const key = workspaceStorageKey(user);
  return key && `${key}:varbinar`;
};

const keyAside = (key: string): string => key.replace(WORKSPACE_KEY, UNREADABLE_KEY);

/** Moves an unreadable record out of the way of the next save. It is somebody's work, so it is kept. */
export const keepAside = (storage: Storage, key: string): void => {
  const text = storage.getItem(key);
  if (!text) return;
  // Removed first: there may be no room for two copies.
  storage.removeItem(key);
  storage.setItem(keyAside(key), text);
};

/** The keys of unreadable records that still take up room in the page's storage. */
export const keysAside = (storage: Storage, user: StudioState['user']): string[] =>
  [workspaceStorageKey(user), webinarStageKey(user)]
    .filter(Boolean)
    .map(keyAside)
    .filter((key) => storage.getItem(key) !== null);
