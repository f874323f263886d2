/*
 * Decoded pictures wait here in their order of arrival until the sender's clock says that they are
 * due. One timer drives the queue, and a frame is either handed to `show` or closed here.
 */
import type { SenderTime } from './senderTime';

/** The browser may run a longer timer up to 8 ms late. */
const LONGEST_EXACT_TIMER_MS = 30;

/** Holds decoded pictures until they are due. */
export const createPictureQueue = (time: SenderTime, show: (frame: VideoFrame) => void) => {
  const waiting: VideoFrame[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const msUntil = (frame: VideoFrame) => time.msUntil(frame.timestamp / 1000, performance.now());

  const step = () => {
    timer = undefined;
    for (let next = waiting[0]; next; next = waiting[0]) {
      const waitMs = msUntil(next);
      if (waitMs >= 1) {
        timer = setTimeout(step, Math.min(waitMs, LONGEST_EXACT_TIMER_MS));
        return;
      }
      waiting.shift();
      const [after] = waiting;
      // If the next picture is due as well, this one is already outdated, so of several due
      // pictures the last is shown.
      if (after && msUntil(after) < 1) next.close();
      else show(next);
    }
  };

  return (frame: VideoFrame) => {
    if (!time.isSettled(performance.now())) for (const old of waiting.splice(0)) old.close();
    waiting.push(frame);
    if (timer === undefined) step();
  };
};
