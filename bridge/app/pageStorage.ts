import { call, type Result } from '../declaration';

/** An item of the page's local storage: an account's own, or one of everybody who uses this computer. */
export type StoredItemPlace = { account: string | null; key: string };
/** The higher revision is the newer one. Without a text the item has been removed. */
export type StoredItem = { key: string; revision: number; text: string | null };

export const pageStorage = {
  domain: 'page-storage',
  members: {
    read: call<Pick<StoredItemPlace, 'account'>, Result<{ items: StoredItem[] }>>(),
    write: call<StoredItemPlace & StoredItem>(),
    setAside: call<StoredItemPlace>(),
  },
};
