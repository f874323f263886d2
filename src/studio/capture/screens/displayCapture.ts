import type { Size } from '../../composition';
import { type AskingStudio, askForDisplay } from './askForDisplay';
import type { DesktopJob, DesktopNews } from './desktopWorker';

/** A running capture of a screen or window. */
export type DisplayCapture = {
  stream: MediaStream;
  /** Undefined if the capture does not tell its size. */
  picture: Size | undefined;
  /** A rate of 0 pauses the capture until it gets another one. */
  setFrameRate: (fps: number) => Promise<unknown>;
  /**
   * Resolves when the capture ends by itself: with the reason of a failure, or with undefined if its source is gone.
   */
  ended: Promise<string | undefined>;
  stop: () => void;
};

/** Reads the capture helper's pictures at this address. Resolves with the first picture. */
export const collectDesktopCapture = (address: string): Promise<DisplayCapture> =>
  new Promise((started, failed) => {
    const track = new MediaStreamTrackGenerator({ kind: 'video' });
    const worker = new Worker(new URL('./desktopWorker.ts', import.meta.url), { type: 'module', name: 'screen' });
    let tellEnded: (failure: string | undefined) => void = () => {};
    let lastRate: Promise<unknown> = Promise.resolve();

    // The helper ends when nobody reads its pictures.
    const stop = () => {
      worker.terminate();
      track.stop();
    };
    const end = (failure: string | undefined) => {
      stop();
      failed(new Error(failure ?? 'The source closed before its first picture.'));
      tellEnded(failure);
    };
    const capture = {
      stream: new MediaStream([track]),
      setFrameRate: (fps: number) => {
        // Sent one after the other, so that no pause overtakes the rate that follows it.
        const send = () => fetch(`${address}/${fps}`, { method: 'POST' });
        lastRate = lastRate.then(send, send);
        return lastRate;
      },
      ended: new Promise<string | undefined>((resolve) => {
        tellEnded = resolve;
      }),
      stop,
    };

    worker.onmessage = ({ data }: MessageEvent<DesktopNews>) =>
      data.kind === 'started' ? started({ ...capture, picture: data.picture }) : end(data.failure);
    worker.onerror = ({ message }) => end(message || 'The capture could not be read.');
    worker.postMessage({ address, frames: track.writable } satisfies DesktopJob, [track.writable]);
  });

const UNTOUCHED_SOUND = {
  channelCount: { ideal: 2 },
  sampleRate: { ideal: 48_000 },
  echoCancellation: false,
  noiseSuppression: false,
  autoGainControl: false,
  restrictOwnAudio: true,
  suppressLocalAudioPlayback: false,
};

/** Without a host, the browser asks the operator what to share. */
export const askBrowserForDisplay = async (studio: AskingStudio): Promise<DisplayCapture> => {
  const audio = studio.store.getState().screenShareSound && UNTOUCHED_SOUND;
  const stream = await askForDisplay(navigator.mediaDevices, studio, { video: true, audio });
  const [track] = stream.getVideoTracks();
  const { width, height } = track?.getSettings() ?? {};
  return {
    stream,
    picture: width && height ? { width, height } : undefined,
    setFrameRate: async (fps) => {
      const { min = 1, max = fps } = track?.getCapabilities().frameRate ?? {};
      const rate = Math.max(1, min, Math.min(max, fps));
      await track?.applyConstraints({ frameRate: { ideal: rate, max: rate } });
    },
    ended: new Promise((resolve) => track?.addEventListener('ended', () => resolve(undefined))),
    stop: () => {
      for (const each of stream.getTracks()) each.stop();
    },
  };
};
