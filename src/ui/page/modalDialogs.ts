export const MODAL_DIALOG = '[role="dialog"][aria-modal="true"], [role="alertdialog"]';

export const isVisible = (element: HTMLElement) =>
  !element.hidden && !element.closest('[aria-hidden="true"]') && element.getClientRects().length > 0;

/** Dialogs are added to the end of the page, so the last visible one lies on top. */
export const topmostDialog = () => [...document.querySelectorAll<HTMLElement>(MODAL_DIALOG)].findLast(isVisible);

/** Whether a dialog or a menu lies over it. */
export const isCovered = (element: HTMLElement): boolean =>
  topmostDialog()?.contains(element) === false || document.querySelector('.menu') !== null;
