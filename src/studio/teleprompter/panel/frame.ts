import { isRecord } from '../../../../bridge/reading';

export type TeleprompterFrame = { x: number; y: number; width: number; height: number };
type Size = { width: number; height: number };

const KEY = 'varnelo-teleprompter-frame-v1';
const USUAL: Size = { width: 620, height: 460 };
const LEAST: Size = { width: 360, height: 280 };
const EDGE = 8;

const within = (value: number, least: number, most: number) => Math.min(Math.max(least, value), Math.max(least, most));

/** Keeps the panel inside the window, and large enough for its controls. */
export const clampTeleprompterFrame = (frame: TeleprompterFrame, window: Size): TeleprompterFrame => {
  const width = within(frame.width, LEAST.width, window.width - 2 * EDGE);
  const height = within(frame.height, LEAST.height, window.height - 2 * EDGE);
  return {
    x: within(frame.x, EDGE, window.width - width - EDGE),
    y: within(frame.y, EDGE, window.height - height - EDGE),
    width,
    height,
  };
};

const read = (storage: Pick<Storage, 'getItem'>): Record<string, unknown> => {
  try {
    const value: unknown = JSON.parse(storage.getItem(KEY) ?? '{}');
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
};
const finite = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

export const loadTeleprompterFrame = (storage: Pick<Storage, 'getItem'>, window: Size): TeleprompterFrame => {
  const { x, y, width: storedWidth, height: storedHeight } = read(storage);
  const width = finite(storedWidth) && storedWidth !== 0 ? storedWidth : USUAL.width;
  const height = finite(storedHeight) && storedHeight !== 0 ? storedHeight : USUAL.height;
  return clampTeleprompterFrame(
    {
      x: finite(x) ? x : Math.max(16, Math.round((window.width - width) / 2)),
      y: finite(y) ? y : Math.max(72, Math.round((window.height - height) / 2)),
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
