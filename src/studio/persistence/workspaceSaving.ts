import { type Store, watchFields } from '../../store';
import { loadFirstRunSetupDone, type Notices, type StudioNotice, type StudioState } from '../runtime';
import type { StoredLayout } from './layoutStorage';
import { SAVED_FIELDS, saveWorkspaceState } from './savedWorkspace';

const IDLE_WITHIN_MS = 1600;
const WITHOUT_IDLE_MS = 900;

/** For diagnosis: a page may put a function there. */
type WarningHook = { __varneloLayoutSaveWarning?: (message: string) => void };

export const reportLayoutSaveWarning = (message: string): void => {
  console.warn(message);
  try {
    (globalThis as WarningHook).__varneloLayoutSaveWarning?.(message);
  } catch {
    // The warning has been given.
  }
};

/** When nothing more important happens: writing a large production takes some milliseconds. */
const whenIdle = (page: Window, run: () => void): (() => void) => {
  if ('requestIdleCallback' in page) {
    const asked = page.requestIdleCallback(run, { timeout: IDLE_WITHIN_MS });
    return () => page.cancelIdleCallback(asked);
  }
  const timer = setTimeout(run, WITHOUT_IDLE_MS);
  return () => clearTimeout(timer);
};

type Given = {
  store: Store<StudioState>;
  page: Window;
  storage: Storage;
  addLog: (line: string) => void;
  notices: Pick<Notices, 'showNoticeModal'>;
};

const PICTURES_DROPPED: StudioNotice = {
  title: 'Some pictures are too large to be kept',
  text: 'Everything else is saved. These pictures stay on the canvas until the Studio closes; then they have to be added again.',
};
const NOT_SAVED: StudioNotice = {
  title: 'The production cannot be saved',
  text: 'There is no room for it on this computer. What you change now is lost when the Studio closes.',
};

const lossOf = ({ ok, strippedAssets }: StoredLayout): StudioNotice | undefined => {
  if (!ok) return NOT_SAVED;
  return strippedAssets > 0 ? PICTURES_DROPPED : undefined;
};

/** Keeps the production between two starts, without anybody asking for it. */
export const createWorkspaceSaving = ({ store, page, storage, addLog, notices }: Given) => {
  let cancel: (() => void) | undefined;

  /** Every change saves again: the operator hears of a loss when it begins, or becomes another. */
  let told: StudioNotice | undefined;

  const tell = (saved: StoredLayout) => {
    const problem = `[persistence] ${saved.note ?? `the workspace could not be saved: ${saved.error}`}`;
    if (!saved.ok || saved.note) reportLayoutSaveWarning(problem);
    const loss = lossOf(saved);
    if (loss === told) return;
    told = loss;
    if (!loss) return;
    addLog(problem);
    notices.showNoticeModal(loss);
  };
  const saveNow = () => {
    cancel?.();
    cancel = undefined;
    const saved = saveWorkspaceState(storage, store.getState());
    if (saved) tell(saved);
  };
  /** An unfinished set-up of a new operator returns at the next start only while nothing has been saved. */
  const saveBySelf = () => {
    if (!store.getState().deviceSetupOpen || loadFirstRunSetupDone()) saveNow();
  };

  const end = watchFields(store, SAVED_FIELDS, () => {
    cancel?.();
    cancel = whenIdle(page, saveBySelf);
  });
  page.addEventListener('pagehide', saveBySelf);

  return {
    saveNow,
    dispose: () => {
      end();
      page.removeEventListener('pagehide', saveBySelf);
      saveBySelf();
    },
  };
};
