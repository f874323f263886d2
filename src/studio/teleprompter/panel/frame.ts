/*
 * Loads, limits and stores the rectangle of the panel. Stored values are treated as unknown: each
 * unusable number is replaced on its own, and the result is then fitted to the current window,
 * which may be smaller than the earlier one.
 */
import { fieldsOf } from '../../../../bridge/reading';
import { clamp, finiteOr } from '../../composition';

export type TeleprompterFrame = { x: number; y: number; width: number; height: number };
type Size = { width: number; height: number };

const KEY = 'varnelo-teleprompter-frame-v1';
const USUAL: Size = { width: 620, height: 460 };
const LEAST: Size = { width: 360, height: 280 };
const EDGE = 8;

/** Keeps the panel inside the window, and large enough for its controls. */
export const clampTeleprompterFrame = (frame: TeleprompterFrame, window: Size): TeleprompterFrame => {
  // The size comes first, because the room for the position depends on it. In a window 1000 wide,
  // the width can reach 984, and a panel of 620 can have its left edge from 8 to 372.
  const width = clamp(frame.width, LEAST.width, window.width - 2 * EDGE);
  const height = clamp(frame.height, LEAST.height, window.height - 2 * EDGE);
  return {
    x: clamp(frame.x, EDGE, window.width - width - EDGE),
    y: clamp(frame.y, EDGE, window.height - height - EDGE),
    width,
    height,
  };
};

const read = (storage: Pick<Storage, 'getItem'>): Record<string, unknown> => {
  try {
    return fieldsOf(JSON.parse(storage.getItem(KEY) ?? '{}'));
  } catch {
    return {};
  }
};

export const loadTeleprompterFrame = (storage: Pick<Storage, 'getItem'>, window: Size): TeleprompterFrame => {
  const { x, y, width: storedWidth, height: storedHeight } = read(storage);
  // A width of zero is replaced as well as a missing one. With nothing stored and a window of 1280
  // by 800, the panel gets 620 by 460 and is centered at 330, 170.
  const width = finiteOr(storedWidth, 0) || USUAL.width;
  const height = finiteOr(storedHeight, 0) || USUAL.height;
  return clampTeleprompterFrame(
    {
      x: finiteOr(x, Math.max(16, Math.round((window.width - width) / 2))),
      y: finiteOr(y, Math.max(72, Math.round((window.height - height) / 2))),
      width,
      height,
    },
    window,
  );
};

export const storeTeleprompterFrame = (storage: Pick<Storage, 'setItem'>, frame: TeleprompterFrame): void => {
  try {
    storage.setItem(KEY, JSON.stringify(frame));
  } catch {
    // The panel then opens at its earlier place.
  }
};
