import { useEffect, useEffectEvent } from 'react';

type EscapeEntry = { close: () => void; isActive?: () => boolean };

/** Everything that Escape can close, newest last. One press closes only the newest. */
const entries: EscapeEntry[] = [];
let isListening = false;

const topmostActive = () => entries.findLast((entry) => entry.isActive?.() ?? true);

/** Listens on the window, so that a control can use Escape first and keep its dialog open. */
const closeTopmost = (event: KeyboardEvent) => {
  if (event.key !== 'Escape' || event.defaultPrevented) return;
  const entry = topmostActive();
  if (!entry) return;
  event.preventDefault();
  event.stopPropagation();
  // A held key must not close one thing after another.
  if (!event.repeat) entry.close();
};

const addEntry = (entry: EscapeEntry) => {
  if (!isListening) window.addEventListener('keydown', closeTopmost);
  isListening = true;
  entries.push(entry);
  return () => {
    entries.splice(entries.indexOf(entry), 1);
  };
};

/** True if Escape would close something now. */
export const hasActiveEscapeClose = () => topmostActive() !== undefined;

/**
 * Lets Escape close something, if nothing newer is open. With `isActive`, it does so only at certain times, such as while
 * the focus is inside.
 */
export const useEscapeToClose = (
  isOpen: boolean,
  onClose: () => void,
  { isActive }: { isActive?: () => boolean } = {},
) => {
  const close = useEffectEvent(onClose);
  const test = useEffectEvent(() => isActive?.() ?? true);
  const hasTest = isActive !== undefined;

  useEffect(() => {
    if (!isOpen) return;
    return addEntry(hasTest ? { close: () => close(), isActive: () => test() } : { close: () => close() });
  }, [isOpen, hasTest]);
};
