/** The account that the page works for. Kept for all accounts, like the other names here. */
export const ACCOUNT_KEY = 'varnelo:lastAccountId';
const UNSCOPED = new Set([
  ACCOUNT_KEY,
  'varnelo-session',
  'varnelo:lastLoginEmail',
  'varnelo.studio.audio-processing.v1',
]);
const isScoped = (key: string): boolean => key.startsWith('varnelo') && !UNSCOPED.has(key);

type Page = {
  /** The class of all storage objects of the page. */
  Storage: { prototype: Storage };
  localStorage: Storage;
  reload: () => void;
  /** The host keeps a settings file for each account. */
  tellHost: (accountId: string | null) => void;
};

/**
 * People who share a computer each find their own preferences. Modules read and write plain keys; while an account is
 * signed in they reach its values, and while none is they find nothing and leave nothing.
 */
export const scopeStorageByAccount = ({ Storage, localStorage, reload, tellHost }: Page) => {
  // The platform's own operations, which go on to serve every other key and every other storage.
  const { getItem, setItem, removeItem } = Storage.prototype;
  const readBootAccount = () => {
    try {
      return getItem.call(localStorage, ACCOUNT_KEY) || null;
    } catch {
      return null;
    }
  };
  const bootAccount = readBootAccount();
  let account = bootAccount;

  const placeOf = (storage: Storage, key: string): string | null => {
    if (storage !== localStorage || !isScoped(key)) return key;
    return account && `acct:${account}:${key}`;
  };
  Storage.prototype.getItem = function (this: Storage, key) {
    const place = placeOf(this, String(key));
    return place === null ? null : getItem.call(this, place);
  };
  Storage.prototype.setItem = function (this: Storage, key, value) {
    const place = placeOf(this, String(key));
    if (place !== null) setItem.call(this, place, value);
  };
  Storage.prototype.removeItem = function (this: Storage, key) {
    const place = placeOf(this, String(key));
    if (place !== null) removeItem.call(this, place);
  };

  return {
    account: () => account,
    /** True when the page starts again: modules may have read what belongs to the account that it started with. */
    setAccount: (given: string | null): boolean => {
      const next = given || null;
      if (next === account) return false;
      account = next;
      try {
        if (next) setItem.call(localStorage, ACCOUNT_KEY, next);
        else removeItem.call(localStorage, ACCOUNT_KEY);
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

export const installAccountScopedStorage = (): void => {
  if (scoping || typeof window === 'undefined') return;
  try {
    scoping = scopeStorageByAccount({
      Storage: window.Storage,
      localStorage: window.localStorage,
      reload: () => window.location.reload(),
      tellHost: (accountId) => {
        window.varnelo?.studioConfig?.setAccount?.(accountId).catch(() => {});
      },
    });
  } catch {
    // The browser refuses this page a storage. Preferences then last as long as the page.
  }
};

export const storageAccount = (): string | null => scoping?.account() ?? null;
/** True when the page is about to start again for this account. */
export const setAccountForStorage = (accountId: string | null): boolean => scoping?.setAccount(accountId) ?? false;
