/*
 * Answers the bridge's snapshot and clip calls by starting browser downloads. A snapshot is
 * decoded from base64 and saved directly, while the buffers of a clip become runs that a worker
 * joins into one file. Failures while saving come back as `ok: false` with a message, not as a
 * rejection. The list of clips is a fixed refusal, because the saved files lie outside the page's
 * reach.
 */
import { type ClipList, fileStamp, type ReplayMedia, type ReplayRun } from '../../bridge/media/recording';
import { messageOf } from '../../bridge/reading';
import type { Shared } from '../../host/shared';
import type { JoinedClip } from './clipWorker';
import { download } from './download';
import type { Run } from './joinClip';

const LIST_OF_CLIPS: ClipList = {
  ok: false,
  clips: [],
  message: 'Your browser saves clips to its downloads.',
};

/**
 * Takes plain base64 or a data address, whose head up to the first comma is cut off. An empty text
 * gives no bytes, which `saveSnapshot` refuses.
 */
const bytesOfBase64 = (text: string): Uint8Array<ArrayBuffer> => {
  const binary = atob(text.replace(/^data:[^,]*,/, ''));
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < binary.length; at += 1) bytes[at] = binary.charCodeAt(at);
  return bytes;
};

const saveSnapshot = (base64: string) => {
  const bytes = bytesOfBase64(base64);
  if (bytes.length === 0) throw new Error('The export did not contain any data.');
  const filePath = `VarNelo-snapshot-${fileStamp(Date.now())}.png`;
  download(new Blob([bytes], { type: 'image/png' }), filePath);
  return { ok: true, filePath, isDownload: true } as const;
};

/** Runs in a worker, so that the page can draw its controls meanwhile. */
const joined = (runs: Run[]): Promise<JoinedClip> =>
  new Promise<JoinedClip>((resolve) => {
    const worker = new Worker(new URL('./clipWorker.ts', import.meta.url), { type: 'module', name: 'clip' });
    // Each clip gets a worker of its own, so both outcomes must end it.
    const end = (answer: JoinedClip) => {
      worker.terminate();
      resolve(answer);
    };
    worker.onmessage = ({ data }: MessageEvent<JoinedClip>) => end(data);
    // Catches a worker that cannot load or that throws outside the join; otherwise the promise
    // would never settle.
    worker.onerror = ({ message }) => end({ failure: message || 'the worker has ended' });
    worker.postMessage(runs);
  });

/**
 * `init` must come first, because the fragments cannot be decoded without it. The cut is only
 * noted here: the film still holds what comes after it, and so does a file that is saved without
 * joining.
 */
const runOf = ({ init, fragments, cutAtSeconds }: ReplayRun): Run => ({
  film: new Blob([init, ...fragments] as Uint8Array<ArrayBuffer>[], { type: 'video/mp4' }),
  cutAtSeconds,
});

/** The moment will not come again, so runs that cannot be joined are saved as buffered, one file for each recorder. */
const saveClip = async ({ earlier = [], ...newest }: ReplayMedia) => {
  // The newest run goes last, because the join keeps this order. A recorder without fragments has
  // no pictures and would make the join fail for all of them.
  const runs = [...earlier, newest].filter(({ fragments }) => fragments.length > 0).map(runOf);
  if (runs.length === 0) throw new Error('The export did not contain any media data.');
  const name = `VarNelo-replay-${fileStamp(Date.now())}`;
  const answer = await joined(runs);
  const files = 'clip' in answer ? [answer.clip] : runs.map(({ film }) => film);
  if ('failure' in answer) console.warn(`[recording] replay saved as it was buffered: ${answer.failure}`);
  // Two files end in `-1.mp4` and `-2.mp4`; a single file gets no number.
  const names = files.map((_, index) => (files.length > 1 ? `${name}-${index + 1}.mp4` : `${name}.mp4`));
  for (const [index, file] of files.entries()) download(file, names[index] ?? name);
  const bytes = files.reduce((sum, { size }) => sum + size, 0);
  return { ok: true, filePath: names.join('\n'), bytes, isDownload: true } as const;
};

/** Saves snapshots and clips as downloads. */
export const registerDownloads = ({ bridge }: Pick<Shared, 'bridge'>): void => {
  // Takes the fallback text first, so that the result can be passed straight to `catch`.
  const refused = (otherwise: string) => (error: unknown) => ({
    ok: false as const,
    message: messageOf(error, otherwise),
  });
  bridge.answer('snapshot', 'save', async ({ base64 }) => {
    try {
      return saveSnapshot(base64);
    } catch (error) {
      return refused('Snapshot download failed.')(error);
    }
  });
  bridge.answer('clips', 'save', (media) => saveClip(media).catch(refused('Replay download failed.')));
  bridge.answer('clips', 'list', () => LIST_OF_CLIPS);
};
