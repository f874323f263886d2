import { loadableAddress, localMediaUrl } from '../../../config/localMedia';
import type { ReaderJob, ReaderNews } from './readerWorker';

/** Each reads and decodes, beside whatever is on air. */
const MOST_AT_ONCE = 2;

/** The browser keeps what it has read of an address, so a file that was written anew gets another one. */
const versions = new Map<string, string>();
/** True when it was read as another one before. */
export const noteVersion = (filePath: string, version: string): boolean => {
  const before = versions.get(filePath);
  versions.set(filePath, version);
  return before !== undefined && before !== version;
};

/** What a worker can load: it has another base address than the page. The host leaves out what follows the path. */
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

/** Settles when the file has been read, or nobody waits for it any more. */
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
