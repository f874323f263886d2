import type { VarNeloBridge } from '../../bridge/mainWindow';
import type { StudioCapabilities } from '../config/studioCapabilities';
import type { RunEvery } from '../exactTimer';
import type { Store } from '../store';
import { type Broadcast, MICROPHONES_MUTED, RESUMES_WITHIN_MS, withDevicesClosed } from './broadcast';
import { type Guests, isWebinarOpen } from './guests';
import { isAtWork, type Notices, type StudioState } from './runtime';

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
  guests: { actions: Pick<Guests['actions'], 'closeWebinarRoom'> };
  notices: Pick<Notices, 'showNoticeModal'>;
};

const hasLostConnection = ({ recoveryBanner, networkHealth }: StudioState): boolean =>
  !networkHealth.online || (recoveryBanner !== null && recoveryBanner.phase !== 'restored');

/**
 * A browser does not say that the computer has slept: its clock jumps. It also jumps when somebody sets it, so only a
 * jump that is followed by a lost connection counts.
 */
const watchClock = ({ store, runEvery }: Given, onSlept: (ms: number) => void): (() => void) => {
  let before = Date.now();
  let jump: { ms: number; countsUntil: number } | undefined;
  return runEvery(1000, () => {
    const now = Date.now();
    if (now - before > RESUMES_WITHIN_MS) jump = { ms: now - before, countsUntil: now + LOST_WITHIN_MS };
    before = now;
    if (!jump || now > jump.countsUntil || !hasLostConnection(store.getState())) return;
    onSlept(jump.ms);
    jump = undefined;
  });
};

/**
 * After a minute of sleep, people may believe that the show is over. So nothing goes on, and nobody is heard or seen,
 * until the operator presses.
 */
export const endShowAfterSleep = (given: Given): (() => void) => {
  const { store, host, runtime, broadcast, recording, guests, notices } = given;

  const closeWebinar = async () => {
    const { remoteProduction } = store.getState();
    const isStillOpen = () => {
      const state = store.getState();
      return isWebinarOpen(state) && state.remoteProduction?.id === remoteProduction?.id;
    };
    // The network may need a moment to come back.
    while (isStillOpen()) {
      const isClosed = await guests.actions.closeWebinarRoom().then(
        () => true,
        () => false,
      );
      if (isClosed) return;
      await new Promise((goOn) => setTimeout(goOn, TRY_AGAIN_MS));
    }
  };

  const onSlept = (ms: number) => {
    if (!isAtWork(store.getState())) return;
    store.update(withDevicesClosed);
    broadcast.endAfterSleep(ms);
    recording.endAfterSleep();
    if (isWebinarOpen(store.getState())) {
      notices.showNoticeModal({
        title: 'The computer was asleep',
        text: `${MICROPHONES_MUTED} Your camera is off.`,
      });
      if (ms > WEBINAR_WAITS_MS) void closeWebinar();
    }
    // The host then has the ended show already.
    queueMicrotask(() => host?.sleepHandled?.());
  };
  return (runtime === 'web' ? watchClock(given, onSlept) : host?.onSlept?.(onSlept)) ?? (() => {});
};
