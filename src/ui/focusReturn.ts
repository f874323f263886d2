import { type RefObject, useEffect, useState } from 'react';

/** From where the menu or dialog was opened that closed last. */
let lastOpener: Element | null = null;

/** Gives the focus back, when a menu or dialog closes, to what had it before. */
export const useFocusReturn = (layer: RefObject<HTMLElement | null>) => {
  // Read while the layer is drawn for the first time: a field with `autoFocus` takes the focus before any effect runs.
  const [focusedBefore] = useState(() => document.activeElement);

  useEffect(() => {
    const element = layer.current;
    // A layer that replaces another one was opened from something that has gone with it.
    const opener = focusedBefore?.isConnected ? focusedBefore : lastOpener;
    return () => {
      lastOpener = opener;
      const isFocusFree = document.activeElement === document.body || element?.contains(document.activeElement);
      if (isFocusFree && opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true });
    };
  }, [layer, focusedBefore]);
};
