import { mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { type Fields, fieldsOf, isRecord } from '../../bridge/reading';
import { writeFileAtomically } from './writing';

type Given = {
  file: () => string;
  /** How many items are kept. */
  longest: number;
  /** Identifies an item. An item with an empty key is ignored. */
  keyOf: (item: Fields) => string;
};

/** A list of recently used items, newest first. A damaged list counts as empty, and is replaced with the next use. */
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
      // Not being able to remember an item must not keep it from being used.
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
