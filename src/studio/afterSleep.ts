import type { VarNeloBridge } from '../../bridge/mainWindow';
import type { StudioCapabilities } from '../config/studioCapabilities';
import type { RunEvery } from '../exactTimer';
import { type Store, watch } from '../store';
import { type Broadcast, MICROPHONES_MUTED, RESUMES_WITHIN_MS, withDevicesClosed } from './broadcast';
import { isLayerSeen } from './composition';
import type { Contributor } from './contributor';
import { type Guests, hasReceivingGuests, isWebinarOpen } from './guests';
import {
  isAtWork,
  isBroadcasting,
  isContributing,
  isHoldingWebinar,
  type Notices,
  type StudioState,
  wasLostForGood,
} from './runtime';

/** The service closes a webinar after the same time, but one on this computer has slept, too. */
const WEBINAR_WAITS_MS = 10 * 60_000;
const TRY_AGAIN_MS = 5000;
/** A broken connection is noticed within this time after the wake-up. */
const LOST_WITHIN_MS = 120_000;

type Given = {
  store: Store<StudioState>;
  host: VarNeloBridge['stream'];
  runtime: StudioCapabilities['runtime'];
  runEvery: RunEvery;
  broadcast: Pick<Broadcast, 'endAfterSleep'>;
  recording: { endAfterSleep: () => void };
  guests: { actions: Pick<Guests['actions'], 'closeWebinarRoom' | 'refreshMediaRelays'> };
  contributor: { actions: Pick<Contributor['actions'], 'disconnectProductionContribution'> };
  notices: Pick<Notices, 'showNoticeModal'>;
};

const hasLostConnection = (state: StudioState): boolean =>
  !state.networkHealth.online ||
  (state.recoveryBanner !== null && state.recoveryBanner.phase !== 'restored') ||
  state.contributorSession.phase === 'recovering' ||
  state.unreached.length > 0;

/** A show in the room or a rehearsal with guests counts, too. */
const isHeard = (state: StudioState): boolean => isAtWork(state) || hasReceivingGuests(state) || wasLostForGood(state);

/**
 * A browser does not say that the computer has slept: its clock jumps. It also jumps when somebody sets it, so only a
 * jump that is followed by a lost connection counts.
 */
const watchClock = ({ store, runEvery }: Given, onSlept: (ms: number) => void): (() => void) => {
  let before = Date.now();
  let jump: { ms: number; countsUntil: number } | undefined;
  const look = () => {
    const now = Date.now();
    if (now - before > RESUMES_WITHIN_MS) jump = { ms: now - before, countsUntil: now + LOST_WITHIN_MS };
    before = now;
    if (!jump || now >= jump.countsUntil || !hasLostConnection(store.getState())) return;
    const { ms } = jump;
    jump = undefined;
    onSlept(ms);
  };
  // A lost connection may be back before the next second. Whoever reports it finishes first: a recovery that is just
  // beginning would otherwise go on after the end.
  const stops = [runEvery(1000, look), watch(store, hasLostConnection, () => queueMicrotask(look))];
  return () => {
    for (const stop of stops) stop();
  };
};

/**
 * After a minute of sleep, people may believe that the show is over. So nothing goes on, and nobody is heard or seen,
 * until the operator presses.
 */
export const endShowAfterSleep = (given: Given): (() => void) => {
  const { store, host, runtime, broadcast, recording, guests, contributor, notices } = given;

  /** Another Studio may have gone on with the webinar meanwhile. Only the service knows. */
  const closeWebinar = async () => {
    const { remoteProduction: before } = store.getState();
    const isOurs = () => {
      const { remoteProduction } = store.getState();
      const isReopened = remoteProduction?.webinar?.openedAt !== before?.webinar?.openedAt;
      const isInUse = isReopened || remoteProduction?.isLeading === false;
      return remoteProduction?.id === before?.id && !(isInUse && isWebinarOpen(store.getState()));
    };
    // The network may need a moment to come back.
    while (isOurs()) {
      try {
        await guests.actions.refreshMediaRelays();
        if (!isOurs()) return;
        await guests.actions.closeWebinarRoom();
        return notices.showNoticeModal({
          title: 'The webinar is closed',
          text: 'The computer was asleep for too long. To let people in again, press “Copy invite link”.',
        });
      } catch {
        await new Promise((goOn) => setTimeout(goOn, TRY_AGAIN_MS));
      }
    }
  };

  const onSlept = (ms: number) => {
    const state = store.getState();
    if (!isHeard(state)) return;
    store.update(withDevicesClosed);
    broadcast.endAfterSleep(ms);
    recording.endAfterSleep();
    const isGuest = isContributing(state);
    const isOnStage = state.system === 'varbinar';
    if (isGuest) void contributor.actions.disconnectProductionContribution();
    // Another Studio may hold a webinar beside this show.
    const isHost = isHoldingWebinar(state);
    const staysOpen = ms <= WEBINAR_WAITS_MS;
    if (isHost && !staysOpen) void closeWebinar();
    const isScreenSeen = isHost && staysOpen && state.screenShares.some(isLayerSeen);
    const words = [
      isGuest && 'You have left the live.',
      MICROPHONES_MUTED,
      isOnStage && 'Your camera is off.',
      isScreenSeen && 'People in the webinar still see your screen.',
    ];
    // The end of a broadcast has a dialog that says the same, but for the camera.
    if (isOnStage || !isBroadcasting(state))
      notices.showNoticeModal({ title: 'The computer was asleep', text: words.filter(Boolean).join(' ') });
    // The host then has the ended show already.
    queueMicrotask(() => host?.sleepHandled?.());
  };
  return (runtime === 'web' ? watchClock(given, onSlept) : host?.onSlept?.(onSlept)) ?? (() => {});
};
