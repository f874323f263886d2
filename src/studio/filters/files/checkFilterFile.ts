import type { FileToCheck } from './checkWorker';
import { filterFileAddress } from './fileAddress';

/** Why a filter cannot use its file. A large one would hold up the page, so a worker reads it. */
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
