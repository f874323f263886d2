import { mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { type Fields, fieldsOf, isRecord } from '../../bridge/reading';
import { writeFileAtomically } from './writing';

type Given = {
  file: () => string;
  /** How many of them are kept. */
  longest: number;
  /** What makes two items the same one. Without a key an item is none. */
  keyOf: (item: Fields) => string;
};

/** A list of what was used before, newest first. A damaged one is empty, and the next use writes a whole one. */
export const createRecentItems = ({ file, longest, keyOf }: Given) => {
  const read = (): Fields[] => {
    try {
      const { items } = fieldsOf(JSON.parse(readFileSync(file(), 'utf8')));
      return Array.isArray(items) ? items.filter((item) => isRecord(item) && keyOf(item) !== '') : [];
    } catch {
      return [];
    }
  };
  const write = (items: readonly Fields[]) => {
    try {
      mkdirSync(dirname(file()), { recursive: true });
      writeFileAtomically(file(), JSON.stringify({ version: 1, items }, null, 2));
    } catch {
      // Nothing that is used may fail for want of a note about it.
    }
  };
  const without = (key: string) => read().filter((item) => keyOf(item) !== key);

  return {
    read,
    find: (key: string) => read().find((item) => keyOf(item) === key),
    putFirst: (item: Fields) => write([item, ...without(keyOf(item))].slice(0, longest)),
    remove: (key: string) => write(without(key)),
  };
};
