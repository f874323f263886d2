import { isBlockedProductionShortcut } from '../windows/appShortcutPolicy';

/** The `keyCode` of plus and minus, by which the browser zooms. They are on other keys in each keyboard layout. */
const ZOOM_KEY_CODES = [187, 189];

export const swallowShortcuts = (platform: string): void => {
  window.addEventListener(
    'keydown',
    (event) => {
      const { type, key, code, keyCode, ctrlKey: control, metaKey: meta, altKey: alt, shiftKey: shift } = event;
      const isBlocked = isBlockedProductionShortcut({ type, key, code, control, meta, alt, shift }, platform);
      // The Studio may have a shortcut on the same key, for example Ctrl+Shift+7 in the French layout "bépo".
      const zooms = control && !alt && ZOOM_KEY_CODES.includes(keyCode);
      if (isBlocked || zooms) event.preventDefault();
      if (isBlocked) event.stopImmediatePropagation();
    },
    { capture: true },
  );
};
