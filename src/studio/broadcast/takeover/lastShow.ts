const KEY = 'varnelo:on-air:v1';

/** Whether the account was on air when its last Studio ended: one that dies as a whole tells nobody. */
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
