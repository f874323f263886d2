import { createStore, patch } from '../../store';
import { withoutStreamKeys } from '../destinations';
import { isBroadcasting, isContributing, wasLostForGood } from '../runtime';
import { type Attempt, createAttempts } from './attempts';
import { createEndVero } from './endVero';
import { createDestinationReports, type DestinationReports } from './health/destinationReports';
import { extendHistory, type StreamHistory } from './health/healthHistory';
import { CONNECTION_LOST, runVeroWatchdog, type VeroWatchdog } from './health/veroWatchdog';
import type { PublisherRequest } from './publisher/ownerPublisher';
import type { ProgramPublisher } from './publisher/programPublisher';
import type { PublisherSample } from './publisher/publisherMeter';
import type { BroadcastFailure } from './recovery/failures';
import { createRecovery } from './recovery/recovery';
import { createMediaSocketHandlers, OWNER_REPLACED } from './socket/mediaSocketHandlers';
import type { VeroStreamAddress, VeroStreamSocketHandlers } from './socket/veroStreamSocket';
import { createGoVero } from './start/goVero';
import type { IngestCapabilities } from './start/transport';
import type { StudioAccess } from './studioAccess';
import { ENDED } from './takeover/longGap';
import { initialVeroState, NO_DESTINATIONS, SLEPT, USER_STOPPED } from './veroFields';

type Given = {
  access: StudioAccess;
  capabilities: IngestCapabilities;
  startPublisher: (request: PublisherRequest) => ProgramPublisher;
  connectSocket: (address: VeroStreamAddress, handlers: VeroStreamSocketHandlers) => () => void;
  hearAudience: (payload: unknown) => void;
  askForDestination: () => void;
  /** Reads the connected accounts again, and leaves out those that have ended. */
  checkAccounts: () => void;
  /** The operator starts a new broadcast. A recovery does not call this. */
  onFreshStart: () => void;
  /** The operator has ended a show that was on air or recovering. The service may not know it yet. */
  onShowEnded: () => void;
};

/** Connects the start, the end, the watchdog and the recovery of a broadcast. */
export const createBroadcastControl = (given: Given) => {
  const { access } = given;
  const { store, notices, addLog } = access;
  const history = createStore<StreamHistory | undefined>(undefined);
  const attempts = createAttempts(access);
  const recovery = createRecovery({ access, attempts, restart: () => goVero('recovery-restart') });
  const ending = createEndVero({
    access,
    attempts,
    onRefused: recovery.goVero,
    onEnded: () => {
      // While the service was slow to confirm the end, the broadcast was watched again.
      recovery.userStopRequested();
      given.onShowEnded();
    },
    onLost: recovery.routeBroadcastFailure,
  });
  /** Set while the broadcast is on air. */
  let watchdog: VeroWatchdog | undefined;
  /** The reports of the newest session. */
  let reports: DestinationReports | undefined;
  const askWhoReceives = () => reports?.ask();
  const isReturning = (id: string) => reports?.isReturning(id) === true;

  const onFailure = (failure: BroadcastFailure) => {
    if (!ending.isEndWanted()) return recovery.routeBroadcastFailure(failure);
    const isEndedAtService = failure.kind === 'server-finished';
    if (isEndedAtService) addLog('[chat] media socket reported stream-finished (acknowledged clean stop)');
    recovery.userStopRequested();
    ending.finish({ isEndedAtService });
    given.onShowEnded();
  };

  const onReplaced = () => {
    recovery.userStopRequested();
    patch(store, { veroEndReason: OWNER_REPLACED });
    attempts.end({ type: 'STOPPED' }, { isEndedAtService: true });
    addLog(
      `[stream] broadcast ended: replaced by a newer live on the same account (${OWNER_REPLACED}) - no automatic recovery.`,
    );
    notices.showNoticeModal({
      title: 'This live was ended',
      text: 'This live was replaced by a new one you started, so it ended. It will not restart on its own.',
    });
  };

  const onSession = (attempt: Attempt) => {
    const { streamId } = attempt;
    patch(store, { chatSocketStatus: 'connecting' });
    addLog(`[chat] connecting to media socket for stream ${streamId}`);
    const onStatus: VeroWatchdog['onDestinations'] = (ids, status) => watchdog?.onDestinations(ids, status);
    reports = createDestinationReports({ access, attempt, onStatus });
    const handlers = createMediaSocketHandlers({
      access,
      attempt,
      reports,
      onReplaced,
      onFailure,
      hearAudience: given.hearAudience,
    });
    const disconnect = given.connectSocket({ streamId, token: () => access.session().token }, handlers);
    attempt.signal.addEventListener('abort', disconnect);
  };

  const onSample = (sample: PublisherSample) => {
    const { streamMetrics: before, networkHealth } = store.getState();
    const now = { ...before, ...sample.metrics };
    patch(store, { streamMetrics: now });
    history.update((known) => extendHistory(known, { before, now, latencyMs: networkHealth.latencyMs }));
    watchdog?.onSample(sample);
  };

  const onConnectionState = (state: RTCPeerConnectionState) => {
    watchdog?.onConnectionState(state);
    if (state === 'failed' && !watchdog) onFailure(CONNECTION_LOST);
    if (state === 'disconnected') recovery.reportDegraded('the media server does not answer.');
    if (state === 'connected') recovery.reportHealthy();
  };

  const goVero = createGoVero({
    access,
    attempts,
    capabilities: given.capabilities,
    askForDestination: given.askForDestination,
    onBegin: (generation, reason) => {
      if (reason !== 'recovery-restart') recovery.beginFresh({ isNewShow: reason === 'go-live' });
      if (reason === 'go-live') {
        history.update(() => undefined);
        given.onFreshStart();
      }
      addLog(`[av-session] fresh session reset generation=${generation - 1}->${generation} reason=${reason}`);
    },
    onSession,
    startPublisher: (session) => given.startPublisher({ ...session, onSample, onConnectionState }),
    onVero: ({ signal }) => {
      recovery.goVero();
      watchdog = runVeroWatchdog({
        access,
        signal,
        askWhoReceives,
        isReturning,
        onFailure,
        isEndWanted: ending.isEndWanted,
      });
      signal.addEventListener('abort', () => {
        watchdog = undefined;
      });
      askWhoReceives();
    },
  });

  const start = async (reason: 'go-live' | 'restart') => {
    const outcome = await goVero(reason);
    if (outcome.kind === 'vero' || !outcome.notice) return;
    // Studio may have been open since last week, and the service refuses an account that has ended since.
    if (outcome.kind === 'failed') given.checkAccounts();
    const { title, text } = outcome.notice;
    notices.showNoticeModal({ title, text: withoutStreamKeys(text, store.getState().destinations) });
  };

  const isOnAirOrComingBack = () => {
    const { isVero, recoveryBanner } = store.getState();
    return isVero || recoveryBanner?.phase === 'recovering';
  };
  const stop = () => {
    patch(store, { veroEndReason: USER_STOPPED });
    const isRunning = attempts.current() !== undefined || isOnAirOrComingBack();
    recovery.userStopRequested();
    if (isRunning) ending.finish({ isEndedAtService: false });
    else patch(store, { ...initialVeroState(store.getState()), ...NO_DESTINATIONS });
  };
  /** Cancelling a start does not end the show: guests may be waiting for it. */
  const stopSending = () => {
    const isShow = isOnAirOrComingBack();
    stop();
    if (isShow) given.onShowEnded();
  };

  /**
   * Unlike `toggleVero`, it never starts a broadcast: this one may have ended while the operator was asked to confirm.
   */
  const endVero = async () => {
    const attempt = attempts.current();
    if (!attempt || !store.getState().isVero) return stopSending();
    recovery.userStopRequested();
    await ending.endOnAir(attempt);
  };

  const toggleVero = async (reason: 'go-live' | 'restart' = 'go-live') => {
    if (isContributing(store.getState()))
      return notices.showNoticeModal({
        title: 'Contributor mode is active',
        text: 'Leave the current production before starting an owner broadcast or managing destinations.',
      });
    await (isOnAirOrComingBack() ? endVero() : start(reason));
  };

  /** The broadcast waits for a press. If the operator had already ended it, nothing is left to restart. */
  const endAfterSleep = (message: string) => {
    const state = store.getState();
    if (!isBroadcasting(state)) {
      // A show that went on in the room is over, too.
      if (wasLostForGood(state)) patch(store, { veroEndReason: SLEPT });
      return;
    }
    if (ending.isEndWanted()) return onFailure(CONNECTION_LOST);
    recovery.userStopRequested();
    attempts.end({ type: 'FAILED', reason: message });
    patch(store, { veroFailure: { title: ENDED, message }, veroEndReason: SLEPT });
    addLog(`[stream] ${message}`);
  };

  const dismissVeroFailure = () => patch(store, { veroFailure: null });

  return {
    history,
    /** Whether a broadcast is on air or recovering, and the operator has not asked to end it. */
    isWanted: () => isOnAirOrComingBack() && !ending.isEndWanted(),
    /** Resumes the broadcast of the page before this one. */
    takeOver: recovery.takeOver,
    endAfterSleep,
    actions: {
      toggleVero: () => toggleVero(),
      endVero,
      stopSending,
      keepVero: ending.takeBack,
      dismissVeroFailure,
      applyVeroDestinationChanges: async () => watchdog?.applyDestinationChanges(),
      restartBroadcast: async () => {
        if (!store.getState().veroFailure) return;
        dismissVeroFailure();
        await toggleVero('restart');
      },
    },
    dispose: stop,
  };
};
