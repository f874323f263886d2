/*
 * Runs the page-wide installers one after another and hands back nothing to undo them.
 */
import { offerEmoji } from '../../emojiFont';
import { installDialogArrowKeys } from './dialogArrowKeys';
import { installDialogDrag } from './dialogDrag';
import { installDoublePressGuard } from './doublePresses';
import { installFocusKeeper } from './focusKeeper';
import { installIconTooltips } from './iconTooltips';

/** Call this once in every page and window. */
export const installPageBehaviour = () => {
  offerEmoji(document.fonts);
  installDialogArrowKeys();
  installDialogDrag();
  installDoublePressGuard();
  // Wrapped in `once`, like the tooltips below, so calling it again adds no second set of
  // listeners.
  installFocusKeeper();
  installIconTooltips();
};
