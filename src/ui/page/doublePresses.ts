import { once } from './once';

/**
 * Ignores the second press of a double click if it would reach another button. This happens when the first press has
 * closed or removed something. `data-press-once` also protects the buttons inside it from their own second press. They
 * lose the focus after a click: otherwise the space bar would press TAKE or a mute again, half an hour later.
 */
export const installDoublePressGuard = once(() => {
  let pressed: Element | null = null;
  const guard = (event: MouseEvent) => {
    const button = event.target instanceof Element ? event.target.closest('button, a') : null;
    const isPressedOnce = button?.closest('[data-press-once]') != null;
    // `detail` counts the clicks at the same place, even on different elements. It is 0 for a press by key.
    if (event.detail > 0 && isPressedOnce && button instanceof HTMLElement) button.blur();
    if (event.detail > 1 && button && (button !== pressed || isPressedOnce)) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.detail > 0) pressed = button;
  };
  window.addEventListener('click', guard, { capture: true });
  // Otherwise a held Enter key would press its button thirty times a second.
  const pressOnce = (event: KeyboardEvent) => {
    if (event.repeat && event.key === 'Enter' && event.target instanceof HTMLButtonElement) event.preventDefault();
  };
  window.addEventListener('keydown', pressOnce, { capture: true });
});
