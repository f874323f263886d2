import { setTimeout as sleep } from 'node:timers/promises';
import type { StudioWindow } from '../../shell/index';
import type { PlacedWindow } from './windowPlacement';

const WITHIN_MS = 1000;

const until = async (window: StudioWindow, isThere: () => boolean) => {
  if (isThere()) return;
  let stop = () => {};
  const there = new Promise<void>((resolve) => {
    stop = window.onBoundsChanged(() => isThere() && resolve());
  });
  await Promise.race([there, sleep(WITHIN_MS, undefined, { ref: false })]);
  stop();
};

const isSame = (one: PlacedWindow['bounds'], other: PlacedWindow['bounds']) =>
  one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height;

/** Also a window that fills a display: the window manager first puts it back where it was, and only then moves it. */
export const moveWindow = async (window: StudioWindow, { bounds, mode }: Pick<PlacedWindow, 'bounds' | 'mode'>) => {
  const isFilled = () => window.isFullScreen() || window.isMaximized();
  const isMoved = !isSame(bounds, window.normalBounds());
  if (isFilled() && (isMoved || mode === 'windowed')) {
    window.restore();
    await until(window, () => !isFilled());
  }
  if (isMoved) {
    window.setBounds(bounds);
    await until(window, () => isSame(bounds, window.bounds()));
  }
  if (mode === 'fullscreen' && !window.isFullScreen()) {
    window.setFullScreen(true);
    await until(window, window.isFullScreen);
  }
};
