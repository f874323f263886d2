import { call, event, type Result } from '../declaration';

/** An item of the page's local storage. It belongs to one account, or to everybody who uses this computer. */
export type StoredItemPlace = { account: string | null; key: string };
/** The higher revision is the newer one. `text` is `null` when the item was removed. */
export type StoredItem = { key: string; revision: number; text: string | null };

export const pageStorage = {
  domain: 'page-storage',
  members: {
    read: call<Pick<StoredItemPlace, 'account'>, Result<{ items: StoredItem[] }>>(),
    write: call<StoredItemPlace & StoredItem>(),
    setAside: call<StoredItemPlace>(),
    /** The program is about to end. What the page writes now still reaches the disk. */
    onQuit: event<undefined>(),
  },
};
