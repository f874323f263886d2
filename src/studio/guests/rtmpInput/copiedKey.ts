import { readJson, writeJson } from '../../runtime';

const KEY = 'varnelo:rtmp-input-key:v1';

/** Tells two keys apart, without saying what either of them is. */
const markOf = (streamKey: string): number => {
  let mark = 0;
  for (const sign of streamKey) mark = (Math.imul(mark, 31) + sign.charCodeAt(0)) | 0;
  return mark;
};

/**
 * Remembers which key the operator's encoder has. Some services give the input a new one at each start, and then refuse
 * the encoder without a word.
 */
export const createCopiedKey = (storage: Pick<Storage, 'getItem' | 'setItem'>) => ({
  /** Returns whether the encoder still has another key. */
  replaceWith: (streamKey: string): boolean => {
    const known = readJson(storage, KEY);
    const mark = markOf(streamKey);
    writeJson(storage, KEY, mark);
    return known !== null && known !== mark;
  },
  forget: () => writeJson(storage, KEY, null),
});
