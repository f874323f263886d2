import { once } from './once';

const FOCUSABLE = [
  'a[href]',
  'button:not(:disabled)',
  'input:not(:disabled)',
  'select:not(:disabled)',
  'textarea:not(:disabled)',
  '[tabindex]',
].join();

const isReached = (element: Element): element is HTMLElement =>
  element instanceof HTMLElement &&
  element.matches(FOCUSABLE) &&
  element.tabIndex >= 0 &&
  !element.closest('[aria-hidden="true"]') &&
  element.getClientRects().length > 0;

/** The elements that Tab can reach: the element itself and those inside it. */
export const focusableIn = (element: Element): HTMLElement[] =>
  [element, ...element.querySelectorAll(FOCUSABLE)].filter(isReached);

/** An element and its ancestors, innermost first, each with its index in its parent. */
export type FocusPlace = readonly { element: Element; number: number }[];

export const placeOf = (element: Element | null): FocusPlace => {
  const place = [];
  for (let at = element; at?.parentElement && at !== document.body; at = at.parentElement)
    place.push({ element: at, number: [...at.parentElement.children].indexOf(at) });
  return place;
};

let isUsingKeyboard = false;
export const watchInputDevice = once(() => {
  for (const type of ['keydown', 'pointerdown'])
    window.addEventListener(type, () => (isUsingKeyboard = type === 'keydown'), { capture: true });
});

export const isKeyboardInUse = () => isUsingKeyboard;

const takesFocus = (element: HTMLElement): boolean => {
  element.focus({ preventScroll: true });
  return document.activeElement === element;
};

/**
 * Focuses an element again. If it is gone, focuses the nearest button in its place, but only for somebody who uses the
 * keyboard: with the mouse, the next Enter would press that button by accident.
 */
export const focusPlace = (place: FocusPlace): void => {
  const [own, ...around] = place;
  if (own?.element instanceof HTMLElement && own.element.isConnected && takesFocus(own.element)) return;
  if (!isUsingKeyboard) return;
  for (const [level, { element }] of around.entries()) {
    if (!element.isConnected) continue;
    const { number = 0 } = place[level] ?? {};
    const near = [element.children[number], element.children[number - 1], element];
    const found = near.flatMap((inner) => (inner ? focusableIn(inner) : []));
    // Only buttons and links, so that the next typed keys do not change a field or a fader. A second Enter must not
    // switch a key either, which may put a whole group on air.
    if (found.filter((inner) => inner.matches('button:not(.key), a')).some(takesFocus)) return;
  }
};
