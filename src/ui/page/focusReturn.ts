import { type RefObject, useEffect, useState } from 'react';
import { type FocusPlace, focusPlace, placeOf } from './focusPlace';

/** The place from which the last closed menu or dialog was opened. */
let lastOpener: FocusPlace = [];

/** Returns the focus to where it was before, when a menu or dialog closes. */
export const useFocusReturn = (layer: RefObject<HTMLElement | null>) => {
  // Read during the first render, because a field with `autoFocus` takes the focus before any effect runs.
  const [focusedBefore] = useState(() => placeOf(document.activeElement));

  useEffect(() => {
    const element = layer.current;
    // If this layer replaced another one, the element that opened it is gone. Use the opener of the other one.
    const opener = focusedBefore[0]?.element.isConnected === false ? lastOpener : focusedBefore;
    return () => {
      lastOpener = opener;
      const isFocusFree = document.activeElement === document.body || element?.contains(document.activeElement);
      if (isFocusFree) focusPlace(opener);
    };
  }, [layer, focusedBefore]);
};
