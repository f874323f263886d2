import type { KeyboardEvent } from 'react';

const NEXT = ['ArrowRight', 'ArrowDown'];
const PREVIOUS = ['ArrowLeft', 'ArrowUp'];

/** The index of the item that a key moves to, or undefined for other keys. */
export const itemAfterKey = (key: string, current: number, count: number): number | undefined => {
  if (count === 0) return undefined;
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  if (NEXT.includes(key)) return (current + 1) % count;
  if (PREVIOUS.includes(key)) return (Math.max(current, 0) - 1 + count) % count;
  return undefined;
};

/** The only item of a group that Tab reaches: the selected one, or else the first enabled one. */
export const tabStopOf = <Item extends { isDisabled?: boolean }>(
  items: readonly Item[],
  isChosen: (item: Item) => boolean,
): Item | undefined => {
  const enabled = items.filter(({ isDisabled }) => !isDisabled);
  return enabled.find(isChosen) ?? enabled[0];
};

/** Moves the focus within a group on the arrow keys, Home and End. Returns the newly focused item. */
export const moveFocusByKey = (event: KeyboardEvent<HTMLElement>, selector: string): HTMLElement | undefined => {
  if (event.altKey || event.ctrlKey || event.metaKey) return undefined;
  // React also passes on events from a menu or dialog that was opened inside the group.
  if (!event.currentTarget.contains(event.target as Node)) return undefined;
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>(`${selector}:not(:disabled)`)];
  const current = items.indexOf(document.activeElement as HTMLElement);
  const item = items[itemAfterKey(event.key, current, items.length) ?? -1];
  if (!item) return undefined;
  event.preventDefault();
  item.focus();
  return item;
};
