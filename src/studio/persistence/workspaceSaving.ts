import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watchFields } from '../../store';
import {
  beforePageEnds,
  loadFirstRunSetupDone,
  type Notices,
  type StateParts,
  type StudioNotice,
  type StudioState,
} from '../runtime';
import type { StoredLayout } from './layoutStorage';
import { saveWorkspaceState } from './savedWorkspace';
import { saveWebinarStage, webinarStageOf } from './webinarStage';

const IDLE_WITHIN_MS = 1600;
const WITHOUT_IDLE_MS = 900;
/** A dragged fader or layer changes the state with each frame, and each save writes the whole production. */
const PAUSE_MS = 80;
const SAVES_AT_LEAST_EVERY_MS = 1000;

/** For diagnosis: a page may define this function. */
type WarningHook = { __varneloLayoutSaveWarning?: (message: string) => void };

const reportLayoutSaveWarning = (message: string): void => {
  console.warn(message);
  try {
    (globalThis as WarningHook).__varneloLayoutSaveWarning?.(message);
  } catch {
    // The warning has been logged.
  }
};

/** Runs when the page is idle, since writing a large production takes some milliseconds. */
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
  /** The state with current values from running services, such as the position of a clip. */
  stateToSave?: () => StudioState;
  page: Window;
  storage: Storage;
  host: VarNeloBridge['pageStorage'];
  /** The reason why the disk lacks what the page's storage has taken. */
  storageTrouble: Store<string | undefined>;
  addLog: (line: string) => void;
  notices: Pick<Notices, 'showNoticeModal' | 'closeNoticeModal'>;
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

/** Saves the production whenever it changes. */
export const createWorkspaceSaving = (given: Given) => {
  const { parts, store, stateToSave = store.getState, page, storage, host, storageTrouble, addLog, notices } = given;
  /** Cancels the save that is due. */
  let cancel: (() => void) | undefined;
  /** When the first unsaved change was made. */
  let changedAtMs: number | undefined;
  let savedWebinar: ReturnType<typeof webinarStageOf>;
  let savedStage: StoredLayout | undefined;
  let saved: StoredLayout = { ok: true, bytes: 0, strippedAssets: 0 };

  /** The title of the last warning. Every change saves again, and the operator is only told when the problem is new. */
  let told: string | undefined;

  const tell = () => {
    const trouble = storageTrouble.getState();
    const error = trouble ?? saved.error;
    const problem = error ? `the workspace could not be saved: ${error}` : saved.note;
    if (problem) reportLayoutSaveWarning(`[persistence] ${problem}`);
    const loss = lossOf(saved, trouble);
    if (loss?.title === told) return;
    // The operator has freed some space, for example, and may close Studio again.
    if (told) notices.closeNoticeModal(told);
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
  /**
   * The device set-up of a new operator returns at the next start only if nothing has been saved, so nothing is saved
   * while it is open.
   */
  const saveBySelf = () => {
    changedAtMs = undefined;
    if (!store.getState().deviceSetupOpen || loadFirstRunSetupDone()) saveNow();
  };

  /** Saves in the first pause between two changes, and at least once a second while changes go on. */
  const saveSoon = () => {
    const now = performance.now();
    changedAtMs ??= now;
    const dueInMs = changedAtMs + SAVES_AT_LEAST_EVERY_MS - now;
    // The save that is already due will include this change.
    if (dueInMs <= 0) return;
    cancel?.();
    const askForTime = () => {
      cancel = whenIdle(page, saveBySelf);
    };
    const timer = setTimeout(askForTime, Math.min(PAUSE_MS, dueInMs));
    cancel = () => clearTimeout(timer);
  };

  const savedFields = parts.flatMap(({ saved = [] }) => saved);
  // Closing the device set-up saves the changes made while it was open.
  const end = watchFields(store, [...savedFields, 'deviceSetupOpen'], saveSoon);
  const stopAwaitingEnd = beforePageEnds({ page, host, save: saveBySelf });
  const endTrouble = storageTrouble.subscribe(tell);
  tell();

  return {
    saveNow,
    dispose: () => {
      end();
      endTrouble();
      stopAwaitingEnd();
      saveBySelf();
    },
  };
};
