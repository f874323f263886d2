import type { StateParts, StudioState } from '../runtime';
import { withSystem } from '../systems';
import { createInitialStudioState } from './createInitialStudioState';
import { keepWorkspaceAside, keyOfWorkspaceAside, loadWorkspaceState } from './savedWorkspace';
import { loadWebinarStage } from './webinarStage';

type Given = {
  parts: StateParts;
  storage: Storage;
  user: StudioState['user'];
  offersDeviceSetup: boolean;
  /** Keeps an item outside of the storage. */
  setItemAside: (key: string) => void;
};

/** The production as it was left. Saved work that cannot be read costs neither the start nor itself. */
export const openWorkspace = ({
  parts,
  storage,
  user,
  offersDeviceSetup,
  setItemAside,
}: Given): { state: StudioState; unreadable?: string } => {
  const create = (saved: Record<string, unknown>) =>
    createInitialStudioState({ parts, user, saved, offersDeviceSetup });
  const open = () => {
    const blank = create({});
    try {
      const saved = loadWorkspaceState(storage, user);
      const studio = { ...create(saved), setAside: loadWebinarStage(storage, user) };
      return { state: saved.system === 'varbinar' ? withSystem(studio, 'varbinar') : studio };
    } catch (error) {
      keepWorkspaceAside(storage, user);
      return { state: blank, unreadable: (error as Error).message };
    }
  };
  const opened = open();
  const aside = keyOfWorkspaceAside(storage, user);
  if (aside) setItemAside(aside);
  return opened;
};
