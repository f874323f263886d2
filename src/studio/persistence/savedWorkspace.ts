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

/** The Studio's own production, and which one is on the canvas. Without an account nothing is saved. */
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

/** Beside the workspace of the same account. */
export const webinarStageKey = (user: StudioState['user']): string => {
  const key = workspaceStorageKey(user);
  return key && `${key}:varbinar`;
};

const keyAside = (key: string): string => key.replace(WORKSPACE_KEY, UNREADABLE_KEY);

/** What cannot be read is somebody's work: it stays, out of the way of the next save. */
export const keepAside = (storage: Storage, key: string): void => {
  const text = storage.getItem(key);
  if (!text) return;
  // There may be no room for both, nor for a longer name.
  storage.removeItem(key);
  storage.setItem(keyAside(key), text);
};

/** Where something that was kept aside still takes room from everything else that the page keeps. */
export const keysAside = (storage: Storage, user: StudioState['user']): string[] =>
  [workspaceStorageKey(user), webinarStageKey(user)]
    .filter(Boolean)
    .map(keyAside)
    .filter((key) => storage.getItem(key) !== null);
