import { isBlockedProductionShortcut } from '../windows/appShortcutPolicy';

export const swallowShortcuts = (platform: string): void => {
  window.addEventListener(
    'keydown',
    (event) => {
      const { type, key, code, ctrlKey: control, metaKey: meta, altKey: alt, shiftKey: shift } = event;
      if (!isBlockedProductionShortcut({ type, key, code, control, meta, alt, shift }, platform)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
};
