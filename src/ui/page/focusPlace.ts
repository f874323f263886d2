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

/** What the Tab key reaches: the element itself, and what is inside. */
export const focusableIn = (element: Element): HTMLElement[] =>
  [element, ...element.querySelectorAll(FOCUSABLE)].filter(isReached);

/** An element and all that is around it, the innermost first, each with its number among its neighbours. */
export type FocusPlace = readonly { element: Element; number: number }[];

export const placeOf = (element: Element | null): FocusPlace => {
  const place = [];
  for (let at = element; at?.parentElement && at !== document.body; at = at.parentElement)
    place.push({ element: at, number: [...at.parentElement.children].indexOf(at) });
  return place;
};

let isAtKeyboard = false;
export const watchTheHand = once(() => {
  for (const type of ['keydown', 'pointerdown'])
    window.addEventListener(type, () => (isAtKeyboard = type === 'keydown'), { capture: true });
});

const takesFocus = (element: HTMLElement): boolean => {
  element.focus({ preventScroll: true });
  return document.activeElement === element;
};

/**
 * Gives the focus to the element again. When that has gone, the keyboard goes on at what came into its place, or around
 * it. A hand at the mouse looks for no neighbour there, and would press it with the next Enter.
 */
export const focusPlace = (place: FocusPlace): void => {
  const [own, ...around] = place;
  if (own?.element instanceof HTMLElement && own.element.isConnected && takesFocus(own.element)) return;
  if (!isAtKeyboard) return;
  for (const [level, { element }] of around.entries()) {
    if (!element.isConnected) continue;
    const { number = 0 } = place[level] ?? {};
    const near = [element.children[number], element.children[number - 1], element];
    const found = near.flatMap((inner) => (inner ? focusableIn(inner) : []));
    // What is typed next was not meant for a field or a fader.
    if (found.filter((inner) => inner.matches('button, a')).some(takesFocus)) return;
  }
};
