/** A still page sends no pictures, and FFmpeg would delay the sound to wait for one. */
const STILL_AFTER_MS = 250;

type Given = { fps: number; write: (picture: Uint8Array) => void };

/**
 * Single pictures have no timestamps: FFmpeg shows each for the promised duration. So if a page sends too few, the last
 * one is repeated; if it sends too many, some are dropped. The stream then lasts as long as the show.
 */
export const createPictureClock = ({ fps, write }: Given) => {
  let openedAt: number | undefined;
  let last: Uint8Array | undefined;
  let written = 0;

  const dueAt = (at: number) => ((at - (openedAt ?? at)) / 1000) * fps;
  const repeatUntil = (due: number) => {
    // After a long pause, all missing pictures are the same one, which costs FFmpeg almost nothing.
    for (; last && written < due; written += 1) write(last);
  };

  return {
    /** False when the picture was dropped. */
    show: (picture: Uint8Array, at: number): boolean => {
      openedAt ??= at;
      // One picture too early is normal jitter, not a wrong frame rate.
      if (written > dueAt(at) + 1) return false;
      repeatUntil(dueAt(at) - 1);
      last = picture;
      written += 1;
      write(picture);
      return true;
    },
    fill: (at: number) => repeatUntil(dueAt(at - STILL_AFTER_MS)),
    written: () => written,
  };
};
