import { difference, drawTitles } from './scene';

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

/** How much of the picture a worker composes otherwise than the page draws it, and how much of it is text. */
export const compareTitles = async () => {
  const drawn = drawTitles();
  const composed = await composedInWorker();
  const [red = 0, green = 0, blue = 0] = drawn;
  const blank = drawn.map((_, at) => [red, green, blue, 255][at % 4] ?? 0);
  return { different: difference(drawn, composed), covered: difference(drawn, blank) };
};
