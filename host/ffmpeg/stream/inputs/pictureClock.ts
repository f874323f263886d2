/** A still page sends no picture, and FFmpeg would hold the sound back to wait for one. */
const STILL_AFTER_MS = 250;

type Given = { fps: number; write: (picture: Uint8Array) => void };

/**
 * Single pictures carry no time: FFmpeg shows each for as long as was promised. Whoever sends fewer has the last one
 * repeated, and of too many some are left out, so that the show takes as long as it did.
 */
export const createPictureClock = ({ fps, write }: Given) => {
  let openedAt: number | undefined;
  let last: Uint8Array | undefined;
  let written = 0;

  const dueAt = (at: number) => ((at - (openedAt ?? at)) / 1000) * fps;
  const repeatUntil = (due: number) => {
    // What is still missing after a long pause is one picture, which costs FFmpeg next to nothing.
    for (; last && written < due; written += 1) write(last);
  };

  return {
    /** False when the picture is left out. */
    show: (picture: Uint8Array, at: number): boolean => {
      openedAt ??= at;
      // A picture more or less is the unevenness of a page, not of its rate.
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
