import { solidSize } from './crop';
import type { Box, Size } from './frame';
import { clamp, finiteOr } from './values';

type Position = { x: number; y: number };
/** A box snaps when it is this close, as a fraction of the frame's side. */
export const SNAP_FRACTION = 0.012;

type SnapOptions = { snap?: boolean; tolerance?: number };

/** A layer may be parked off the frame, but no further than half a frame beyond its edge. */
const parked = (position: number, size: number, frameSize: number): number =>
  clamp(position, -(size + frameSize * 0.5), frameSize * 1.5);

const snapped = (position: number, size: number, frameSize: number, tolerance: number): number | undefined => {
  let nearest: number | undefined;
  for (const candidate of [(frameSize - size) / 2, 0, frameSize - size]) {
    const distance = Math.abs(candidate - position);
    if (distance > frameSize * tolerance) continue;
    if (nearest === undefined || distance < Math.abs(nearest - position)) nearest = candidate;
  }
  return nearest;
};

/** Moves a box to the middle or an edge of the frame when it is near. */
export const snapBoxPosition = (box: Box, frame: Size, { snap = true, tolerance }: SnapOptions = {}): Position => {
  const { width, height } = solidSize(frame);
  const reach = Math.max(0, finiteOr(tolerance, SNAP_FRACTION));
  const settle = (position: number, boxSize: number, frameSize: number) => {
    const start = finiteOr(position, 0);
    const size = Math.max(0, finiteOr(boxSize, 0));
    return (snap ? snapped(start, size, frameSize, reach) : undefined) ?? parked(start, size, frameSize);
  };
  return { x: settle(box.x, box.w, width), y: settle(box.y, box.h, height) };
};

/** A box that is larger than the frame is centred on it. */
export const clampBoxToFrame = (box: Box, frame: Size): Position => {
  const hold = (position: number, size: number, frameSize: number) =>
    size > frameSize ? (frameSize - size) / 2 : clamp(position, 0, frameSize - size);
  return { x: hold(box.x, box.w, frame.width), y: hold(box.y, box.h, frame.height) };
};

const LEAST_PAGE_SIDE = 40;

/** A web page stays whole inside the frame, on whole units. */
export const clampWebBox = ({ x, y, w, h }: Box, frame: Size): Box => {
  const hold = (position: number, size: number, frameSize: number) => {
    const room = Math.max(LEAST_PAGE_SIDE, frameSize);
    const side = clamp(Math.round(size), LEAST_PAGE_SIDE, room);
    return [Math.round(clamp(position, 0, room - side)), side] as const;
  };
  const [left, width] = hold(x, w, frame.width);
  const [top, height] = hold(y, h, frame.height);
  return { x: left, y: top, w: width, h: height };
};

/** The parts of a box that lie outside the frame; the corners belong to the strips at the sides. */
export const offFrameRegions = (box: Box, frame: Size): Box[] => {
  const { x, y, w, h } = box;
  if (!(w > 0 && h > 0)) return [];
  const right = x + w;
  const bottom = y + h;
  const inLeft = Math.max(x, 0);
  const inWidth = Math.min(right, frame.width) - inLeft;
  const regions: Box[] = [
    { x, y, w: Math.min(right, 0) - x, h },
    { x: Math.max(x, frame.width), y, w: right - Math.max(x, frame.width), h },
    { x: inLeft, y, w: inWidth, h: Math.min(bottom, 0) - y },
    { x: inLeft, y: Math.max(y, frame.height), w: inWidth, h: bottom - Math.max(y, frame.height) },
  ];
  return regions.filter((region) => region.w > 0.5 && region.h > 0.5);
};

export const ratioOf = (width: unknown, height: unknown): number | undefined => {
  const ratio = finiteOr(width, 0) / finiteOr(height, 0);
  return finiteOr(width, 0) > 0 && finiteOr(height, 0) > 0 ? ratio : undefined;
};

export const isSameBox = (a: Box, b: Box): boolean =>
  (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs(a[side] - b[side]) < 1);
