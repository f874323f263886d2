import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { RunAfter } from '../../exactTimer';
import { createStore, patch } from '../../store';
import type { Moment } from '../broadcast';
import { beforePageEnds, createArea, type Notices } from '../runtime';
import { type Motion, type PathPoint, type Place, placeAfterEdit, placeAt } from './place';
import {
  type Draft,
  LONGEST_TEXT,
  MOST_SCRIPTS,
  newScriptId,
  type Script,
  withoutOverflow,
  withScript,
} from './scripts';
import { normalizeSettings, type TeleprompterSettings } from './settings';
import { loadScripts, type ScriptStorage, type StoredScripts, storeScripts } from './storedScripts';

/** The browser moves the text by itself for this long, even while the page is busy. */
const AHEAD_MS = 5000;
const RENEWED_EVERY_MS = 1000;
const GLIDE_MS = 120;
const STORED_AFTER_MS = 400;

export type TeleprompterState = StoredScripts & {
  isPlaying: boolean;
  isOpen: boolean;
  /**
   * The presenter screen is open, so a speaker may be reading from it on air. After a crash of the page, also while
   * that screen is not back yet.
   */
  isPresented: boolean;
};

/** A view of the text. Only the view knows how its lines wrap. */
export type ReadingPane = {
  isPresenter: boolean;
  /**
   * The path of the words from a place on. `undefined` until the view is laid out. Shorter if the text ends before
   * that.
   */
  travel: (from: Place, withinMs: number) => PathPoint[] | undefined;
  /** The place that is `pages` heights of the view further. */
  pagesFrom: (from: Place, pages: number) => Place;
};

type Given = {
  storage: ScriptStorage;
  host: VarNeloBridge['pageStorage'];
  page: EventTarget;
  notices: Pick<Notices, 'showNoticeModal'>;
  /** The speaker may be reading from another window while this one is hidden. */
  runAfter: RunAfter;
};

export const activeScriptOf = ({ scripts, activeScriptId }: StoredScripts): Script | undefined =>
  scripts.find(({ id }) => id === activeScriptId);
/** May be another script than the active one, which the speaker is still reading. */
export const editedScriptOf = ({ scripts, draft }: StoredScripts): Script | undefined =>
  scripts.find(({ id }) => id === draft?.id);
export const isFull = ({ scripts }: StoredScripts): boolean => scripts.length >= MOST_SCRIPTS;

/**
 * Keeps the scripts, and the speaker's place in the active one. Several views can show that place at once. One of them
 * leads, because the speed is in pixels and each view wraps the lines differently.
 */
export const createTeleprompter = ({ storage, host, page, notices, runAfter }: Given) => {
  const state = createStore<TeleprompterState>({
    ...loadScripts(storage),
    isPlaying: false,
    isOpen: false,
    isPresented: false,
  });
  const motion = createStore<Motion>({ startsAtMs: 0, path: [{ afterMs: 0, place: 0 }] });
  const panes = new Set<ReadingPane>();
  let isHeld = false;
  let glide = { untilMs: 0, to: 0 };
  let cancelRenewal = () => {};
  let storing: ReturnType<typeof setTimeout> | undefined;

  /** The clock of the main window, for every view: the clocks of other windows begin at other times. */
  const now = () => performance.now();
  const place = () => placeAt(motion.getState(), now());
  const presenter = () => [...panes].find(({ isPresenter }) => isPresenter);
  /** The view whose size counts: the speaker's, if there is one. */
  const leader = () => presenter() ?? [...panes][0];

  const notePresenter = () => patch(state, { isPresented: presenter() !== undefined });
  /** Until the speaker's screen is back, the text would run on without them. */
  const awaitsPresenter = () => state.getState().isPresented && !presenter();

  /** The text moves from `atMs` on. Without that, the time for working out the path would be lost once a second. */
  const moveTo = (target: Place, { glideFrom, atMs = now() }: { glideFrom?: Place; atMs?: number } = {}) => {
    cancelRenewal();
    const isMoving = state.getState().isPlaying && !isHeld && !awaitsPresenter();
    const travel = isMoving ? leader()?.travel(target, AHEAD_MS) : undefined;
    const onward = travel ?? [{ afterMs: 0, place: target }];
    const path =
      glideFrom === undefined
        ? onward
        : [
            { afterMs: 0, place: glideFrom },
            ...onward.map((point) => ({ ...point, afterMs: point.afterMs + GLIDE_MS })),
          ];
    motion.update(() => ({ startsAtMs: atMs, path }));
    if (!travel) return;
    const last = path.at(-1);
    const end = () => {
      patch(state, { isPlaying: false });
      moveTo(last?.place ?? target);
    };
    // So short a path means that the text ends.
    const endsNow = last === undefined || last.afterMs < RENEWED_EVERY_MS;
    cancelRenewal = endsNow ? runAfter(last?.afterMs ?? 0, end) : runAfter(RENEWED_EVERY_MS, renew);
  };
  const renew = () => {
    const atMs = now();
    moveTo(placeAt(motion.getState(), atMs), { atMs });
  };
  const isAtEnd = () => {
    const onward = leader()?.travel(place(), AHEAD_MS);
    return onward !== undefined && (onward.at(-1)?.afterMs ?? 0) < 1;
  };
  /**
   * At the end of the text, Play begins it again. Nothing would move otherwise. Nor does a press wait for a presenter
   * screen, which may be gone for good.
   */
  const setPlaying = (isPlaying: boolean) => {
    notePresenter();
    patch(state, { isPlaying });
    if (isPlaying && isAtEnd()) moveTo(0);
    else renew();
  };
  /** Stops the text and goes to its top, unless a speaker is reading from the presenter screen. */
  const setOpen = (isOpen: boolean) => {
    const { isPresented } = state.getState();
    patch(state, { isOpen, ...(!isPresented && { isPlaying: false }) });
    if (isPresented) renew();
    else moveTo(0);
  };

  const write = () => {
    clearTimeout(storing);
    storing = undefined;
    return storeScripts(storage, state.getState());
  };
  const storePending = () => storing !== undefined && write();
  const stopAwaitingEnd = beforePageEnds({ page, host, save: storePending });

  const writeSoon = () => {
    clearTimeout(storing);
    storing = setTimeout(write, STORED_AFTER_MS);
  };
  const writeScripts = (): boolean => {
    const isWritten = write();
    if (!isWritten)
      notices.showNoticeModal({
        title: 'The script cannot be saved',
        text: 'This computer has no space left for it. You can use the script until you close Studio.',
      });
    return isWritten;
  };

  const choose = (activeScriptId: string | null, fields: Partial<TeleprompterState> = {}) => {
    patch(state, { ...fields, activeScriptId, draft: undefined, isPlaying: false });
    moveTo(0);
    write();
  };
  /** If the script stays the same, so does its place. */
  const chooseOther = (activeScriptId: string | null, fields: Partial<TeleprompterState> = {}) => {
    if (activeScriptId !== state.getState().activeScriptId) return choose(activeScriptId, fields);
    patch(state, { ...fields, draft: undefined });
    write();
  };
  const keep = (draft: Draft) => withScript(state.getState().scripts, { ...draft, updatedAt: Date.now() });

  return {
    state,
    motion,
    now,
    place,
    renew,
    setPlaying,
    restart: () => moveTo(0),
    moment: (): Moment['reading'] => {
      const { isPlaying, isOpen, isPresented } = state.getState();
      return { place: place(), isPlaying, isOpen, isPresented };
    },
    /** Resumes where the speaker was when another page ended, as soon as their screen is back. */
    goOn: ({ place: from, ...fields }: Moment['reading']) => {
      patch(state, fields);
      moveTo(from);
    },
    /** The operator drags the text. It stays under the pointer, and resumes from there. */
    hold: (target: Place) => {
      isHeld = true;
      moveTo(target);
    },
    letGo: () => {
      isHeld = false;
      renew();
    },
    /** Starts from the place where the text is, or to which it is gliding. */
    glide: (targetFrom: (from: Place) => Place) => {
      const from = place();
      const to = targetFrom(now() < glide.untilMs ? glide.to : from);
      glide = { untilMs: now() + GLIDE_MS, to };
      moveTo(to, { glideFrom: from });
    },
    pagesFrom: (from: Place, pages: number) => leader()?.pagesFrom(from, pages) ?? from,
    /** Adds a view. Returns the function that removes it. */
    show: (pane: ReadingPane) => {
      panes.add(pane);
      if (pane.isPresenter) notePresenter();
      renew();
      return () => {
        panes.delete(pane);
        if (pane.isPresenter) notePresenter();
        // The operator may have been dragging its text.
        isHeld = false;
        renew();
      };
    },
    /** The speaker's screen may have been closed while the text still moved on it. */
    open: () => setOpen(true),
    close: () => setOpen(false),
    /** Saved a moment later, because a slider changes many times a second. */
    setSettings: (change: Partial<TeleprompterSettings>) => {
      patch(state, { settings: normalizeSettings({ ...state.getState().settings, ...change }) });
      renew();
      writeSoon();
    },
    /** The presenter screen is in the middle of another script, which `selectScript` would take away. */
    interruptsSpeaker: (id: string): boolean => {
      const read = activeScriptOf(state.getState());
      const isAnother = read !== undefined && read.id !== id;
      return isAnother && presenter() !== undefined && place() > 0 && place() < read.text.split('\n').length;
    },
    /** The script on the presenter screen keeps its place. */
    selectScript: (id: string) => (presenter() ? chooseOther(id) : choose(id)),
    /**
     * Opens the editor with a new script, which is saved at once. The speaker's script stays until the editor is
     * closed.
     */
    addScript: (script: Omit<Draft, 'id'>) => {
      const draft = { id: newScriptId(), ...script };
      if (!presenter()) setPlaying(false);
      patch(state, { scripts: keep(draft), draft });
      writeScripts();
    },
    editScript: () => {
      const active = activeScriptOf(state.getState());
      if (!active) return;
      const { id, name, text } = active;
      if (!presenter()) setPlaying(false);
      patch(state, { draft: { id, name, text } });
    },
    /** Saved a moment later, so that the draft is not lost with the page. */
    typeScript: (change: Partial<Omit<Draft, 'id'>>) => {
      const { draft } = state.getState();
      if (!draft) return;
      const { text = draft.text } = change;
      const fitting = withoutOverflow(draft.text, text);
      patch(state, { draft: { ...draft, ...change, text: fitting } });
      writeSoon();
      if (fitting !== text)
        notices.showNoticeModal({
          title: 'The script is too long',
          text: `A script holds up to ${LONGEST_TEXT} characters. The end of the text that you added was left out.`,
        });
    },
    /**
     * Closes the editor without saving. The active script stays if a speaker is reading it, or if the edited one is
     * empty.
     */
    leaveEditor: () => {
      const { activeScriptId } = state.getState();
      const edited = editedScriptOf(state.getState());
      const staysActive = activeScriptId && (presenter() || !edited?.text.trim());
      chooseOther(staysActive ? activeScriptId : (edited?.id ?? null));
    },
    /**
     * If a speaker is reading the edited script, it stays at its place. If the speaker is reading another one, the
     * edited script is only saved, and the speaker gets it when the operator selects it. Otherwise, it becomes active
     * and begins at its top.
     */
    saveScript: (script: Draft) => {
      const before = activeScriptOf(state.getState());
      const from = place();
      const isOther = before?.id !== script.id;
      if (isOther && before && presenter()) {
        const scripts = keep(script);
        patch(state, { scripts, draft: undefined });
        if (writeScripts())
          notices.showNoticeModal({
            title: `“${scripts.find(({ id }) => id === script.id)?.name}” is saved.`,
            text: `The speaker’s screen keeps “${before.name}” until you choose the other one.`,
            isDone: true,
          });
        return;
      }
      patch(state, { scripts: keep(script), activeScriptId: script.id, draft: undefined });
      if (isOther) patch(state, { isPlaying: false });
      const isRead = !isOther && presenter() !== undefined;
      moveTo(isRead ? placeAfterEdit(before.text, activeScriptOf(state.getState())?.text ?? '', from) : 0);
      writeScripts();
    },
    deleteScript: (id: string) => {
      const { scripts, activeScriptId } = state.getState();
      const others = scripts.filter((script) => script.id !== id);
      chooseOther(id === activeScriptId ? (others[0]?.id ?? null) : activeScriptId, { scripts: others });
    },
    dispose: () => {
      setPlaying(false);
      storePending();
      stopAwaitingEnd();
    },
  };
};
export type Teleprompter = ReturnType<typeof createTeleprompter>;
export const useTeleprompter = createArea<Teleprompter>('teleprompter');
