import type { StoredItem, StoredItemPlace } from '../bridge/app/pageStorage';
import { normalizeAxiosError } from '../host/api/failures';
import type { Shared } from '../host/shared';
import { createTable, type Table } from './database';

type Row = StoredItemPlace & Omit<StoredItem, 'key'> & { owner: string };
export type StorageTable = Pick<Table<Row>, 'all' | 'put' | 'take'>;

const EVERYBODY = 'everybody';
const ASIDE = 'unreadable';
/** The prefix keeps accounts apart from the names above. */
const ownerOf = (account: string | null) => (account === null ? EVERYBODY : `account:${account}`);

export const openStorage = (): StorageTable =>
  createTable<Row>({ database: 'varnelo-studio-storage', table: 'items', keyPath: ['owner', 'key'] });

/**
 * Stores the page's data in the browser's database as well, because a production may be larger than the few megabytes
 * of local storage.
 */
export const registerPageStorage = ({ bridge }: Pick<Shared, 'bridge'>, table = openStorage()): void => {
  const refused = (error: unknown) => ({
    ok: false as const,
    message: normalizeAxiosError(error, 'The browser could not store this.'),
  });
  const done = () => ({ ok: true as const });
  // Otherwise the browser may delete everything when the disk is full.
  void navigator.storage?.persist?.();

  bridge.answer('pageStorage', 'read', ({ account }) => {
    const owner = ownerOf(account);
    return table
      .all(IDBKeyRange.bound([owner], [owner, []]))
      .then((rows) => ({ ok: true as const, items: rows.map(({ key, revision, text }) => ({ key, revision, text })) }))
      .catch(refused);
  });
  bridge.answer('pageStorage', 'write', ({ account, key, revision, text }) =>
    table.put({ owner: ownerOf(account), account, key, revision, text }).then(done, refused),
  );
  bridge.answer('pageStorage', 'setAside', ({ account, key }) =>
    table
      .take([ownerOf(account), key])
      .then((row) => row && table.put({ ...row, owner: ASIDE, key: `${Date.now()} ${key}` }))
      .then(done, refused),
  );
};
