import type { StoredItemPlace } from '../../bridge/app/pageStorage';
import { createStore } from '../store';
import { browserStorageOf, createKeptStorage, type KeptStorage } from './keptStorage';

/** The account that the page works for. Kept for all accounts, like the other names here. */
export const ACCOUNT_KEY = 'varnelo:lastAccountId';
const UNSCOPED = new Set([
  ACCOUNT_KEY,
  'varnelo-session',
  'varnelo:lastLoginEmail',
  'varnelo.studio.audio-processing.v1',
]);
const ACCOUNT_PLACE: StoredItemPlace = { account: null, key: ACCOUNT_KEY };

type Page = {
  /** The class of all storage objects of the page. */
  Storage: { prototype: Storage };
  localStorage: Storage;
  kept: Pick<KeptStorage, 'getItem' | 'setItem' | 'removeItem'>;
  reload: () => void;
  /** The host keeps a settings file for each account. */
  tellHost: (accountId: string | null) => void;
};

/**
 * People who share a computer each find their own preferences. Modules read and write plain keys; while an account is
 * signed in they reach its values, and while none is they find nothing and leave nothing.
 */
export const scopeStorageByAccount = ({ Storage, localStorage, kept, reload, tellHost }: Page) => {
  // The platform's own operations, which go on to serve every other key and every other storage.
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
    /** True when the page starts again: modules may have read what belongs to the account that it started with. */
    setAccount: (given: string | null): boolean => {
      const next = given || null;
      if (next === account) return false;
      account = next;
      try {
        if (next) kept.setItem(ACCOUNT_PLACE, next);
        else kept.removeItem(ACCOUNT_PLACE);
      } catch {
        // A full store costs a reload at the next start, nothing else.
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
/** Why what is kept now would not be there after a crash. */
export const storageTrouble = createStore<string | undefined>(undefined);

/** Modules may read what they have kept once this is done. */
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
    // A full disk may have kept the host from noting the last change.
    tellHost(scoping.account());
  } catch {
    // The browser refuses this page a storage. Preferences then last as long as the page.
  }
};

/** For a window beside the main one. Two keepers would count their changes against each other. */
export const shareStorageOfOpener = (): void => {
  const { opener } = window;
  if (opener) Object.defineProperty(window, 'localStorage', { get: () => opener.localStorage });
};

export const storageAccount = (): string | null => scoping?.account() ?? null;
/** True when the page is about to start again for this account. */
export const setAccountForStorage = (accountId: string | null): boolean => scoping?.setAccount(accountId) ?? false;

/** Takes an item of the account out of every start's way, and keeps it on this computer. */
export const setStoredItemAside = async (key: string): Promise<void> => {
  const account = storageAccount();
  if (account) await kept?.setAside({ account, key });
};
