import type { StudioWindow } from '../../shell/index';
import type { PlacedWindow } from './windowPlacement';

const WITHIN_MS = 1000;
const MOST_ATTEMPTS = 3;

const until = (window: StudioWindow, isThere: () => boolean) =>
  new Promise<void>((resolve) => {
    if (isThere()) return resolve();
    const end = () => {
      clearTimeout(waiting);
      stop();
      resolve();
    };
    const waiting = setTimeout(end, WITHIN_MS).unref();
    const stop = window.onBoundsChanged(() => isThere() && end());
  });

const isSame = (one: PlacedWindow['bounds'], other: PlacedWindow['bounds']) =>
  one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height;

const isOver = (area: PlacedWindow['bounds'], { x, y, width, height }: PlacedWindow['bounds']) =>
  x + width / 2 >= area.x &&
  x + width / 2 < area.x + area.width &&
  y + height / 2 >= area.y &&
  y + height / 2 < area.y + area.height;

type Wanted = Pick<PlacedWindow, 'bounds' | 'mode'> & {
  /** The area of the display that the window is to be on. */
  display: PlacedWindow['bounds'];
  /** False once the window is to go somewhere else. */
  isWanted: () => boolean;
};

/** Moves a window, even if it fills a display. For that, the window manager must first restore it. */
export const moveWindow = async (window: StudioWindow, { bounds, mode, display, isWanted }: Wanted) => {
  const isFilled = () => window.isFullScreen() || window.isMaximized();
  // A window that fills a display may be on another display than its normal bounds.
  const isMoved = !isSame(bounds, window.normalBounds()) || (isFilled() && !isOver(display, window.bounds()));
  if (isFilled() && (isMoved || mode === 'windowed')) {
    window.restore();
    await until(window, () => !isFilled());
  }
  // A window manager that has not noticed a new display yet keeps the window on the old one, so it is asked again. On
  // the right display, the window may be elsewhere because the operator has moved it meanwhile.
  for (let attempt = 1; isMoved && isWanted() && attempt <= MOST_ATTEMPTS; attempt += 1) {
    window.setBounds(bounds);
    await until(window, () => isSame(bounds, window.bounds()));
    if (isOver(display, window.bounds())) break;
  }
  if (mode === 'fullscreen' && isWanted() && !window.isFullScreen()) {
    window.setFullScreen(true);
    await until(window, window.isFullScreen);
  }
};
