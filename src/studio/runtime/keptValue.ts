import { readJson, writeJson } from './storedJson';

/** A value in the page's storage. `read` gets what was stored, or null, and returns a valid value. */
export const keptValue = <Value>(key: string, read: (stored: unknown) => Value) => ({
  load: (storage: Pick<Storage, 'getItem'>): Value => read(readJson(storage, key)),
  save: (storage: Pick<Storage, 'setItem'>, value: Value): void => writeJson(storage, key, value),
});
