/**
 * Waits `ms` for each order, then posts its `id` back, so that the page can find the callback.
 */
export type TimerOrder = { id: number; ms: number };

self.onmessage = ({ data: { id, ms } }: MessageEvent<TimerOrder>) => {
  setTimeout(() => postMessage(id), ms);
};
