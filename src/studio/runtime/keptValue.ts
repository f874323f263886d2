/**
 * A value in the page's storage. `read` gets what was stored, or null, and returns a valid value. If the storage refuses
 * a value, it lasts until the page closes.
 */
export const keptValue = <Value>(key: string, read: (stored: unknown) => Value) => ({
  load: (storage: Pick<Storage, 'getItem'>): Value => {
    let stored: unknown = null;
    try {
      stored = JSON.parse(storage.getItem(key) ?? 'null');
    } catch {
      // An unreadable value counts as not stored.
    }
    return read(stored);
  },
  save: (storage: Pick<Storage, 'setItem'>, value: Value): void => {
    try {
      storage.setItem(key, JSON.stringify(value));
    } catch {
      // Nothing else depends on it.
    }
  },
});
