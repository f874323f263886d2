/** How long sound waits in hand before it is heard. Pictures wait as long. */
export const HELD_MS = 70;
/** The quickest pieces of this time tell how far the two clocks are apart. */
const COMPARED_MS = 5000;
/** What a server has kept for those who come later arrives faster than it was made. */
const CATCHES_UP_BY_MS = 20;
const SETTLED_AFTER_MS = 100;

/**
 * When the pictures of an encoder are due here. Its clock is its own: over hours it runs away from this one, and the
 * sound, which is played a trace faster or slower for that, must not leave its picture behind.
 */
export const createSenderTime = () => {
  let apartMs = Number.POSITIVE_INFINITY;
  let apartBeforeMs = Number.POSITIVE_INFINITY;
  let comparedSinceMs = 0;
  let caughtUpAtMs = 0;
  const least = () => Math.min(apartMs, apartBeforeMs);

  return {
    arrived: (sentMs: number, nowMs: number) => {
      const offMs = nowMs - sentMs;
      if (offMs < least() - CATCHES_UP_BY_MS) caughtUpAtMs = nowMs;
      if (nowMs - comparedSinceMs > COMPARED_MS) {
        [apartBeforeMs, apartMs] = [apartMs, offMs];
        comparedSinceMs = nowMs;
      }
      apartMs = Math.min(apartMs, offMs);
    },
    /** Until then only the newest picture counts: the others are old. */
    isSettled: (nowMs: number): boolean => nowMs - caughtUpAtMs >= SETTLED_AFTER_MS,
    /** Below zero when it is late. */
    msUntil: (sentMs: number, nowMs: number): number =>
      Math.max(sentMs + least() + HELD_MS - nowMs, caughtUpAtMs + SETTLED_AFTER_MS - nowMs),
  };
};
export type SenderTime = ReturnType<typeof createSenderTime>;
