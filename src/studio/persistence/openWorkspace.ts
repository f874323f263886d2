import type { StudioState } from '../runtime';
import { createInitialStudioState } from './createInitialStudioState';
import { keepWorkspaceAside, loadWorkspaceState } from './savedWorkspace';

type Given = { storage: Storage | undefined; user: StudioState['user']; offersDeviceSetup: boolean };

/** The production as it was left. Saved work that cannot be read costs neither the start nor itself. */
export const openWorkspace = ({ storage, user, offersDeviceSetup }: Given) => {
  const create = (saved: Record<string, unknown>) => createInitialStudioState({ user, saved, offersDeviceSetup });
  if (!storage) return { state: create({}), wasUnreadable: false };
  try {
    return { state: create(loadWorkspaceState(storage, user)), wasUnreadable: false };
  } catch (error) {
    console.warn('[persistence] the saved workspace cannot be read', error);
    keepWorkspaceAside(storage, user);
    return { state: create({}), wasUnreadable: true };
  }
};
