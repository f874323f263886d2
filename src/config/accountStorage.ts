import type { StoredItemPlace } from '../../bridge/app/pageStorage';
import { createStore } from '../store';
import { browserStorageOf, createKeptStorage, type KeptStorage } from './keptStorage';

/** The key of the current account's id. It and the other `UNSCOPED` keys are shared by all accounts. */
export const ACCOUNT_KEY = 'varnelo:lastAccountId';
const UNSCOPED = new Set([
  ACCOUNT_KEY,
  'varnelo-session',
  'varnelo:lastLoginEmail',
  'varnelo.studio.audio-processing.v1',
  'varnelo:twin-devices:v1',
]);
const ACCOUNT_PLACE: StoredItemPlace = { account: null, key: ACCOUNT_KEY };

type Page = {
  /** The page's `Storage` class. */
  Storage: { prototype: Storage };
  localStorage: Storage;
  kept: Pick<KeptStorage, 'getItem' | 'setItem' | 'removeItem'>;
  reload: () => void;
  /** The host keeps a settings file for each account. */
  tellHost: (accountId: string | null) => void;
};

/**
 * Gives each account on a shared computer its own preferences. Modules use plain keys, and reach the values of the
 * signed-in account. While nobody is signed in, they read nothing and store nothing.
 */
export const scopeStorageByAccount = ({ Storage, localStorage, kept, reload, tellHost }: Page) => {
  // The browser's own functions, for all other keys and for `sessionStorage`.
  const { getItem, setItem, removeItem } = Storage.prototype;
  const bootAccount = kept.getItem(ACCOUNT_PLACE) || null;
  let account = bootAccount;

  const isKept = (storage: Storage, key: string) => storage === localStorage && key.startsWith('varnelo');
  const placeOf = (key: string): StoredItemPlace | undefined => {
    if (UNSCOPED.has(key)) return { account: null, key };
    return account ? { account, key } : undefined;
  };
  Storage.prototype.getItem = function (this: Storage, given) {
    const key = String(given);
    if (!isKept(this, key)) return getItem.call(this, key);
    const place = placeOf(key);
    return place ? kept.getItem(place) : null;
  };
  Storage.prototype.setItem = function (this: Storage, given, value) {
    const key = String(given);
    if (!isKept(this, key)) return setItem.call(this, key, value);
    const place = placeOf(key);
    if (place) kept.setItem(place, String(value));
  };
  Storage.prototype.removeItem = function (this: Storage, given) {
    const key = String(given);
    if (!isKept(this, key)) return removeItem.call(this, key);
    const place = placeOf(key);
    if (place) kept.removeItem(place);
  };

  return {
    account: () => account,
    /** Returns true if the page reloads, because modules may have read preferences of the first account. */
    setAccount: (given: string | null): boolean => {
      const next = given || null;
      if (next === account) return false;
      account = next;
      try {
        if (next) kept.setItem(ACCOUNT_PLACE, next);
        else kept.removeItem(ACCOUNT_PLACE);
      } catch {
        // If the storage is full, the next start only reloads once more.
      }
      tellHost(next);
      if (!next || next === bootAccount) return false;
      reload();
      return true;
    },
  };
};

let scoping: ReturnType<typeof scopeStorageByAccount> | undefined;
let kept: KeptStorage | undefined;
/** Why the latest changes would be lost in a crash; undefined if all are safe. */
export const storageTrouble = createStore<string | undefined>(undefined);

/** Call this before any module reads its preferences. */
export const installAccountScopedStorage = async (): Promise<void> => {
  if (scoping || typeof window === 'undefined') return;
  try {
    const { localStorage, Storage, varnelo } = window;
    kept = createKeptStorage({
      browser: browserStorageOf(localStorage, Storage.prototype),
      host: varnelo?.pageStorage,
      trouble: storageTrouble,
    });
    await kept.restore(null);
    const account = kept.getItem(ACCOUNT_PLACE);
    if (account) await kept.restore(account);
    const tellHost = (accountId: string | null) => {
      varnelo?.studioConfig?.setAccount?.(accountId).catch(() => {});
    };
    scoping = scopeStorageByAccount({ Storage, localStorage, kept, reload: () => window.location.reload(), tellHost });
    // If the disk was full, the host may have missed the last change.
    tellHost(scoping.account());
  } catch {
    // The browser blocks the storage. Preferences then last as long as the page.
  }
};

/** A further window uses the main window's storage, so that only one page counts the revisions. */
export const shareStorageOfOpener = (): void => {
  const { opener } = window;
  if (opener) Object.defineProperty(window, 'localStorage', { get: () => opener.localStorage });
};

export const storageAccount = (): string | null => scoping?.account() ?? null;
/** Returns true if the page is about to reload for this account. */
export const setAccountForStorage = (accountId: string | null): boolean => scoping?.setAccount(accountId) ?? false;

/** Moves an item of the account to a file that no start reads. */
export const setStoredItemAside = async (key: string): Promise<void> => {
  const account = storageAccount();
  if (account) await kept?.setAside({ account, key });
};
