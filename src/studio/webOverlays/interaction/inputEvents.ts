/*
 * Turns the operator's mouse, wheel and key events into plain records for an overlay's page.
 * Points are first mapped from the shown picture to page pixels, and the mouse and wheel records
 * take such a point as given. The functions keep no state.
 */
import type {
  WebOverlayKeyEvent,
  WebOverlayMouseEvent,
  WebOverlayWheelEvent,
} from '../../../../bridge/media/webOverlay';
import { type Crop, clamp, fitCroppedSource, type Size } from '../../composition';

/** Converts mouse and key events into the records that an overlay's page gets. */

type Point = { x: number; y: number };
type Held = { shiftKey: boolean; ctrlKey: boolean; altKey: boolean; metaKey: boolean };

const modifiersOf = ({ shiftKey, ctrlKey, altKey, metaKey }: Held): string[] =>
  Object.entries({ shift: shiftKey, control: ctrlKey, alt: altKey, meta: metaKey }).flatMap(([name, isHeld]) =>
    isHeld ? [name] : [],
  );

/** `shown` is the size of the element that shows the page, cropped or whole. */
export const mapPointToPage = (point: Point, shown: Size, page: Size & { crop?: Crop }): Point => {
  // The least size of 1 keeps the divisions below from dividing by zero when the element has no
  // size yet.
  const { source, destination } = fitCroppedSource({
    crop: page.crop,
    sourceWidth: page.width,
    sourceHeight: page.height,
    destination: { x: 0, y: 0, w: Math.max(1, shown.width), h: Math.max(1, shown.height) },
    fit: 'contain',
  });
  // With a picture 960 wide that shows 1920 page pixels from 0, a point at 480 gives 480 * 1920 /
  // 960 = 960.
  const x = source.x + ((point.x - destination.x) * source.w) / destination.w;
  const y = source.y + ((point.y - destination.y) * source.h) / destination.h;
  // A point beside the picture moves to the page's edge: -5 becomes 0.
  return { x: Math.round(clamp(x, 0, page.width)), y: Math.round(clamp(y, 0, page.height)) };
};

/**
 * The order is that of `MouseEvent.button`: 0, 1, 2. Other numbers count as left.
 */
const BUTTONS = ['left', 'middle', 'right'] as const;

export const toOverlayMouseEvent = (
  type: WebOverlayMouseEvent['type'],
  point: Point,
  event: Held & { button: number; detail: number },
): WebOverlayMouseEvent => ({
  type,
  ...point,
  modifiers: modifiersOf(event),
  ...((type === 'mouseDown' || type === 'mouseUp') && {
    button: BUTTONS[event.button] ?? 'left',
    clickCount: Math.max(1, event.detail),
  }),
});

/** In the records, scrolling up is positive. */
const reversed = (delta: number): number => -Math.round(delta) || 0;

/**
 * A `deltaY` of 120 becomes -120. For 0 the negation gives -0, which `reversed` turns into plain
 * 0.
 */
export const toOverlayWheelEvent = (
  point: Point,
  event: Held & { deltaX: number; deltaY: number },
): WebOverlayWheelEvent => ({
  type: 'mouseWheel',
  ...point,
  deltaX: reversed(event.deltaX),
  deltaY: reversed(event.deltaY),
  canScroll: true,
  modifiers: modifiersOf(event),
});

const KEY_NAMES: Record<string, string> = {
  ' ': 'Space',
  Spacebar: 'Space',
  Esc: 'Escape',
  Del: 'Delete',
  Control: 'Ctrl',
  ArrowUp: 'Up',
  ArrowDown: 'Down',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
};

/** The events of one keystroke. A key that writes also sends its character, unless it is part of a shortcut. */
export const toOverlayKeyEvents = (event: Held & { key: string }): WebOverlayKeyEvent[] => {
  const { key, ctrlKey, altKey, metaKey } = event;
  if (!key) return [];
  const modifiers = modifiersOf(event);
  const keyCode = KEY_NAMES[key] ?? key;
  // Spreading counts code points, so an emoji is one character and "Enter" is five. Shift is
  // allowed, since `key` already holds the capital. A space gives keyDown "Space", char " " and
  // keyUp "Space".
  const isWritten = [...key].length === 1 && !ctrlKey && !altKey && !metaKey;
  return [
    { type: 'keyDown', keyCode, modifiers },
    ...(isWritten ? [{ type: 'char' as const, keyCode: key, modifiers }] : []),
    { type: 'keyUp', keyCode, modifiers },
  ];
};
