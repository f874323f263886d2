const KEY = 'varnelo:joins-own-phone';

type Kept = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/**
 * Whether this computer joins the phone's broadcast without a question. The account has the same setting for all of its
 * computers. This one is necessary as well, so that an unattended computer does not go on air.
 */
export const joinsPhoneFromHere = (storage: Pick<Kept, 'getItem'>): boolean => storage.getItem(KEY) !== null;

export const setJoinsPhoneFromHere = (storage: Kept, joins: boolean): void => {
  if (joins) storage.setItem(KEY, 'true');
  else storage.removeItem(KEY);
};
