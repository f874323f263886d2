/*
 * Simulates several tabs of one browser in memory, to test how they agree on which one runs the
 * Studio. Tabs opened by `createBrowser` share a set of channels, which carries their messages,
 * and a queue, which stands for the on-air lock. Fake timers drive both the message delay and the
 * claim timeout, so a test acts, calls `wait` and then reads `state()`. Promise callbacks do not
 * run during `wait`; a change seen right after it came from a message or a timer.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { CLAIM_WAIT_MS, createSingleStudioTab, type TabChannel } from './singleStudioTab';

/** Opens tabs of one browser. Each gets the messages of the others. */
const createBrowser = () => {
  const channels = new Set<TabChannel>();
  /** The tabs that hold or wait for the lock. A tab that crashes releases it. */
  const queue: { owner: string; work: () => unknown }[] = [];
  // Runs the work at the head of the queue and keeps it there until its promise settles, as a lock
  // stays held. Only then does the next owner get its turn.
  const next = async () => {
    await queue[0]?.work();
    if (queue.shift() && queue.length > 0) void next();
  };
  const locksOf = (owner: string) => ({
    request: async (_name: string, work: () => unknown) => {
      // A length of 1 means that the lock was free, so the work starts at once. Later requests
      // wait for `next` to reach them.
      if (queue.push({ owner, work }) === 1) void next();
    },
  });
  const openTab = (tabId: string) => {
    const channel: TabChannel = {
      onmessage: null,
      postMessage: (data) => {
        // The delay makes delivery asynchronous. The receivers are looked up when the message
        // arrives, so a tab that posts "closed" and then closes its channel is still heard by the
        // others.
        setTimeout(() => {
          for (const other of channels) if (other !== channel) other.onmessage?.({ data } as MessageEvent);
        }, 1);
      },
      close: () => channels.delete(channel),
    };
    channels.add(channel);
    const tab = createSingleStudioTab({ channel, tabId, locks: locksOf(tabId) as never });
    tab.start();
    return tab;
  };
  const crash = (tabId: string) => {
    // Only the owner at the head holds the lock; for another tab this does nothing.
    if (queue[0]?.owner !== tabId) return;
    queue.shift();
    void next();
  };
  return Object.assign(openTab, { crash });
};
/**
 * Advances 402 ms. A claim arrives after 1 ms and an objection after 2 ms, both well before the
 * claim timer fires at 400 ms.
 */
const wait = () => vi.advanceTimersByTime(CLAIM_WAIT_MS + 2);
let openTab: ReturnType<typeof createBrowser>;
beforeEach(() => {
  vi.useFakeTimers();
  openTab = createBrowser();
  // Vitest runs the returned function after each test.
  return () => vi.useRealTimers();
});

test('the newest tab takes the Studio, and the older one may take it back', () => {
  const first = openTab('1');
  expect(first.state().role).toBe('checking');
  wait();
  const second = openTab('2');
  wait();
  expect(first.state()).toEqual({ role: 'elsewhere', otherVero: false });
  expect(second.state().role).toBe('active');
  first.start();
  wait();
  expect([first.state().role, second.state().role]).toEqual(['active', 'elsewhere']);
});

test('a tab on air keeps the Studio until its broadcast ends', () => {
  const first = openTab('1');
  wait();
  first.reportVero(true);
  const second = openTab('2');
  wait();
  expect(first.state().role).toBe('active');
  expect(second.state()).toEqual({ role: 'elsewhere', otherVero: true });
  // Asking again ends the same way: the tab on air answers the new claim with another objection.
  second.start();
  wait();
  expect(second.state()).toEqual({ role: 'elsewhere', otherVero: true });
  // The "vero" message brings this change, because the test has no `await` in which the lock could
  // pass on.
  first.reportVero(false);
  wait();
  expect(second.state()).toEqual({ role: 'elsewhere', otherVero: false });
  second.start();
  wait();
  expect(first.state().role).toBe('elsewhere');
});

test('after a tab was closed on air, a waiting tab does not take the Studio by itself', () => {
  const first = openTab('1');
  wait();
  first.reportVero(true);
  const second = openTab('2');
  wait();
  first.close();
  wait();
  expect(second.state()).toEqual({ role: 'elsewhere', otherVero: false });
});

test('a tab that crashed on air does not block the Studio', async () => {
  // The tab goes on air while still "checking", so it posts no "vero" message. It holds the lock,
  // though, and objects to claims once it is active.
  openTab('1').reportVero(true);
  wait();
  const second = openTab('2');
  wait();
  expect(second.state()).toEqual({ role: 'elsewhere', otherVero: true });
  // A crash posts nothing. Only the freed lock, which runs the work that the second tab had
  // queued, can clear `otherVero`.
  openTab.crash('1');
  await Promise.resolve();
  expect(second.state()).toEqual({ role: 'elsewhere', otherVero: false });
});

test('if two tabs start together, neither takes the Studio, and the operator can use either', () => {
  const first = openTab('1');
  const second = openTab('2');
  // Both claims are already on their way when the first arrives. Each tab hears the other's while
  // "checking", gives up and cancels its own timer.
  wait();
  expect([first.state().role, second.state().role]).toEqual(['elsewhere', 'elsewhere']);
  second.start();
  wait();
  expect([first.state().role, second.state().role]).toEqual(['elsewhere', 'active']);
});

test('without a channel every tab runs the Studio', () => {
  const tab = createSingleStudioTab({ tabId: '1' });
  tab.start();
  expect(tab.state()).toEqual({ role: 'active', otherVero: false });
});
