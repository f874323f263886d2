const KEY = 'varnelo:on-air:v1';

/** Remembers in the page's storage whether the account is on air, for the next start after Studio itself has died. */
export const createLastShow = (storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) => {
  const wasCutOff = storage.getItem(KEY) !== null;
  let isMarked = wasCutOff;
  return {
    wasCutOff,
    isOnAir: (isOnAir: boolean) => {
      if (isOnAir === isMarked) return;
      isMarked = isOnAir;
      if (isOnAir) storage.setItem(KEY, '1');
      else storage.removeItem(KEY);
    },
  };
};
export type LastShow = ReturnType<typeof createLastShow>;
