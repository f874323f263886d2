/*
 * Checks that plain keys reach the current account's values, and which changes of account reload
 * the page. Each test gets a new fake page, whose in-memory storage class is patched by
 * `scopeStorageByAccount`. The tests call the patched methods, or look into the map behind them
 * for the full names.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '../store';
import { ACCOUNT_KEY, scopeStorageByAccount } from './accountStorage';
import { browserStorageOf, createKeptStorage } from './keptStorage';

const pageWith = (stored: Record<string, string> = {}) => {
  // Declared inside the function because scoping replaces methods on the prototype. With a shared
  // class, each page would wrap the methods of the page before it.
  class MemoryStorage {
    values = new Map<string, string>();
    getItem(key: string) {
      return this.values.get(key) ?? null;
    }
    setItem(key: string, value: string) {
      this.values.set(key, value);
    }
    removeItem(key: string) {
      this.values.delete(key);
    }
  }
  const local = new MemoryStorage();
  local.values = new Map(Object.entries(stored));
  const session = new MemoryStorage();
  const reload = vi.fn();
  const tellHost = vi.fn();
  const localStorage = local as unknown as Storage;
  const prototype = MemoryStorage.prototype as unknown as Storage;
  // This must come before the scoping. Bound afterwards, these functions would be the scoped ones,
  // which call the kept storage again without end.
  const browser = browserStorageOf(localStorage, prototype);
  const { setAccount } = scopeStorageByAccount({
    Storage: { prototype },
    localStorage,
    kept: createKeptStorage({ browser, host: undefined, trouble: createStore<string | undefined>(undefined) }),
    reload,
    tellHost,
  });
  return { local, session, reload, tellHost, setAccount, kept: () => Object.fromEntries(local.values) };
};

let page: ReturnType<typeof pageWith>;
beforeEach(() => {
  page = pageWith({ [ACCOUNT_KEY]: 'ines', 'acct:ines:varnelo-layout': 'hers', 'acct:omar:varnelo-layout': 'his' });
});

test('each account has its own preferences, and without an account there are none', () => {
  const { local, setAccount } = page;
  expect(local.getItem('varnelo-layout')).toBe('hers');
  setAccount(null);
  expect(local.getItem('varnelo-layout')).toBeNull();
  // Without an account the key has no place, so neither this write nor the removal may touch the
  // value of ines or omar.
  local.setItem('varnelo-layout', 'lost');
  local.removeItem('varnelo-layout');
  setAccount('omar');
  expect(local.getItem('varnelo-layout')).toBe('his');
  setAccount('ines');
  expect(local.getItem('varnelo-layout')).toBe('hers');
});

// Only keys that start with lower-case "varnelo" get the account's prefix, unless they are in
// `UNSCOPED`. The last two keys pass through unchanged.
test.each([
  ['varnelo:notice', 'acct:ines:varnelo:notice'],
  ['varnelo:lastLoginEmail', 'varnelo:lastLoginEmail'],
  ['varnelo-session', 'varnelo-session'],
  ['VarNelo-notice', 'VarNelo-notice'],
  ['acct:ines:varnelo-x', 'acct:ines:varnelo-x'],
])('%s is kept under %s', (key, place) => {
  page.local.setItem(key, 'x');
  page.session.setItem(key, 'y');
  expect(page.kept()).toHaveProperty([place], 'x');
  expect(page.session.values.has(key)).toBe(true);
  page.local.removeItem(key);
  expect(page.kept()).not.toHaveProperty([place]);
});

test('the page reloads only for another account than its first one', () => {
  const { setAccount, reload, tellHost, kept } = page;
  expect(setAccount('ines')).toBe(false);
  expect(setAccount(null)).toBe(false);
  expect(kept()).not.toHaveProperty([ACCOUNT_KEY]);
  // A return to the account that the page started with needs no reload, since modules read that
  // account's preferences.
  expect(setAccount('ines')).toBe(false);
  expect(reload).not.toHaveBeenCalled();
  expect(setAccount('omar')).toBe(true);
  expect(reload).toHaveBeenCalledOnce();
  expect(kept()[ACCOUNT_KEY]).toBe('omar');
  // Four calls give three messages: the first one named the current account and changed nothing.
  expect(tellHost.mock.calls).toEqual([[null], ['ines'], ['omar']]);
});
