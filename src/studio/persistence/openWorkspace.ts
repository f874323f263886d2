import type { StateParts, StudioState } from '../runtime';
import { withSystem } from '../systems';
import { createInitialStudioState } from './createInitialStudioState';
import { keepAside, keysAside, loadWorkspaceState, webinarStageKey, workspaceStorageKey } from './savedWorkspace';
import { loadWebinarStage } from './webinarStage';

type Given = {
  parts: StateParts;
  storage: Storage;
  user: StudioState['user'];
  offersDeviceSetup: boolean;
  /** Moves an item out of the page's storage. */
  setItemAside: (key: string) => void;
};

/** The reason why each production could not be read. */
type Unreadable = { production?: string; webinar?: string };

/**
 * Opens the productions as they were left. If one cannot be read, the Studio starts without it and keeps its record.
 */
export const openWorkspace = ({
  parts,
  storage,
  user,
  offersDeviceSetup,
  setItemAside,
}: Given): { state: StudioState; unreadable: Unreadable } => {
  const unreadable: Unreadable = {};
  const read = <Value>(kind: keyof Unreadable, key: string, load: () => Value, otherwise: Value): Value => {
    try {
      return load();
    } catch (error) {
      unreadable[kind] = (error as Error).message;
      keepAside(storage, key);
      return otherwise;
    }
  };
  const create = (saved: Record<string, unknown>) =>
    createInitialStudioState({ parts, user, saved, offersDeviceSetup });
  const open = (): StudioState => {
    const saved = loadWorkspaceState(storage, user);
    const state = create(saved);
    return saved.system === 'varbinar' ? withSystem({ ...state, setAside }, 'varbinar') : { ...state, setAside };
  };
  const blank = create({});
  const setAside = read('webinar', webinarStageKey(user), () => loadWebinarStage(storage, user), null);
  const state = read('production', workspaceStorageKey(user), open, { ...blank, setAside });
  for (const key of keysAside(storage, user)) setItemAside(key);
  return { state, unreadable };
};
