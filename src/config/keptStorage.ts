import type { StoredItemPlace } from '../../bridge/app/pageStorage';
import type { VarNeloBridge } from '../../bridge/mainWindow';
import type { Store } from '../store';

type BrowserStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> & { names: () => string[] };

/** The browser's own functions, bound before `accountStorage.ts` replaces them. */
export const browserStorageOf = (storage: Storage, { getItem, setItem, removeItem }: Storage): BrowserStorage => ({
  getItem: getItem.bind(storage),
  setItem: setItem.bind(storage),
  removeItem: removeItem.bind(storage),
  names: () => Object.keys(storage),
});

/** The number of an account's changes. The browser writes it to the disk together with them. */
const REVISION_KEY = 'varnelo:revision';
/** An early release stored the sign-in here. It must not be copied. */
const LEGACY_SESSION_KEY = 'varnelo-session';
const AGAIN_AFTER_MS = 5000;

type Given = {
  browser: BrowserStorage;
  host: VarNeloBridge['pageStorage'];
  /** Why the host does not have the newest items. */
  trouble: Store<string | undefined>;
};

/** A damaged number counts as 0, so that any valid one is newer. */
const revisionOf = (value: unknown): number => (Number.isSafeInteger(Number(value)) ? Number(value) : 0);

const nameOf = ({ account, key }: StoredItemPlace) => (account === null ? key : `acct:${account}:${key}`);

/**
 * Local storage that survives a crash. The browser reports an item as stored long before it is on the disk. If it cannot
 * open its storage, for example because the disk is full, it starts with an empty one. So the host has a copy of every
 * item, and a start uses the newer of the two.
 */
export const createKeptStorage = ({ browser, host, trouble }: Given) => {
  /** Items that did not fit into the browser's storage, where all accounts share a few megabytes. */
  const refused = new Map<string, string>();
  /** The newest revision of each restored account. Others are not copied, because the host may have newer items. */
  const revisions = new Map<string | null, number>();
  /** The host's copy of each item, including those on their way; null for a removed item. */
  const copied = new Map<string, string | null>();
  const failures = new Map<string, string>();

  const getItem = (place: StoredItemPlace) => refused.get(nameOf(place)) ?? browser.getItem(nameOf(place));

  const hold = (name: string, text: string) => {
    try {
      browser.setItem(name, text);
      refused.delete(name);
    } catch {
      // The next start must not find the older text.
      browser.removeItem(name);
      refused.set(name, text);
    }
  };

  const nextRevision = (account: string | null, revision: number): number => {
    revisions.set(account, revision);
    hold(nameOf({ account, key: REVISION_KEY }), String(revision));
    return revision;
  };

  const copyToHost = async (place: StoredItemPlace, text: string | null) => {
    const before = revisions.get(place.account);
    if (before === undefined || !host?.write || place.key === LEGACY_SESSION_KEY) return;
    const name = nameOf(place);
    const revision = nextRevision(place.account, before + 1);
    copied.set(name, text);
    // A lost connection (undefined) is not a failure of the disk.
    const answer = await host.write({ ...place, revision, text }).catch(() => undefined);
    const isNewest = () => copied.get(name) === text;
    if (!isNewest()) return;
    if (answer?.ok) failures.delete(name);
    else if (answer) failures.set(name, answer.message);
    trouble.update(() => [...failures.values()][0]);
    // The operator may free some space.
    if (!answer?.ok) setTimeout(() => isNewest() && copyToHost(place, text), AGAIN_AFTER_MS);
  };

  const removeItem = (place: StoredItemPlace) => {
    if (getItem(place) === null) return;
    refused.delete(nameOf(place));
    browser.removeItem(nameOf(place));
    copyToHost(place, null);
  };

  return {
    getItem,
    setItem: (place: StoredItemPlace, text: string) => {
      const name = nameOf(place);
      if (revisions.has(place.account)) hold(name, text);
      else browser.setItem(name, text);
      if (copied.get(name) !== text) copyToHost(place, text);
    },
    removeItem,
    /** Moves an item to a file that no start reads, and frees its space in the browser. */
    setAside: async (place: StoredItemPlace) => {
      const answer = await host?.setAside?.(place).catch(() => undefined);
      if (answer?.ok) removeItem(place);
    },
    /** Call this before anything reads or writes the account's items. Null means the items that all accounts share. */
    restore: async (account: string | null) => {
      const answer = await host?.read?.({ account }).catch(() => undefined);
      if (!answer) return;
      if (!answer.ok) return trouble.update(() => answer.message);
      const known = revisionOf(browser.getItem(nameOf({ account, key: REVISION_KEY })));
      for (const { key, revision, text } of answer.items) {
        const name = nameOf({ account, key });
        copied.set(name, text);
        const isNewer = revisionOf(revision) > known;
        if (text === null && isNewer) browser.removeItem(name);
        if (text !== null && (isNewer || browser.getItem(name) === null)) hold(name, text);
      }
      nextRevision(account, Math.max(known, ...answer.items.map(({ revision }) => revisionOf(revision))));
      const start = nameOf({ account, key: 'varnelo' });
      for (const name of browser.names().filter((other) => other.startsWith(start))) {
        const key = name.slice(start.length - 'varnelo'.length);
        const text = browser.getItem(name);
        if (key !== REVISION_KEY && copied.get(name) !== text) copyToHost({ account, key }, text);
      }
    },
  };
};
export type KeptStorage = ReturnType<typeof createKeptStorage>;
