import type { Box, Size } from '../../composition';

/** The smallest box around everything that is not completely transparent. */
export const seenPart = (words: Uint32Array, { width, height }: Size): Box | undefined => {
  let left = width;
  let right = -1;
  let top = -1;
  let bottom = -1;
  for (let y = 0; y < height; y += 1) {
    const row = y * width;
    let first = 0;
    while (first < width && words[row + first] === 0) first += 1;
    if (first === width) continue;
    let last = width - 1;
    while (last > right && words[row + last] === 0) last -= 1;
    if (top < 0) top = y;
    bottom = y;
    left = Math.min(left, first);
    right = Math.max(right, last);
  }
  return top < 0 ? undefined : { x: left, y: top, w: right - left + 1, h: bottom - top + 1 };
};

/** The part's size changes only in these steps: each new size allocates memory at every stage. */
const GRID = 32;
const REMEMBERED_MS = 1000;

const around = (one: Box | undefined, other: Box | undefined): Box | undefined => {
  if (!one || !other) return one ?? other;
  const x = Math.min(one.x, other.x);
  const y = Math.min(one.y, other.y);
  return { x, y, w: Math.max(one.x + one.w, other.x + other.w) - x, h: Math.max(one.y + one.h, other.y + other.h) - y };
};

/**
 * Returns a part that contains everything seen in the last moments, so it stays the same while something moves in it.
 */
export const createSteadyPart = () => {
  let before: Box | undefined;
  let now: Box | undefined;
  let startedAtMs = Number.NEGATIVE_INFINITY;
  return (seen: Box | undefined, { width, height }: Size, atMs: number): Box => {
    if (atMs - startedAtMs > REMEMBERED_MS) {
      before = atMs - startedAtMs > 2 * REMEMBERED_MS ? undefined : now;
      now = undefined;
      startedAtMs = atMs;
    }
    now = around(now, seen);
    const { x, y, w, h } = around(before, now) ?? { x: 0, y: 0, w: 1, h: 1 };
    const left = x - (x % GRID);
    const top = y - (y % GRID);
    const right = Math.ceil((x + w) / GRID) * GRID;
    const bottom = Math.ceil((y + h) / GRID) * GRID;
    return { x: left, y: top, w: Math.min(width, right) - left, h: Math.min(height, bottom) - top };
  };
};

/**
 * Copies a part out of a picture, as red, green, blue and alpha. Unless `isExact`, the colours are premultiplied by
 * alpha, and this reverses that: drawn as they are, every soft edge would have a dark rim.
 */
export const copyStraight = (
  words: Uint32Array,
  width: number,
  part: Box,
  copy: Uint32Array,
  isExact: boolean,
): void => {
  let to = 0;
  for (let y = part.y; y < part.y + part.h; y += 1) {
    const row = y * width;
    for (let at = row + part.x; at < row + part.x + part.w; at += 1, to += 1) {
      const word = words[at] as number;
      const alpha = word >>> 24;
      if (alpha === 0) {
        copy[to] = 0;
        continue;
      }
      let red = (word >>> 16) & 255;
      let green = (word >>> 8) & 255;
      let blue = word & 255;
      if (alpha < 255 && !isExact) {
        const strength = 255 / alpha;
        red = Math.min(255, Math.round(red * strength));
        green = Math.min(255, Math.round(green * strength));
        blue = Math.min(255, Math.round(blue * strength));
      }
      copy[to] = (alpha << 24) | (blue << 16) | (green << 8) | red;
    }
  }
};
