const KEY = 'varnelo:rtmp-input-key:v1';

/** Tells two keys apart, without saying what either of them is. */
const markOf = (streamKey: string): string => {
  let mark = 0;
  for (const sign of streamKey) mark = (Math.imul(mark, 31) + sign.charCodeAt(0)) | 0;
  return String(mark);
};

/**
 * Remembers which key the operator's encoder has. Some services give the input a new one at each start, and then refuse
 * the encoder without a word.
 */
export const createCopiedKey = (storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) => ({
  /** Returns whether the encoder still has another key. */
  replaceWith: (streamKey: string): boolean => {
    try {
      const known = storage.getItem(KEY);
      storage.setItem(KEY, markOf(streamKey));
      return known !== null && known !== markOf(streamKey);
    } catch {
      return false;
    }
  },
  forget: () => {
    try {
      storage.removeItem(KEY);
    } catch {
      // Then nothing has been remembered, either.
    }
  },
});
