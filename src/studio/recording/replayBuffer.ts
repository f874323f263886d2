import { patch, type Store, type StudioState } from '../runtime';
import { createMp4Splitter, type ReplayFragment, type Splitter, withFragment } from './fragments';
import type { OpenStream } from './programStream';
import { createMediaRecorderWithFallback, type RecorderClass, runRecorder } from './recorders';

const STARTS_WITHIN_MS = 10_000;
/** A fragment lasts a second. */
const NEXT_FRAGMENT_WITHIN_MS = 1500;

/** What one recorder has left in memory. It stays after the recorder has stopped, until the next one starts. */
type HeldMedia = { mimeType: string; init?: Uint8Array; fragments: ReplayFragment[] };

type Given = {
  store: Store<StudioState>;
  openStream: OpenStream;
  Recorder: RecorderClass;
  addLog: (line: string) => void;
};

const splitterFor = (mimeType: string): Splitter =>
  mimeType.startsWith('video/mp4') ? createMp4Splitter() : (chunk) => [chunk];

/** Keeps the last half minute of the program encoded in memory. */
export const createReplayBuffer = ({ store, openStream, Recorder, addLog }: Given) => {
  let held: HeldMedia = { mimeType: '', fragments: [] };
  let stopRunning: (() => Promise<void>) | undefined;
  let stopping: Promise<void> | undefined;
  const waiting = new Set<() => void>();

  const wake = () => {
    for (const waiter of waiting) waiter();
  };
  /** Also ends when the buffer stops. */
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

  const keep = (media: HeldMedia, piece: Uint8Array) => {
    if (!media.init) {
      media.init = piece;
      return;
    }
    media.fragments = withFragment(media.fragments, { at: Date.now(), bytes: piece });
    if (media !== held) return;
    patch(store, { replayAvailable: true });
    wake();
  };

  const stop = () => {
    stopping = stopRunning?.() ?? stopping;
    stopRunning = undefined;
    wake();
  };

  const run = (recorder: MediaRecorder, media: HeldMedia, onBroken: () => void) => {
    const split = splitterFor(media.mimeType);
    return runRecorder(recorder, {
      onChunk: (chunk) => {
        for (const piece of split(chunk)) keep(media, piece);
      },
      onBroken: () => {
        addLog('[clip] the replay recorder stopped unexpectedly.');
        onBroken();
        // The program goes on without it: what it has left would be saved as the last seconds, however old.
        held = { mimeType: '', fragments: [] };
        patch(store, { replayAvailable: false });
        stop();
      },
    });
  };

  /** Resolves with the first fragment, or when it is stopped before. */
  const start = async (): Promise<void> => {
    if (stopRunning) return;
    const { quality } = store.getState();
    const program = openStream(quality, 'replay-buffer-fallback');
    let stopRecorder = async () => {};
    const stopThis = () => stopRecorder().finally(program.release);
    const isStopped = () => stopRunning !== stopThis;
    stopRunning = stopThis;
    try {
      const { recorder, mimeType } = createMediaRecorderWithFallback(program.stream, quality, Recorder);
      held = { mimeType, fragments: [] };
      patch(store, { replayAvailable: false });
      await program.soundFlows();
      if (!isStopped()) await program.untilPictureIsDue();
      if (isStopped()) return;
      let isBroken = false;
      stopRecorder = run(recorder, held, () => {
        isBroken = true;
      });
      await nextFragment(STARTS_WITHIN_MS);
      if (isStopped() && !isBroken) return;
      if (held.fragments.length === 0) throw new Error('The replay recorder did not produce media in time.');
      addLog(`[clip] software replay buffer is active (${mimeType}).`);
    } catch (error) {
      if (!isStopped()) stop();
      throw error;
    }
  };

  return {
    start,
    stop,
    /** Up to this moment, which is what the operator wants to keep: the recorder still has the last second of it. */
    mediaUntilNow: async (): Promise<HeldMedia> => {
      const media = held;
      if (stopRunning) await nextFragment(NEXT_FRAGMENT_WITHIN_MS);
      await stopping;
      return media;
    },
  };
};
export type ReplayBuffer = ReturnType<typeof createReplayBuffer>;
