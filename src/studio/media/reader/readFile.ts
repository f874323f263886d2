import { loadableAddress, localMediaUrl } from '../../../config/localMedia';
import type { ReaderJob, ReaderNews } from './readerWorker';

/** Each worker reads and decodes, which takes processor time from the broadcast. */
const MOST_AT_ONCE = 2;

/** The browser caches what it has read from an address, so a rewritten file gets a new address. */
const versions = new Map<string, string>();
/** Returns true if the file was read in another version before. */
export const noteVersion = (filePath: string, version: string): boolean => {
  const before = versions.get(filePath);
  versions.set(filePath, version);
  return before !== undefined && before !== version;
};

/** An absolute address, since a worker's base address is not the page's. The host ignores the part after the path. */
export const addressOf = (filePath: string): string =>
  new URL(`${loadableAddress(localMediaUrl(filePath))}/${versions.get(filePath) ?? ''}`, window.location.href).href;

const waiting: (() => void)[] = [];
let running = 0;

const start = () => {
  while (running < MOST_AT_ONCE && waiting.length > 0) {
    running += 1;
    waiting.shift()?.();
  }
};

/** Resolves when the file has been read or `signal` has aborted. */
export const readFile = (job: ReaderJob, onNews: (news: ReaderNews) => void, signal?: AbortSignal): Promise<void> =>
  new Promise((settled) => {
    const run = () => {
      const end = () => {
        worker.terminate();
        signal?.removeEventListener('abort', end);
        running -= 1;
        settled();
        start();
      };
      const worker = new Worker(new URL('./readerWorker.ts', import.meta.url), {
        type: 'module',
        name: 'media reader',
      });
      worker.onmessage = ({ data }: MessageEvent<ReaderNews>) => (data.kind === 'ended' ? end() : onNews(data));
      worker.onerror = end;
      signal?.addEventListener('abort', end);
      if (signal?.aborted) return end();
      worker.postMessage(job);
    };
    waiting.push(run);
    start();
  });
