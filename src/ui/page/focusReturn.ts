import { type RefObject, useEffect, useState } from 'react';
import { type FocusPlace, focusPlace, placeOf } from './focusPlace';

/** From where the menu or dialog was opened that closed last. */
let lastOpener: FocusPlace = [];

/** Gives the focus back, when a menu or dialog closes, to what had it before. */
export const useFocusReturn = (layer: RefObject<HTMLElement | null>) => {
  // Read while the layer is drawn for the first time: a field with `autoFocus` takes the focus before any effect runs.
  const [focusedBefore] = useState(() => placeOf(document.activeElement));

  useEffect(() => {
    const element = layer.current;
    // A layer that replaces another one was opened from something that has gone with it.
    const opener = focusedBefore[0]?.element.isConnected === false ? lastOpener : focusedBefore;
    return () => {
      lastOpener = opener;
      const isFocusFree = document.activeElement === document.body || element?.contains(document.activeElement);
      if (isFocusFree) focusPlace(opener);
    };
  }, [layer, focusedBefore]);
};
