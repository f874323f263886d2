/*
 * Each take number has one record. The first call that has a background stores a sample, the
 * second compares against it and logs, and later calls for that take return before reading pixels.
 * A new take number starts over.
 */
import { clamp } from '../../composition';
import { boxOnStage, type DrawingContext } from '../../drawing';
import type { RenderState } from './messages';

/** Compares one pixel of a fade's shared background in two frames, and logs once whether it stayed the same. */
export const createFadeCheck = (log: (line: string) => void) => {
  let check: { take: number; sample?: Uint8ClampedArray; isDone?: boolean } | undefined;

  return (context: DrawingContext, { take, scene, size }: RenderState): void => {
    if (check?.take !== take.number) check = { take: take.number };
    if (check.isDone || !take.background) return;
    const { x, y, w, h } = boxOnStage(take.background, scene.stage);
    // Half way along the side, then pulled into the canvas: start -100 with length 100 gives -50,
    // which becomes 0.
    const middle = (start: number, length: number, limit: number) =>
      clamp(Math.round(start + Math.max(1, Math.min(length - 2, length / 2))), 0, limit - 1);
    const before = check.sample;
    const sample = context.getImageData(middle(x, w, size.width), middle(y, h, size.height), 1, 1).data;
    check = { take: take.number, sample, isDone: !!before };
    if (!before) return;
    const hasChanged = [0, 1, 2].some((channel) => sample[channel] !== before[channel]);
    log(`continuous background during fade: alpha=${sample[3]} (expect 255) changedBetweenFrames=${hasChanged}`);
  };
};
