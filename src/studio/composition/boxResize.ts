/*
 * Calculates the box that results from dragging one of its eight handles. The size is settled
 * first, either with a locked shape or with free sides, and the position is then derived from it
 * so that the opposite edge or the middle stays in place. Limits of the frame apply to both steps
 * unless the caller turns them off.
 */
import type { Box, Size } from './frame';
import { clamp } from './values';

export type ResizeHandle = 'n' | 's' | 'e' | 'w' | 'ne' | 'nw' | 'se' | 'sw';

export type Resize = {
  handle: ResizeHandle;
  box: Box;
  /**
   * The whole distance from `box`, not the step since the last movement: adding it to a box that
   * was already resized would count it twice. For a rotated box it runs along the box's own axes.
   */
  dx: number;
  dy: number;
  frame: Size;
  minWidth: number;
  minHeight: number;
  /** Width by height; 0 or less leaves the shape free. */
  aspect: number;
  /** Off for a rotated box: its own axes do not follow the frame's edges. */
  clampToFrame?: boolean;
};

/**
 * The largest size allowed, without regard to position; both are infinite when the frame does not
 * limit the box.
 */
type Limits = { width: number; height: number };

/** The minimum height takes precedence over the aspect; the maximum height does not. */
const sizeFromWidth = (wanted: number, limits: Limits, { minWidth, minHeight, aspect }: Resize): Size => {
  const width = clamp(wanted, minWidth, limits.width);
  const height = Math.max(minHeight, width / aspect);
  return height > limits.height ? { width: limits.height * aspect, height: limits.height } : { width, height };
};

const sizeFromHeight = (wanted: number, limits: Limits, { minWidth, minHeight, aspect }: Resize): Size => {
  const height = clamp(wanted, minHeight, limits.height);
  const width = Math.max(minWidth, height * aspect);
  return width > limits.width ? { width: limits.width, height: limits.width / aspect } : { width, height };
};

const lockedSize = (resize: Resize, limits: Limits): Size => {
  const { handle, box, dx, dy, aspect } = resize;
  const width = handle.includes('e') ? box.w + dx : box.w - dx;
  const height = handle.includes('s') ? box.h + dy : box.h - dy;
  if (handle === 'e' || handle === 'w') return sizeFromWidth(width, limits, resize);
  if (handle === 'n' || handle === 's') return sizeFromHeight(height, limits, resize);
  // The side that asks for the larger box leads. Pulling the north-west corner of a 320 x 180 box
  // by dx = -32 asks for 352 x 180; 352 / (16 / 9) = 198 is more than 180, so the result is 352 x
  // 198.
  const isWidthLeading = Math.abs(width / aspect) > Math.abs(height);
  return sizeFromWidth(Math.abs(isWidthLeading ? width : height * aspect), limits, resize);
};

const freeSize = ({ handle, box, dx, dy, frame, minWidth, minHeight }: Resize, isClamped: boolean): Size => {
  // The room is measured from the edge that stays in place: a box from 100 to 420 can grow to the
  // left until it is 420 wide.
  const limit = (most: number) => (isClamped ? most : Number.POSITIVE_INFINITY);
  let { w: width, h: height } = box;
  if (handle.includes('e')) width = clamp(box.w + dx, minWidth, limit(frame.width - box.x));
  if (handle.includes('w')) width = clamp(box.w - dx, minWidth, limit(box.x + box.w));
  if (handle.includes('s')) height = clamp(box.h + dy, minHeight, limit(frame.height - box.y));
  if (handle.includes('n')) height = clamp(box.h - dy, minHeight, limit(box.y + box.h));
  return { width, height };
};

/** The new start of a side, so that the opposite edge, or else the middle, stays in place. */
const startOf = (start: number, oldSize: number, size: number, moves: 'start' | 'end' | 'both'): number => {
  if (moves === 'end') return start;
  return moves === 'start' ? start + oldSize - size : start + (oldSize - size) / 2;
};

export const resizeBoxByHandle = (resize: Resize): Box => {
  const { handle, box, frame, aspect, clampToFrame = true } = resize;
  const unlimited = { width: Number.POSITIVE_INFINITY, height: Number.POSITIVE_INFINITY };
  const { width, height } =
    aspect > 0 ? lockedSize(resize, clampToFrame ? frame : unlimited) : freeSize(resize, clampToFrame);
  const across = handle.includes('w') ? 'start' : handle.includes('e') ? 'end' : 'both';
  const down = handle.includes('n') ? 'start' : handle.includes('s') ? 'end' : 'both';
  const x = startOf(box.x, box.w, width, across);
  const y = startOf(box.y, box.h, height, down);
  if (!clampToFrame) return { x, y, w: width, h: height };
  // A locked size is limited by the frame's size alone, so the box can still stick out at its old
  // position. A box at x = 100 that grew to 960 wide in a frame of 960 is moved to 0, even though
  // its fixed edge then moves.
  return { x: clamp(x, 0, frame.width - width), y: clamp(y, 0, frame.height - height), w: width, h: height };
};
