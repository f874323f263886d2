/*
 * Connects the parts of usage reporting for one user id. Presses and state changes become
 * happenings, and `tell` hands each one to the session, the broadcast reports and the event queue.
 * Timers tick the session, keep drafts of it and repeat what was not accepted. The order matters
 * at both ends: the record of an earlier run is read before this run keeps its own, and the
 * watchers stop before `tell` is shut.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { Composition } from '../composition';
import { type Press, type Store, type StudioState, watch } from '../runtime';
import { createBroadcastReports } from './broadcastReports';
import { createClientSession } from './clientSession';
import { createEventQueue } from './eventQueue';
import { dependsOnVero, type UsageHappening } from './events';
import { joinedShow, watchHappenings } from './happenings';
import { meaningOf } from './presses';
import { createUsageStorage } from './usageStorage';

const TICK_MS = 1000;
const DRAFT_EVERY_MS = 10_000;
const REPORTS_EVERY_MS = 15_000;

type Given = {
  store: Store<StudioState>;
  bridge: Pick<VarNeloBridge, 'analytics' | 'network'>;
  userId: string;
  token: () => string;
  onAir: () => Composition;
  /** The layout of a webinar's stage. */
  webinarLayout: () => string;
  isLoadingPreset: () => boolean;
  /** The operator is working in another Studio window. */
  hasFocusBeside: () => boolean;
  storage: Storage;
  page: Window;
};

/** Keeps a failure here from breaking the caller, such as a press of a button. */
const quietly =
  <Arguments extends unknown[]>(act: (...given: Arguments) => void) =>
  (...given: Arguments): void => {
    try {
      act(...given);
    } catch {
      // The event is not counted. The operator must not notice.
    }
  };

/** Reports to the service how this account uses the Studio. The operator notices nothing, even if the service fails. */
export const createUsage = ({ bridge, userId, token, page, ...given }: Given) => {
  // The watchers below subscribe through this copy, so an exception in one of their listeners does
  // not reach the code that changed the state.
  const store = { ...given.store, subscribe: (heard: () => void) => given.store.subscribe(quietly(heard)) };
  const host = bridge.analytics;
  const sessionId = crypto.randomUUID();
  const storage = createUsageStorage({ storage: given.storage, userId });
  const session = createClientSession({ sessionId, deviceId: storage.deviceId() });
  // A missing host method, a rejected promise and an answer that is not ok all become false, so
  // the senders have one case of failure to handle.
  const isAccepted = (answer: Promise<{ ok: boolean }> | undefined): Promise<boolean> =>
    answer?.then(({ ok }) => ok).catch(() => false) ?? Promise.resolve(false);
  // The host's answer wins. The browser's own flag decides only if the host has no health check,
  // or if the check fails or answers nothing.
  const isOnline = async (): Promise<boolean> =>
    (await bridge.network?.health?.().catch(() => undefined))?.online ?? page.navigator.onLine;
  // Follows the latest answer to `sendSession`. Drafts do not change it.
  let isSessionKnown = false;
  const sendSession = async (told: ReturnType<typeof session.record>) => {
    isSessionKnown = await isAccepted(host?.session?.({ token: token(), session: told, draft: false }));
  };

  const events = createEventQueue({
    waiting: storage.events(),
    isOnline,
    send: (batch) => isAccepted(host?.events?.({ token: token(), events: batch })),
    keep: storage.keepEvents,
  });
  const reports = createBroadcastReports({
    store,
    sessionId,
    storage,
    isOnline,
    onAir: given.onAir,
    webinarLayout: given.webinarLayout,
    send: (report, { draft }) => isAccepted(host?.broadcast?.({ token: token(), report, draft })),
  });
  let isOver = false;

  const tell = (happening: UsageHappening) => {
    if (isOver) return;
    const { isVero, veroStreamId, contributorSession } = store.getState();
    // The state is only the fallback. Off air without a report the id is empty, and the spread
    // below then leaves the key out of the event.
    const streamId = reports.streamId() ?? (isVero ? veroStreamId : '');
    const { contributionId } = contributorSession;
    const { name, props } = happening;
    session.note(happening);
    reports.count(happening);
    events.add({
      at: new Date().toISOString(),
      name,
      sessionId,
      ...(streamId && { streamId }),
      ...(contributionId && { contributionId }),
      props: { ...props, ...(dependsOnVero(name) && { vero: isVero }) },
    });
  };

  // Subscribed before the reports, so that the end of a broadcast is counted in its last stream.
  const stopWatchingHappenings = watchHappenings({ store, isLoadingPreset: given.isLoadingPreset, tell });
  const stops = [
    watch(
      store,
      ({ isVero, veroStreamId }) => (isVero ? veroStreamId : ''),
      (streamId) => {
        // Runs on each change of the stream id, so a switch straight from one stream to another
        // ends the first report before the second begins. An empty reason becomes "ended".
        reports.end(store.getState().veroEndReason || 'ended');
        if (!streamId) return;
        reports.begin(streamId);
        session.noteStream(streamId);
      },
    ),
    watch(store, joinedShow, session.noteContribution),
  ];
  const isInUse = () =>
    given.hasFocusBeside() || (page.document.visibilityState === 'visible' && page.document.hasFocus());
  const ticking = setInterval(() => {
    const heartbeat = session.tick(isInUse());
    if (heartbeat) sendSession(heartbeat);
    reports.tick();
  }, TICK_MS);
  // If this page dies, the host closes the session as it was here. If the whole program dies, the next start does.
  const drafting = setInterval(() => {
    isAccepted(host?.session?.({ token: token(), session: session.record('heartbeat'), draft: true }));
    storage.keepEndedSession(session.record('close'), { now: false });
  }, DRAFT_EVERY_MS);
  const reporting = setInterval(() => {
    // Without this, a start that was not accepted would wait for the next heartbeat, up to 15
    // minutes later. The repeat carries the current totals.
    if (!isSessionKnown) sendSession(session.record('heartbeat'));
    reports.sendEnded();
  }, REPORTS_EVERY_MS);

  const end = (reason: 'app_closed' | 'signed_out', { isPageGoing = false } = {}) => {
    if (isOver) return;
    // Must run before `isOver` is set, because stopping may tell of a last "vero.stopped", which
    // `tell` would then drop. A page that is going passes no reason, since another page may take
    // over the broadcast.
    stopWatchingHappenings(isPageGoing ? undefined : reason);
    isOver = true;
    clearInterval(ticking);
    clearInterval(drafting);
    clearInterval(reporting);
    for (const stop of stops) stop();
    reports.close(reason);
    events.end({ isPageGoing });
    const ended = session.record('close');
    storage.keepEndedSession(ended, { now: true });
    storage.end();
    sendSession(ended);
  };
  // Page hiding, quitting and `dispose` can follow each other. The first one decides the reason,
  // and `end` ignores the rest.
  const endWithPage = () => end('app_closed', { isPageGoing: true });
  page.addEventListener('pagehide', endWithPage);
  const stopAwaitingQuit = host?.onQuit?.(() => end('app_closed'));
  // Read before this run keeps a record of its own below.
  const before = storage.endedSession();
  if (before) sendSession(before);
  // Kept at once as already closed, so a run that dies before its first draft still leaves an end
  // for the next start to send.
  storage.keepEndedSession(session.record('close'), { now: true });
  sendSession(session.record('start'));
  reports.sendEnded();

  return {
    hear: quietly((press: Press) => {
      // The state is read when the press is heard, so it serves as the state after the press.
      const happening = meaningOf(press, store.getState());
      if (happening) tell(happening);
    }),
    tell: quietly(tell),
    dispose: quietly(() => {
      page.removeEventListener('pagehide', endWithPage);
      stopAwaitingQuit?.();
      end('signed_out');
    }),
  };
};
