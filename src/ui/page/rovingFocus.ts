import type { KeyboardEvent } from 'react';

const NEXT = ['ArrowRight', 'ArrowDown'];
const PREVIOUS = ['ArrowLeft', 'ArrowUp'];

/** Which of `count` items a key leads to, or none when the key means something else. */
export const itemAfterKey = (key: string, current: number, count: number): number | undefined => {
  if (count === 0) return undefined;
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  if (NEXT.includes(key)) return (current + 1) % count;
  if (PREVIOUS.includes(key)) return (Math.max(current, 0) - 1 + count) % count;
  return undefined;
};

/** The one item of a group that Tab reaches: the chosen one, else the first that can be chosen. */
export const tabStopOf = <Item extends { isDisabled?: boolean }>(
  items: readonly Item[],
  isChosen: (item: Item) => boolean,
): Item | undefined => {
  const enabled = items.filter(({ isDisabled }) => !isDisabled);
  return enabled.find(isChosen) ?? enabled[0];
};

/** Moves the focus among the items of a group with the arrows, Home and End, and gives back where it went. */
export const moveFocusByKey = (event: KeyboardEvent<HTMLElement>, selector: string): HTMLElement | undefined => {
  if (event.altKey || event.ctrlKey || event.metaKey) return undefined;
  // React also hands over what happens in a menu or dialog that was opened from inside the group.
  if (!event.currentTarget.contains(event.target as Node)) return undefined;
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>(`${selector}:not(:disabled)`)];
  const current = items.indexOf(document.activeElement as HTMLElement);
  const item = items[itemAfterKey(event.key, current, items.length) ?? -1];
  if (!item) return undefined;
  event.preventDefault();
  item.focus();
  return item;
};
