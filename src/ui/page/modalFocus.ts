import { type RefObject, useEffect } from 'react';
import { focusableIn } from './focusPlace';
import { useFocusReturn } from './focusReturn';

/** Open dialogs, newest last. Only the newest one keeps the focus inside. */
const openDialogs: HTMLElement[] = [];

const keepTabInside = (event: KeyboardEvent) => {
  const dialog = openDialogs.at(-1);
  if (event.key !== 'Tab' || event.defaultPrevented || !dialog) return;
  const elements = focusableIn(dialog);
  const [edge, otherEdge] = event.shiftKey ? [elements.at(0), elements.at(-1)] : [elements.at(-1), elements.at(0)];
  const focused = document.activeElement;
  if (focused && focused !== dialog && focused !== edge && dialog.contains(focused)) return;
  event.preventDefault();
  (otherEdge ?? dialog).focus();
};

/**
 * Keeps the focus inside a dialog. At first, the element with `data-first-focus` gets it, or else the dialog itself.
 */
export const useModalFocus = (dialog: RefObject<HTMLElement | null>) => {
  useFocusReturn(dialog);

  useEffect(() => {
    const element = dialog.current;
    if (!element) return;
    if (openDialogs.length === 0) document.addEventListener('keydown', keepTabInside);
    openDialogs.push(element);

    const frame = requestAnimationFrame(() => {
      if (element.contains(document.activeElement)) return;
      (element.querySelector<HTMLElement>('[data-first-focus]') ?? element).focus({ preventScroll: true });
    });

    return () => {
      cancelAnimationFrame(frame);
      openDialogs.splice(openDialogs.indexOf(element), 1);
      if (openDialogs.length === 0) document.removeEventListener('keydown', keepTabInside);
    };
  }, [dialog]);
};
