import { fieldsOf, textOf } from '../../../../bridge/reading';
import { readJson, writeJson } from '../../runtime';

const KEY = 'varnelo:on-air:v2';
export const NOTED_EVERY_MS = 60_000;

/** `seenAt`: the time at which it was certainly still on air. */
type ShownLast = { title: string; seenAt: number };

const read = (stored: unknown): ShownLast | undefined => {
  const { title, seenAt } = fieldsOf(stored);
  return typeof seenAt === 'number' ? { title: textOf(title), seenAt } : undefined;
};

/**
 * Remembers in the page's storage what the account has on air, for the next start after Studio itself has died. That may
 * be on the next day, with somebody else at the computer.
 */
export const createLastShow = (storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) => {
  const cutOff = read(readJson(storage, KEY));
  let noted = cutOff;
  return {
    cutOff,
    /** Call this after each change, and every minute. `title` is undefined while nothing is on air. */
    note: (title: string | undefined) => {
      if (title === undefined) {
        if (noted) storage.removeItem(KEY);
        noted = undefined;
        return;
      }
      const seenAt = Date.now();
      if (noted?.title === title && seenAt - noted.seenAt < NOTED_EVERY_MS) return;
      noted = { title, seenAt };
      writeJson(storage, KEY, noted);
    },
  };
};
export type LastShow = ReturnType<typeof createLastShow>;
