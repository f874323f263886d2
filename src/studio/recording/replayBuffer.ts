import { messageOf } from '../../../bridge/reading';
import { isBroadcasting, patch, type Store, type StudioState } from '../runtime';
import { type FedFragment, withFragment } from './fragments';
import type { Lending } from './lending';
import { type OpenStream, recordedQuality } from './programStream';
import type { RecorderClass } from './recorders';
import { openReplaySource } from './replaySource';

const STARTS_WITHIN_MS = 10_000;
/** A fragment lasts a second. */
const NEXT_FRAGMENT_WITHIN_MS = 1500;
/** A buffer that fails again within this time rests for as long: it would fail again and again. */
const AGAIN_AFTER_MS = 60_000;

/** Within this time, people look for the last goal of the show, and not for something of their new recording. */
const SHOW_COUNTS_FOR_MS = 60 * 60_000;

/** Kept after the buffer has stopped, until the next one starts. */
type HeldMedia = { mimeType: string; fragments: FedFragment[] };

type Given = {
  store: Store<StudioState>;
  openStream: OpenStream;
  Recorder: RecorderClass;
  lent: Lending['lent'];
  addLog: (line: string) => void;
};

/** Keeps the last half minute of the program encoded in memory. */
export const createReplayBuffer = ({ store, openStream, Recorder, lent, addLog }: Given) => {
  let held: HeldMedia = { mimeType: '', fragments: [] };
  let stopRunning: (() => Promise<void>) | undefined;
  let stopping: Promise<void> | undefined;
  /** By the time of day: the page's clock may stand still while the computer sleeps. */
  let stoppedAt = 0;
  const waiting = new Set<() => void>();

  const wake = () => {
    for (const waiter of waiting) waiter();
  };
  /** Resolves early if the buffer stops. */
  const nextFragment = (withinMs: number) =>
    new Promise<void>((resolve) => {
      const done = () => {
        clearTimeout(limit);
        waiting.delete(done);
        resolve();
      };
      const limit = setTimeout(done, withinMs);
      waiting.add(done);
    });

  const keep = (media: HeldMedia, fragment: FedFragment) => {
    media.fragments = withFragment(media.fragments, fragment);
    if (media !== held) return;
    patch(store, { replayAvailable: true });
    wake();
  };

  let startingAgain: ReturnType<typeof setTimeout> | undefined;
  const stop = () => {
    clearTimeout(startingAgain);
    if (stopRunning) stoppedAt = Date.now();
    stopping = stopRunning?.() ?? stopping;
    stopRunning = undefined;
    patch(store, { isReplayRunning: false });
    wake();
  };

  const forget = () => {
    held = { mimeType: '', fragments: [] };
    patch(store, { replayAvailable: false });
  };

  let gaveUpAt = -Infinity;
  /** During a broadcast the buffer starts again: at once, or after a rest if it had just done so. */
  const giveUp = () => {
    // Drop what was buffered: it would be saved as "the last seconds", however old.
    forget();
    stop();
    const restMs = performance.now() - gaveUpAt > AGAIN_AFTER_MS ? 0 : AGAIN_AFTER_MS;
    gaveUpAt = performance.now();
    startingAgain = setTimeout(() => {
      if (isBroadcasting(store.getState()))
        start().catch((error) => addLog(`[clip] the replay buffer did not start again: ${messageOf(error)}`));
    }, restMs);
  };

  /** Resolves when the first fragment has arrived, or when the buffer is stopped. */
  const start = async (): Promise<void> => {
    if (stopRunning) return;
    const quality = recordedQuality(store.getState().quality);
    const program = openStream(quality, 'replay-buffer-fallback');
    let stopSource = async () => {};
    const stopThis = () => stopSource().finally(program.release);
    const isStopped = () => stopRunning !== stopThis;
    stopRunning = stopThis;
    patch(store, { isReplayRunning: true });
    try {
      let isBroken = false;
      const onBroken = () => {
        isBroken = true;
        addLog('[clip] the replay recorder stopped unexpectedly.');
        giveUp();
      };
      const onFragment = (fragment: FedFragment) => keep(media, fragment);
      const source = openReplaySource({ program, quality, Recorder, lent, onFragment, onBroken });
      const media: HeldMedia = { mimeType: source.mimeType, fragments: [] };
      stopSource = source.stop;
      held = media;
      patch(store, { replayAvailable: false });
      await source.started;
      if (isStopped()) return;
      await nextFragment(STARTS_WITHIN_MS);
      if (isStopped() && !isBroken) return;
      if (held.fragments.length === 0) throw new Error('The replay buffer got no picture in time.');
      addLog(`[clip] software replay buffer is active (${media.mimeType}).`);
    } catch (error) {
      if (!isStopped()) giveUp();
      throw error;
    }
  };

  return {
    start,
    stop,
    /** Whoever saves a clip now must not get the end of yesterday's show. */
    forgetOld: () => {
      if (!stopRunning && Date.now() - stoppedAt > SHOW_COUNTS_FOR_MS) forget();
    },
    /** Waits for the next fragment, which holds the last second before the operator's press. */
    mediaUntilNow: async (): Promise<HeldMedia> => {
      const media = held;
      if (stopRunning) await nextFragment(NEXT_FRAGMENT_WITHIN_MS);
      await stopping;
      return media;
    },
  };
};
export type ReplayBuffer = ReturnType<typeof createReplayBuffer>;
