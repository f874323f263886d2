import type { StoredItemPlace } from '../../bridge/app/pageStorage';
import type { VarNeloBridge } from '../../bridge/mainWindow';
import type { Store } from '../store';

type BrowserStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> & { names: () => string[] };

/** The browser's own operations, whatever is put in their place later. */
export const browserStorageOf = (storage: Storage, { getItem, setItem, removeItem }: Storage): BrowserStorage => ({
  getItem: getItem.bind(storage),
  setItem: setItem.bind(storage),
  removeItem: removeItem.bind(storage),
  names: () => Object.keys(storage),
});

/** Counts an account's changes. The browser writes it to the disk together with them, or neither. */
const REVISION_KEY = 'varnelo:revision';
/** An early release left a sign-in there, of which no copy may remain. */
const LEGACY_SESSION_KEY = 'varnelo-session';
const AGAIN_AFTER_MS = 5000;

type Given = {
  browser: BrowserStorage;
  host: VarNeloBridge['pageStorage'];
  /** Why the newest items are not with the host. */
  trouble: Store<string | undefined>;
};

/** A damaged number counts as the first one: whatever has a sound one is newer. */
const revisionOf = (value: unknown): number => (Number.isSafeInteger(Number(value)) ? Number(value) : 0);

const nameOf = ({ account, key }: StoredItemPlace) => (account === null ? key : `acct:${account}:${key}`);

/**
 * Local storage that outlives a crash. The browser says "stored" long before anything is on the disk, and begins with an
 * empty storage when it cannot open the old one, as on a full disk. So the host keeps a copy of every item, and at the
 * start each item is the newer one of the two.
 */
export const createKeptStorage = ({ browser, host, trouble }: Given) => {
  /** What the browser has no room for: all accounts share a few megabytes there. */
  const refused = new Map<string, string>();
  /** The newest change of each account that has been restored. Others might replace what the host has newer. */
  const revisions = new Map<string | null, number>();
  /** By name, what the host has or is about to get; null for what has been removed. */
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
    // A connection that is lost says nothing about the disk.
    const answer = await host.write({ ...place, revision, text }).catch(() => undefined);
    const isNewest = () => copied.get(name) === text;
    if (!isNewest()) return;
    if (answer?.ok) failures.delete(name);
    else if (answer) failures.set(name, answer.message);
    trouble.update(() => [...failures.values()][0]);
    // Somebody may make room.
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
    /** Keeps an item where no start reads it, and where it takes no room from the others. */
    setAside: async (place: StoredItemPlace) => {
      const answer = await host?.setAside?.(place).catch(() => undefined);
      if (answer?.ok) removeItem(place);
    },
    /** Before anybody reads or writes the items of this account; null stands for those of everybody. */
    restore: async (account: string | null) => {
      const answer = await host?.read?.({ account }).catch(() => undefined);
      if (!answer) return;
      if (!answer.ok) return trouble.update(() => answer.message);
      const known = revisionOf(browser.getItem(nameOf({ account, key: REVISION_KEY })));
      for (const { key, revision, text } of answer.items) {
        const name = nameOf({ account, key });
        copied.set(name, text);
        if (text !== null && (revisionOf(revision) > known || browser.getItem(name) === null)) hold(name, text);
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
