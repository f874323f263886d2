import { type FocusPlace, focusPlace, placeOf, watchTheHand } from './focusPlace';
import { once } from './once';

/** These give the focus back themselves when they close. */
const LAYERS = '[role="dialog"], [role="alertdialog"], [role="menu"]';

/**
 * What goes while it has the focus hands it on to what comes into its place. Otherwise the keyboard would begin anew at
 * the top of the page, as after the only button of an empty list.
 */
export const installFocusKeeper = once(() => {
  watchTheHand();
  let place: FocusPlace = [];

  document.addEventListener('focusin', ({ target }) => {
    place = placeOf(target as Element);
  });
  document.addEventListener('focusout', ({ target }) =>
    queueMicrotask(() => {
      // A press beside everything takes the focus away for good.
      if ((target as Element).isConnected && document.activeElement === document.body) place = [];
    }),
  );
  new MutationObserver(() => {
    if (document.activeElement !== document.body || place[0]?.element.isConnected !== false) return;
    const isLayer = place.some(({ element }) => !element.isConnected && element.matches(LAYERS));
    if (!isLayer) focusPlace(place);
  }).observe(document.body, { childList: true, subtree: true });
});
