import type { SharedMemory, SharedSegment } from 'x11';
import { answerOf, type XConnection } from '../x11/connection';
import type { Rectangle } from '../x11/displays';

/** Blue, green, red and one unused byte for each pixel. They are valid until the next call. */
export type ReadPixels = (drawable: number, part: Rectangle) => Promise<Uint8Array>;

const WHOLE_PIXELS = 2;
const ALL_PLANES = 0xffffffff;
const TRUE_COLOUR_DEPTHS = [24, 32];

const checkDepth = (depth: number) => {
  if (!TRUE_COLOUR_DEPTHS.includes(depth)) throw new Error(`Pictures of ${depth} bits cannot be captured.`);
};

/**
 * Reads pixels through memory shared with the X server. A server on another computer cannot share memory, and sends
 * them instead.
 */
export const createPixelReader = async ({ client, extension }: XConnection): Promise<ReadPixels> => {
  const memory = await extension<SharedMemory>('shm').catch(() => undefined);
  if (!memory || !(await answerOf<boolean>(memory.usable)))
    return async (drawable, { x, y, width, height }) => {
      const { depth, data } = await answerOf<{ depth: number; data: Buffer }>((answer) =>
        client.GetImage(WHOLE_PIXELS, drawable, x, y, width, height, ALL_PLANES, answer),
      );
      checkDepth(depth);
      return new Uint8Array(data);
    };

  let kept: SharedSegment | undefined;
  return async (drawable, { x, y, width, height }) => {
    const bytes = width * height * 4;
    if (!kept || kept.size < bytes) {
      kept?.detach();
      kept = await answerOf<SharedSegment>((answer) => memory.createSegment(bytes, answer));
    }
    const segment = kept;
    const { depth } = await answerOf<{ depth: number }>((answer) =>
      segment.getImage(drawable, x, y, width, height, ALL_PLANES, WHOLE_PIXELS, 0, answer),
    );
    checkDepth(depth);
    return segment.buffer.subarray(0, bytes);
  };
};
