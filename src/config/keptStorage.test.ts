/*
 * Plays through crashes, full disks and lost connections, and checks which text the next start
 * finds. The maps for the browser and the host outlive a page, so a second `startPage` on the same
 * computer acts as a restart. Copies to the host run in the background and are tried again after
 * five seconds, so the tests move a fake clock to let them finish.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StoredItem, StoredItemPlace } from '../../bridge/app/pageStorage';
import { createStore } from '../store';
import { createKeptStorage } from './keptStorage';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * Both accounts use the same key, so only the account keeps their items apart.
 */
const ADA = { account: 'ada', key: 'varnelo-production' };
const ELI = { account: 'eli', key: 'varnelo-production' };

/** A computer on which the host and the browser each have a copy, and can lose it. */
const computer = () => {
  const files = new Map<string, StoredItemPlace & StoredItem>();
  // A text in `refuses` makes the host answer with that failure, while a lost connection makes the
  // write throw. `room` is the longest single text that the browser accepts, not a total.
  const disk = { refuses: '', room: Infinity, isConnected: true };
  const host = {
    read: async ({ account }: Pick<StoredItemPlace, 'account'>) => ({
      ok: true as const,
      items: [...files.values()].filter((item) => item.account === account),
    }),
    write: async (item: StoredItemPlace & StoredItem) => {
      if (!disk.isConnected) throw new Error('The Studio has ended.');
      if (disk.refuses) return { ok: false as const, message: disk.refuses };
      files.set(`${item.account} ${item.key}`, item);
      return { ok: true as const };
    },
  };
  const browser = new Map<string, string>();
  // Restores the accounts in the given order. An account that is left out has no revision on this
  // page, so its changes stay in the browser.
  const startPage = async (...accounts: (string | null)[]) => {
    const trouble = createStore<string | undefined>(undefined);
    const kept = createKeptStorage({
      browser: {
        getItem: (name) => browser.get(name) ?? null,
        removeItem: (name) => browser.delete(name),
        setItem: (name, text) => {
          if (text.length > disk.room) throw new Error('The quota has been exceeded.');
          browser.set(name, text);
        },
        names: () => [...browser.keys()],
      },
      host,
      trouble,
    });
    for (const account of accounts) await kept.restore(account);
    return { ...kept, trouble };
  };
  return { files, disk, browser, startPage };
};

type Computer = ReturnType<typeof computer>;
/**
 * Without a snapshot the browser ends up empty; with one it goes back to that moment, revision
 * included.
 */
const forget = (browser: Computer['browser'], snapshot = new Map<string, string>()) => {
  browser.clear();
  for (const [name, text] of snapshot) browser.set(name, text);
};

test.each<{ name: string; crash: (given: Computer & { earlier: Map<string, string> }) => void; found: string }>([
  { name: 'a browser that has lost everything', crash: ({ browser }) => forget(browser), found: 'second' },
  {
    name: 'a browser that is minutes behind',
    crash: ({ browser, earlier }) => forget(browser, earlier),
    found: 'second',
  },
  { name: 'a host whose copy is gone', crash: ({ files }) => files.clear(), found: 'second' },
  {
    name: 'a text that reached the browser only',
    // The revision stays at 2, the same as the host's, so the host's "second" does not count as
    // newer. The browser's "third" wins and is copied to the host.
    crash: ({ browser }) => browser.set('acct:ada:varnelo-production', 'third'),
    found: 'third',
  },
])('after $name the newest text is there, in both places', async ({ crash, found }) => {
  const given = computer();
  const { browser, files, startPage } = given;
  const page = await startPage('ada');
  page.setItem(ADA, 'first');
  // Holds "first" with revision 1, because the revision is stored before the write to the host is
  // awaited. The host later has "second" with revision 2, and so wins over this snapshot.
  const earlier = new Map(browser);
  page.setItem(ADA, 'second');
  await vi.runAllTimersAsync();
  crash({ ...given, earlier });
  const next = await startPage('ada');
  // `restore` does not wait for the copies that it starts, so they need this time to reach the
  // host.
  await vi.runAllTimersAsync();
  expect(next.getItem(ADA)).toBe(found);
  expect([browser.get('acct:ada:varnelo-production'), files.get('ada varnelo-production')?.text]).toEqual([
    found,
    found,
  ]);
});

test('items of an earlier release are read from the browser, and copied to the host', async () => {
  const { browser, files, startPage } = computer();
  browser.set('acct:ada:varnelo-production', 'old work').set('varnelo-session', 'a token');
  const page = await startPage(null, 'ada');
  await vi.runAllTimersAsync();
  expect(page.getItem(ADA)).toBe('old work');
  // The session key was restored too, with the shared items, but it must never be copied to the
  // host.
  expect([...files.keys()]).toEqual(['ada varnelo-production']);
});

test('a full disk is reported, and the newest text is written once there is room', async () => {
  const { disk, files, startPage } = computer();
  const page = await startPage('ada');
  disk.refuses = 'The disk is full.';
  page.setItem(ADA, 'first');
  await vi.advanceTimersByTimeAsync(1);
  expect(page.trouble.getState()).toBe('The disk is full.');
  page.setItem(ADA, 'second');
  // The retry of "first" is dropped because a newer text has replaced it. "second" is refused
  // again after about 5 seconds, so its next try comes at about 10, once the disk has room.
  await vi.advanceTimersByTimeAsync(9000);
  disk.refuses = '';
  await vi.advanceTimersByTimeAsync(5000);
  expect([files.get('ada varnelo-production')?.text, page.trouble.getState()]).toEqual(['second', undefined]);
});

test('a lost connection is not reported as a full disk, and the newest text follows when it is back', async () => {
  const { disk, files, startPage } = computer();
  const page = await startPage('ada');
  disk.isConnected = false;
  page.setItem(ADA, 'first');
  // Still before the retry at 5 seconds. The next wait ends at 6 seconds, and so includes it.
  await vi.advanceTimersByTimeAsync(4000);
  expect([files.size, page.trouble.getState()]).toEqual([0, undefined]);
  disk.isConnected = true;
  await vi.advanceTimersByTimeAsync(2000);
  expect(files.get('ada varnelo-production')?.text).toBe('first');
});

test('a text that does not fit into the browser is there after a restart, not the older one', async () => {
  const { disk, startPage } = computer();
  const page = await startPage('ada');
  page.setItem(ADA, 'short');
  disk.room = 10;
  // These 16 characters exceed the room of 10. The browser's "short" is removed, and the page
  // keeps the new text in memory.
  page.setItem(ADA, 'longer than that');
  await vi.runAllTimersAsync();
  expect(page.getItem(ADA)).toBe('longer than that');
  // The revision fitted into the browser, so the host's copy is not newer. It is used because the
  // browser has no text for this item.
  expect((await startPage('ada')).getItem(ADA)).toBe('longer than that');
});

test('an account that was not restored does not overwrite its items on the host', async () => {
  const { browser, files, startPage } = computer();
  (await startPage('eli')).setItem(ELI, 'his work');
  await vi.runAllTimersAsync();
  forget(browser);
  // Before the page reloads for his account, it may still write default values.
  (await startPage('ada')).setItem(ELI, 'nothing yet');
  await vi.runAllTimersAsync();
  expect(files.get('eli varnelo-production')?.text).toBe('his work');
  // The default value was stored without a revision, which counts as 0. The host's revision 1 is
  // newer, so "his work" replaces it.
  expect((await startPage('eli')).getItem(ELI)).toBe('his work');
});

test.each(['everything', 'the removal'])('a removed item does not come back when a crash loses %s', async (lost) => {
  const { browser, startPage } = computer();
  const page = await startPage('ada');
  page.setItem(ADA, 'first');
  const earlier = new Map(browser);
  page.removeItem(ADA);
  await vi.runAllTimersAsync();
  forget(browser, lost === 'everything' ? undefined : earlier);
  // The host keeps the removal as a null text with revision 2. That is newer than an empty browser
  // (0) and than the snapshot (1), so "first" is deleted or stays away.
  expect((await startPage('ada')).getItem(ADA)).toBeNull();
});
