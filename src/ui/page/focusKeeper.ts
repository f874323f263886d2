import { type FocusPlace, focusPlace, isKeyboardInUse, placeOf, watchInputDevice } from './focusPlace';
import { once } from './once';

/** These return the focus themselves when they close. */
const LAYERS = '[role="dialog"], [role="alertdialog"], [role="menu"]';
const NOTICES = '.notices';

/**
 * If the focused element is removed, moves the focus to the element that takes its place. Otherwise the browser would
 * start again at the top of the page. Many buttons are disabled while their press is carried out: they get the focus
 * back afterwards.
 */
export const installFocusKeeper = once(() => {
  watchInputDevice();
  let place: FocusPlace = [];

  /** The last place outside the notices. */
  let desk: FocusPlace = [];
  /** Has lost the focus because it was disabled, after a press by keyboard. */
  let disabled: Element | undefined;

  document.addEventListener('focusin', ({ target }) => {
    disabled = undefined;
    place = placeOf(target as Element);
    if (!(target as Element).closest(NOTICES)) desk = place;
  });
  document.addEventListener('focusout', ({ target, relatedTarget }) =>
    queueMicrotask(() => {
      // The operator clicked on an empty place or on TAKE, so nothing should get the focus back.
      if (!(target as Element).isConnected || document.activeElement !== document.body) return;
      if ((target as Element).matches(':disabled') && isKeyboardInUse()) {
        disabled = target as Element;
        return;
      }
      place = [];
      // With Tab, the way to the notices may lead around the end of the page.
      if (!relatedTarget && !(target as Element).closest(NOTICES) && !isKeyboardInUse()) desk = [];
    }),
  );
  new MutationObserver(() => {
    if (document.activeElement !== document.body) return;
    if (disabled?.isConnected && !disabled.matches(':disabled')) {
      disabled = undefined;
      if (isKeyboardInUse()) focusPlace(place);
    }
    if (place[0]?.element.isConnected !== false) return;
    // The key of the next notice must not take a press that was meant for the one that has just gone.
    if (place.some(({ element }) => element.matches(NOTICES))) return focusPlace(desk);
    if (!place.some(({ element }) => !element.isConnected && element.matches(LAYERS))) focusPlace(place);
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] });
});
