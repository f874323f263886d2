import type { FlvPiece } from './flv';

/** The sound is buffered for this long before it is played, so pictures are held back as long. */
export const HELD_MS = 70;
/** The pieces that arrive fastest within this time show the difference between the two clocks. */
const COMPARED_MS = 5000;
/** Pieces that arrive this much too early come from the server's buffer, which it sends faster than real time. */
const CATCHES_UP_BY_MS = 20;
const SETTLED_AFTER_MS = 100;

/**
 * Says when the pictures of an encoder are due. The encoder's clock drifts away from this computer's over hours. The
 * sound is played slightly faster or slower to make up for that, and the pictures have to stay in time with it. Some
 * encoders send it later than the pictures of the same moment, so while there is sound, it alone counts.
 */
export const createSenderTime = () => {
  let apartMs = Number.POSITIVE_INFINITY;
  let apartBeforeMs = Number.POSITIVE_INFINITY;
  let comparedSinceMs = 0;
  let caughtUpAtMs = 0;
  let soundAtMs = Number.NEGATIVE_INFINITY;
  const least = () => Math.min(apartMs, apartBeforeMs);

  return {
    arrived: (kind: FlvPiece['kind'], sentMs: number, nowMs: number) => {
      const hasSound = nowMs - soundAtMs < COMPARED_MS;
      if (kind === 'picture' && hasSound) return;
      if (kind === 'sound') soundAtMs = nowMs;
      if (kind === 'sound' && !hasSound) {
        apartMs = Number.POSITIVE_INFINITY;
        apartBeforeMs = Number.POSITIVE_INFINITY;
      }
      const offMs = nowMs - sentMs;
      if (offMs < least() - CATCHES_UP_BY_MS) caughtUpAtMs = nowMs;
      if (nowMs - comparedSinceMs > COMPARED_MS) {
        apartBeforeMs = apartMs;
        apartMs = offMs;
        comparedSinceMs = nowMs;
      }
      apartMs = Math.min(apartMs, offMs);
    },
    /** False while the server still sends its buffer. Until then, show only the newest picture. */
    isSettled: (nowMs: number): boolean => nowMs - caughtUpAtMs >= SETTLED_AFTER_MS,
    /** Negative if the picture is late. */
    msUntil: (sentMs: number, nowMs: number): number =>
      Math.max(sentMs + least() + HELD_MS - nowMs, caughtUpAtMs + SETTLED_AFTER_MS - nowMs),
  };
};
export type SenderTime = ReturnType<typeof createSenderTime>;
