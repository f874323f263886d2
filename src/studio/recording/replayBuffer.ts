import { patch, type Store, type StudioState } from '../runtime';
import { createMp4Splitter, type ReplayFragment, type Splitter, withFragment } from './fragments';
import { outputSize, type ProgramOutput, tapIfReady } from './programStream';
import { createMediaRecorderWithFallback, type RecorderClass, runRecorder } from './recorders';

const STARTS_WITHIN_MS = 10_000;
/** A fragment lasts a second. */
const NEXT_FRAGMENT_WITHIN_MS = 1500;

/** What one recorder has left in memory. It stays after the recorder has stopped, until the next one starts. */
export type HeldMedia = { mimeType: string; init?: Uint8Array; fragments: ReplayFragment[] };

type Given = {
  store: Store<StudioState>;
  output: ProgramOutput;
  openStream: (tracks: MediaStreamTrack[]) => MediaStream;
  Recorder: RecorderClass;
  addLog: (line: string) => void;
};

const splitterFor = (mimeType: string): Splitter =>
  mimeType.startsWith('video/mp4') ? createMp4Splitter() : (chunk) => [chunk];

/** Keeps the last half minute of the program encoded in memory. */
export const createReplayBuffer = ({ store, output, openStream, Recorder, addLog }: Given) => {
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

  const run = (): HeldMedia => {
    const { quality } = store.getState();
    const renderer = output.createProgramRenderer(outputSize(quality));
    const tap = tapIfReady(output, 'replay-buffer-fallback');
    const release = () => {
      tap?.dispose();
      renderer.stop();
    };
    try {
      const stream = openStream(tap ? [renderer.track, tap.track] : [renderer.track]);
      const { recorder, mimeType } = createMediaRecorderWithFallback(stream, quality, Recorder);
      const media: HeldMedia = { mimeType, fragments: [] };
      const split = splitterFor(mimeType);
      const stopRecorder = runRecorder(recorder, {
        onChunk: (chunk) => {
          for (const piece of split(chunk)) keep(media, piece);
        },
        onBroken: () => {
          addLog('[clip] the replay recorder stopped unexpectedly.');
          stop();
        },
      });
      stopRunning = () => stopRecorder().finally(release);
      return media;
    } catch (error) {
      release();
      throw error;
    }
  };

  return {
    /** Resolves with the first fragment. */
    start: async (): Promise<void> => {
      if (stopRunning) return;
      held = run();
      const [media, own] = [held, stopRunning];
      patch(store, { replayAvailable: false });
      await nextFragment(STARTS_WITHIN_MS);
      if (stopRunning !== own) return;
      if (media.fragments.length > 0) return addLog(`[clip] software replay buffer is active (${media.mimeType}).`);
      stop();
      throw new Error('The replay recorder did not produce media in time.');
    },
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
