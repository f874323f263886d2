import { useEffect, useEffectEvent } from 'react';

type EscapeEntry = { close: () => void; isActive?: () => boolean };

/** Everything that Escape can close, the newest last. One for the page, so that one press closes one thing. */
const entries: EscapeEntry[] = [];
let isListening = false;

const topmostActive = () => entries.findLast((entry) => entry.isActive?.() ?? true);

/** On the window and late, so that a control that takes Escape itself keeps its dialog open. */
const closeTopmost = (event: KeyboardEvent) => {
  if (event.key !== 'Escape' || event.defaultPrevented) return;
  const entry = topmostActive();
  if (!entry) return;
  event.preventDefault();
  event.stopPropagation();
  // A key that is held would go on to what lies below.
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

/** Whether a press of Escape would close something now. */
export const hasActiveEscapeClose = () => topmostActive() !== undefined;

/**
 * While something is open, Escape closes it, when nothing newer is open.
 * `isActive` is for windows that take Escape only at times, as while the focus is inside them.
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
