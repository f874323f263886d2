export const MODAL_DIALOG = '[role="dialog"][aria-modal="true"], [role="alertdialog"]';

export const isVisible = (element: HTMLElement) =>
  !element.hidden && !element.closest('[aria-hidden="true"]') && element.getClientRects().length > 0;

/** Dialogs are added at the end of the page, so the last visible one is on top. */
export const topmostDialog = () => [...document.querySelectorAll<HTMLElement>(MODAL_DIALOG)].findLast(isVisible);
