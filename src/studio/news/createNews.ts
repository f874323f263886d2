/*
 * Decides about once a second which piece of news is in front, and keeps the answer in a small
 * store for the dialogs. Each look collects what waits, lets chooseNews pick from it and writes
 * the result back; presses and open dialogs push the next opening further away. The actions write
 * to the same store, while the variables beside it hold what was asked, reported or closed in this
 * launch. The timer and the listeners run until dispose.
 */
import type { Announcement } from '../../../bridge/app/announcements';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createStore, patch, type Store, watch } from '../../store';
import { MODAL_DIALOG } from '../../ui';
import { createArea, isAtWork, type StudioState } from '../runtime';
import { chooseNews, type NewsName, type ShownNews } from './chooseNews';
import { createUpdates, isForced } from './update/createUpdates';
import { hasUnseenReleaseNotes, writeWhatsNewVersion } from './whatsNew/seenNotes';

const LOOKS_EVERY_MS = 1000;
/** The notes wait this long for the check for updates: an update replaces the version that they describe. */
const WAITS_FOR_UPDATES_MS = 8000;
/** After a press, or when a dialog closes, the operator is often about to press something else. */
const QUIET_MS = 4000;
const ANNOUNCES_AFTER_MS = 5 * 60_000;

/** `.cover` lies over a Studio that is still starting. */
const IN_FRONT = `${MODAL_DIALOG}, .menu, .cover`;
/**
 * Checkboxes, radio buttons and sliders can have the focus too, but nobody types in them, so they
 * hold no news back.
 */
const TYPED_IN = 'input:not([type="checkbox"], [type="radio"], [type="range"]), textarea, [contenteditable="true"]';

export type NewsState = {
  shown: ShownNews | undefined;
  announcement: Announcement | undefined;
};

type Given = {
  store: Store<StudioState>;
  bridge: Pick<VarNeloBridge, 'updates' | 'announcements' | 'webOverlay'>;
  token: () => string;
  storage: Storage;
  page: Window;
};

/** Shows updates, release notes and messages of the service, one at a time. */
export const createNews = ({ store: studio, bridge, token, storage, page }: Given) => {
  const store = createStore<NewsState>({ shown: undefined, announcement: undefined });
  const updates = createUpdates({ host: bridge.updates, storage });
  const messages = bridge.announcements;
  // Set by the first look that finds the start-up ready. Both waits count from then.
  let readyAt: number | undefined;
  let areNotesWaiting = true;
  // Without a host that can fetch messages the question counts as asked, so it never falls due.
  let isMessageAsked = !messages?.next;
  let reportedId = '';
  let busyAt = Number.NEGATIVE_INFINITY;

  // The order of the list is the priority, because chooseNews takes the first name.
  const waitingNews = (): NewsName[] => {
    if (studio.getState().startupPhase !== 'ready') return [];
    readyAt ??= performance.now();
    const readyForMs = performance.now() - readyAt;
    const mayShowNotes = areNotesWaiting && (updates.isSettled() || readyForMs >= WAITS_FOR_UPDATES_MS);
    const isMessageDue = !isMessageAsked && readyForMs >= ANNOUNCES_AFTER_MS && token() !== '';
    return [
      ...(updates.store.getState().isRequested || isForced(updates.store.getState()) ? (['update'] as const) : []),
      ...(mayShowNotes ? (['notes'] as const) : []),
      ...(isMessageDue || store.getState().announcement ? (['announcement'] as const) : []),
    ];
  };

  /** Asks once per launch, and only when the message could be shown at once. */
  const askForMessage = async () => {
    // Set before the await, or the next look would ask again while the answer is under way. A
    // failed call is not repeated in this launch.
    isMessageAsked = true;
    const answer = await messages?.next?.({ token: token() }).catch(() => undefined);
    if (answer?.announcement) patch(store, { announcement: answer.announcement });
  };
  const reportShown = ({ id }: Announcement) => {
    // A look runs every second while the message is open; only the first one may report it.
    if (id === reportedId) return;
    reportedId = id;
    void messages?.shown?.({ token: token(), id }).catch(() => {});
  };

  const noteBusy = () => {
    busyAt = performance.now();
  };
  const look = () => {
    const { shown, announcement } = store.getState();
    const waiting = waitingNews();
    const isWorking = isAtWork(studio.getState());
    // With something shown the look must go on even during a show, because that is how the show
    // closes it.
    if (!shown && (isWorking || waiting.length === 0)) return;
    const { document } = page;
    // An open dialog renews the busy time at every look, so the quiet time starts when it was last
    // seen.
    if (document.querySelector(IN_FRONT) !== null) noteBusy();
    const next = chooseNews({
      shown,
      waiting,
      isAtWork: isWorking,
      isBusy: performance.now() - busyAt < QUIET_MS,
      // Without the focus, the operator may be typing in another window.
      isTyping: !document.hasFocus() || document.activeElement?.matches(TYPED_IN) === true,
    });
    if (next?.name === 'announcement') {
      // The look that could open the message only fetches it. A later look finds it in the store
      // and shows it, if the operator is still idle.
      if (!announcement) return void askForMessage();
      reportShown(announcement);
    }
    // Notes that were read in an earlier launch give up their place, and the next look turns to
    // whatever waits behind them.
    if (next?.name === 'notes' && !next.isAsked && !shown && !hasUnseenReleaseNotes(storage)) {
      areNotesWaiting = false;
      return;
    }
    // The new version has its own notes.
    if (next?.name === 'update') areNotesWaiting = false;
    patch(store, { shown: next });
  };

  const open = (name: NewsName) => patch(store, { shown: { name, isAsked: true } });
  const close = () => {
    const { shown } = store.getState();
    // This holds for the present launch only; markNotesRead also writes to the storage.
    if (shown?.name === 'notes') areNotesWaiting = false;
    if (shown?.name === 'update') updates.close();
    // A message left in the store would count as waiting and open again.
    patch(store, { shown: undefined, ...(shown?.name === 'announcement' && { announcement: undefined }) });
  };
  const andClose =
    <Asked extends unknown[]>(act: (...asked: Asked) => void) =>
    (...asked: Asked) => {
      act(...asked);
      close();
    };

  const listening = new AbortController();
  // The capture phase sees a press before a handler further down can stop it.
  for (const press of ['pointerdown', 'keydown'])
    page.addEventListener(press, noteBusy, { capture: true, signal: listening.signal });
  const clock = page.setInterval(look, LOOKS_EVERY_MS);
  // Closes the news at once when a show begins.
  const stopWatching = watch(studio, isAtWork, look);

  return {
    store,
    updates: updates.store,
    actions: {
      ...updates.actions,
      openUpdates: () => {
        void updates.refresh();
        open('update');
      },
      openWhatsNew: () => open('notes'),
      closeNews: close,
      dismissUpdate: andClose(updates.actions.dismissUpdate),
      deferUpdate: andClose(updates.actions.deferUpdate),
      /** The notes of this version do not open by themselves again. */
      markNotesRead: andClose(() => writeWhatsNewVersion(storage)),
      followAnnouncement: andClose(({ id, buttonUrl }: Announcement) => {
        void messages?.clicked?.({ token: token(), id }).catch(() => {});
        const openExternal = bridge.webOverlay?.openExternal;
        if (buttonUrl && openExternal) void openExternal({ url: buttonUrl }).catch(() => {});
        else if (buttonUrl) page.open(buttonUrl, '_blank', 'noopener,noreferrer');
      }),
    },
    dispose: () => {
      listening.abort();
      page.clearInterval(clock);
      stopWatching();
      updates.dispose();
    },
  };
};
export const useNews = createArea<ReturnType<typeof createNews>>('news');
