import { type Store, watchFields } from '../../store';
import { loadFirstRunSetupDone, type Notices, type StateParts, type StudioNotice, type StudioState } from '../runtime';
import type { StoredLayout } from './layoutStorage';
import { saveWorkspaceState } from './savedWorkspace';
import { saveWebinarStage, webinarStageOf } from './webinarStage';

const IDLE_WITHIN_MS = 1600;
const WITHOUT_IDLE_MS = 900;
/** A hand on a fader or a layer changes something for each picture, and the whole production is written each time. */
const PAUSE_MS = 80;
const SAVES_AT_LEAST_EVERY_MS = 1000;

/** For diagnosis: a page may put a function there. */
type WarningHook = { __varneloLayoutSaveWarning?: (message: string) => void };

const reportLayoutSaveWarning = (message: string): void => {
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
  parts: StateParts;
  store: Store<StudioState>;
  /** The state with what runs beside it, as the position of a clip. */
  stateToSave?: () => StudioState;
  page: Window;
  storage: Storage;
  /** Why the disk does not have what the storage has taken. */
  storageTrouble: Store<string | undefined>;
  addLog: (line: string) => void;
  notices: Pick<Notices, 'showNoticeModal'>;
};

const PICTURES_DROPPED: StudioNotice = {
  title: 'Some pictures are too large to be kept',
  text: 'They stay on the canvas until you close Studio. Everything else is saved.',
};
const notSaved = (reason: string): StudioNotice => ({
  title: 'The production cannot be saved',
  text: `${reason} Fix this before you close Studio, or your latest changes are lost.`,
});

const lossOf = ({ ok, strippedAssets }: StoredLayout, trouble?: string): StudioNotice | undefined => {
  if (trouble || !ok) return notSaved(trouble ?? 'There is no room for it on this computer.');
  return strippedAssets > 0 ? PICTURES_DROPPED : undefined;
};

/** Keeps the production between two starts, without anybody asking for it. */
export const createWorkspaceSaving = (given: Given) => {
  const { parts, store, stateToSave = store.getState, page, storage, storageTrouble, addLog, notices } = given;
  /** Of the save that is due. */
  let cancel: (() => void) | undefined;
  /** The first change that is not saved yet. */
  let changedAtMs: number | undefined;
  let savedWebinar: ReturnType<typeof webinarStageOf>;
  let savedStage: StoredLayout | undefined;
  let saved: StoredLayout = { ok: true, bytes: 0, strippedAssets: 0 };

  /** Every change saves again: the operator hears of a loss when it begins, or becomes another. */
  let told: string | undefined;

  const tell = () => {
    const trouble = storageTrouble.getState();
    const error = trouble ?? saved.error;
    const problem = error ? `the workspace could not be saved: ${error}` : saved.note;
    if (problem) reportLayoutSaveWarning(`[persistence] ${problem}`);
    const loss = lossOf(saved, trouble);
    if (loss?.title === told) return;
    told = loss?.title;
    addLog(`[persistence] ${problem ?? 'the workspace is saved whole again'}`);
    if (loss) notices.showNoticeModal(loss);
  };
  const saveNow = () => {
    cancel?.();
    cancel = undefined;
    changedAtMs = undefined;
    const state = stateToSave();
    const webinar = webinarStageOf(state);
    if (webinar && webinar !== savedWebinar) savedStage = saveWebinarStage(storage, webinar, state.user);
    savedWebinar = webinar;
    const workspace = saveWorkspaceState(storage, parts, state);
    saved = [workspace, savedStage].find((stored) => stored && lossOf(stored)) ?? workspace ?? saved;
    tell();
  };
  /** An unfinished set-up of a new operator returns at the next start only while nothing has been saved. */
  const saveBySelf = () => {
    changedAtMs = undefined;
    if (!store.getState().deviceSetupOpen || loadFirstRunSetupDone()) saveNow();
  };

  /** In the first pause. A hand that does not rest is not waited for. */
  const saveSoon = () => {
    const now = performance.now();
    changedAtMs ??= now;
    const dueInMs = changedAtMs + SAVES_AT_LEAST_EVERY_MS - now;
    // The save that is asked for by now will find the newest.
    if (dueInMs <= 0) return;
    cancel?.();
    const askForTime = () => {
      cancel = whenIdle(page, saveBySelf);
    };
    const timer = setTimeout(askForTime, Math.min(PAUSE_MS, dueInMs));
    cancel = () => clearTimeout(timer);
  };

  const savedFields = parts.flatMap(({ saved = [] }) => saved);
  // The end of the set-up saves what was changed while it was open.
  const end = watchFields(store, [...savedFields, 'deviceSetupOpen'], saveSoon);
  page.addEventListener('pagehide', saveBySelf);
  const endTrouble = storageTrouble.subscribe(tell);
  tell();

  return {
    saveNow,
    dispose: () => {
      end();
      endTrouble();
      page.removeEventListener('pagehide', saveBySelf);
      saveBySelf();
    },
  };
};
