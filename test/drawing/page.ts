import { difference, drawNoTitles, drawTitles } from './scene';

export * from './scene';

const composedInWorker = (): Promise<Uint8ClampedArray> =>
  new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.onmessage = ({ data }) => {
      worker.terminate();
      resolve(data);
    };
  });

/**
 * How much of the picture differs between a worker's composition and the page's drawing, and how much of it is text.
 */
export const compareTitles = async () => {
  const drawn = drawTitles();
  const composed = await composedInWorker();
  return { different: difference(drawn, composed), covered: difference(drawn, drawNoTitles()) };
};
