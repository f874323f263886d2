import { type FocusPlace, focusPlace, placeOf, watchInputDevice } from './focusPlace';
import { once } from './once';

/** These return the focus themselves when they close. */
const LAYERS = '[role="dialog"], [role="alertdialog"], [role="menu"]';

/**
 * If the focused element is removed, moves the focus to the element that takes its place. Otherwise the browser would
 * start again at the top of the page.
 */
export const installFocusKeeper = once(() => {
  watchInputDevice();
  let place: FocusPlace = [];

  document.addEventListener('focusin', ({ target }) => {
    place = placeOf(target as Element);
  });
  document.addEventListener('focusout', ({ target }) =>
    queueMicrotask(() => {
      // The operator clicked on an empty place, so nothing should get the focus back.
      if ((target as Element).isConnected && document.activeElement === document.body) place = [];
    }),
  );
  new MutationObserver(() => {
    if (document.activeElement !== document.body || place[0]?.element.isConnected !== false) return;
    const isLayer = place.some(({ element }) => !element.isConnected && element.matches(LAYERS));
    if (!isLayer) focusPlace(place);
  }).observe(document.body, { childList: true, subtree: true });
});
