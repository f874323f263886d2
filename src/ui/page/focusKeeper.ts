import { type FocusPlace, focusPlace, placeOf, watchInputDevice } from './focusPlace';
import { once } from './once';

/** These return the focus themselves when they close. */
const LAYERS = '[role="dialog"], [role="alertdialog"], [role="menu"]';
const NOTICES = '.notices';

/**
 * If the focused element is removed, moves the focus to the element that takes its place. Otherwise the browser would
 * start again at the top of the page.
 */
export const installFocusKeeper = once(() => {
  watchInputDevice();
  let place: FocusPlace = [];

  /** The last place outside the notices. */
  let desk: FocusPlace = [];

  document.addEventListener('focusin', ({ target }) => {
    place = placeOf(target as Element);
    if (!(target as Element).closest(NOTICES)) desk = place;
  });
  document.addEventListener('focusout', ({ target, relatedTarget }) =>
    queueMicrotask(() => {
      // The operator clicked on an empty place or on TAKE, so nothing should get the focus back.
      if (!(target as Element).isConnected || document.activeElement !== document.body) return;
      place = [];
      if (!relatedTarget && !(target as Element).closest(NOTICES)) desk = [];
    }),
  );
  new MutationObserver(() => {
    if (document.activeElement !== document.body || place[0]?.element.isConnected !== false) return;
    const isLayer = place.some(({ element }) => !element.isConnected && element.matches(LAYERS));
    // The key of the next notice must not take a press that was meant for the one that has just gone.
    const isNotice = place.some(({ element }) => element.matches(NOTICES));
    if (!isLayer) focusPlace(isNotice ? desk : place);
  }).observe(document.body, { childList: true, subtree: true });
});
