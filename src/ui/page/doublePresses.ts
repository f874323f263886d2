import { once } from './once';

/**
 * A double press presses one thing. What the first press has closed, folded or removed leaves its place to another
 * button, and the second one was never meant for that. A button that would undo its own work says `data-press-once`.
 */
export const installDoublePressGuard = once(() => {
  let pressed: Element | null = null;
  const guard = (event: MouseEvent) => {
    const button = event.target instanceof Element ? event.target.closest('button, a') : null;
    // The browser counts presses by their place and time, whatever lies there. A key's press counts as none.
    if (event.detail > 1 && button && (button !== pressed || button.hasAttribute('data-press-once'))) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.detail > 0) pressed = button;
  };
  window.addEventListener('click', guard, { capture: true });
  // A key that is held down would press its button thirty times a second.
  const pressOnce = (event: KeyboardEvent) => {
    if (event.repeat && event.key === 'Enter' && event.target instanceof HTMLButtonElement) event.preventDefault();
  };
  window.addEventListener('keydown', pressOnce, { capture: true });
});
