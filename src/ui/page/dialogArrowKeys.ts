import { isVisible, topmostDialog } from './modalDialogs';
import { once } from './once';

/** Controls that use the arrow keys themselves. */
const USES_ARROWS = [
  'input:not([type="checkbox"], [type="radio"], [type="button"], [type="submit"])',
  'textarea',
  'select',
  '[contenteditable]:not([contenteditable="false"])',
  ...['slider', 'listbox', 'tablist', 'menu', 'radiogroup'].map((role) => `[role="${role}"]`),
].join();

/** Looks only at the accessible name and the class: a button with the visible word "Close" is a normal answer. */
const isCloseButton = (button: HTMLElement) =>
  /\bclose\b/.test(`${button.getAttribute('aria-label') ?? ''} ${button.className}`.toLowerCase());

const footerButtons = (dialog: HTMLElement) => {
  const buttons = [...dialog.querySelectorAll<HTMLElement>('button:not(:disabled)')].filter(
    (button) => isVisible(button) && !isCloseButton(button),
  );
  const foot = buttons.at(-1)?.parentElement;
  return buttons.filter((button) => button.parentElement === foot);
};

/** The left and right arrow keys move between the two or three buttons in the foot of a dialog. */
export const moveFocusAmongDialogButtons = (event: KeyboardEvent) => {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (!step || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || event.isComposing) return;
  const dialog = topmostDialog();
  if (!dialog) return;

  const focused = document.activeElement;
  const isInside = focused !== null && focused !== dialog && dialog.contains(focused);
  // The focus may be in a notice or menu beside the dialog, which has its own keys.
  const isElsewhere = !isInside && focused !== null && focused !== dialog && focused !== document.body;
  if (isElsewhere || focused?.closest(USES_ARROWS)) return;

  const buttons = footerButtons(dialog);
  if (buttons.length < 2 || buttons.length > 3) return;
  const current = buttons.indexOf(focused as HTMLElement);
  if (isInside && current < 0) return;

  const next = isInside ? Math.min(Math.max(current + step, 0), buttons.length - 1) : step > 0 ? buttons.length - 1 : 0;
  event.preventDefault();
  event.stopPropagation();
  buttons[next]?.focus({ preventScroll: true });
};

/** `capture`, so that no handler of the page below gets the arrow keys first. */
export const installDialogArrowKeys = once(() =>
  window.addEventListener('keydown', moveFocusAmongDialogButtons, { capture: true }),
);
