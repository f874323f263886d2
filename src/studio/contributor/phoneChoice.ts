const KEY = 'varnelo:joins-own-phone';

type Kept = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/**
 * Whether this computer joins the phone's live without being asked. The account has the same choice, for all of its
 * computers at once: one at which nobody sits must not come on air.
 */
export const joinsPhoneFromHere = (storage: Pick<Kept, 'getItem'>): boolean => storage.getItem(KEY) !== null;

export const setJoinsPhoneFromHere = (storage: Kept, joins: boolean): void => {
  if (joins) storage.setItem(KEY, 'true');
  else storage.removeItem(KEY);
};
