import type { FileToCheck } from './checkWorker';
import { filterFileAddress } from './fileAddress';

/**
 * Resolves to the reason why a filter cannot use a file, if there is one. A worker reads the file, because a large one
 * would block the page.
 */
export const checkFilterFile = (
  address: string,
  kind: FileToCheck['kind'],
  signal: AbortSignal,
): Promise<string | undefined> =>
  new Promise((resolve) => {
    const worker = new Worker(new URL('./checkWorker.ts', import.meta.url), { type: 'module', name: 'filter-file' });
    signal.addEventListener('abort', () => worker.terminate());
    worker.onmessage = ({ data }: MessageEvent<string | undefined>) => {
      worker.terminate();
      resolve(data);
    };
    worker.postMessage({ address: filterFileAddress(address), kind } satisfies FileToCheck);
  });
