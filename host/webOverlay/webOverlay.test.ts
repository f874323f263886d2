/*
 * Tests the address rules, the overlay host and the web library without opening a real page. The
 * host gets a substitute for createWebPages that notes each call in `done`, so the tests compare
 * the order of calls as well as the answers. Timers are simulated, and the library writes to a
 * temporary folder that is removed after each test.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { normalizeWebOverlayUrl } from '../../bridge/media/webOverlayRules';
import type { createWebPages } from '../../shell/index';
import { createWebLibrary } from './webLibrary';
import { createWebOverlayHost } from './webOverlayHost';

test.each([
  { typed: ' score.example.com/live?a=1 ', url: 'https://score.example.com/live?a=1' },
  { typed: 'localhost/timer', url: 'https://localhost/timer' },
  { typed: '10.0.0.5:8443/x', url: 'https://10.0.0.5:8443/x' },
  { typed: '  ', message: 'Enter the address of the overlay page.' },
  { typed: 'hello', message: 'That is not a complete web address.' },
  { typed: '42', message: 'That is not a complete web address.' },
  { typed: 'http://a.test', message: 'Web Overlay requires https.' },
  { typed: 'FTP://a.test', message: 'ftp addresses cannot be used as an overlay. Use an https page.' },
  { typed: 'myhost:3000', message: 'myhost addresses' },
  { typed: 'javascript:alert(1)', message: 'javascript addresses' },
])('the address "$typed"', ({ typed, url, message }) => {
  const checked = normalizeWebOverlayUrl(typed);
  // A refused address fails a row that expects a url, and an accepted one fails a row that expects
  // a message, because `url` is undefined there. Messages are compared in part, since the last
  // rows contain only their beginning.
  if (checked.ok) expect(checked.url).toBe(url);
  else expect(checked.message).toContain(message);
});

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-web-'));
  // Must come before a test creates its host, or the refresh intervals would run on the real
  // clock.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Builds a host on recorded pages. `done` has the page calls in order, `errors` the messages for
 * the operator.
 */
const hostOf = () => {
  const done: string[] = [];
  const errors: string[] = [];
  // Keeps the callbacks that the host passes to openPages, so that a test can report a page
  // failure itself.
  let events: Parameters<typeof createWebPages>[0] | undefined;
  const note =
    (what: string) =>
    (id = ''): void =>
      void done.push(`${what} ${id}`);
  const overlays = createWebOverlayHost({
    origin: 'http://studio.localhost',
    openPages: (given) => {
      events = given;
      const open = async (id: string, address: string) => {
        done.push(`open ${id} ${address}`);
        return `http://127.0.0.1/${id}`;
      };
      return {
        open,
        reload: note('reload'),
        input: note('input'),
        letGo: () => {},
        close: note('close'),
        end: () => {},
      };
    },
    onPainted: () => {},
    onError: (_id, message) => errors.push(message),
  });
  // Width and height of 0 make the host use its default size. The default address contains a key,
  // which the test of failure messages needs.
  const open = (id: string, url = 'https://alerts.test/key-4711', refreshSeconds = 0, interactive = false) =>
    overlays.open({ id, url, width: 0, height: 0, refreshSeconds, interactive });
  return { ...overlays, open, done, errors, events: () => events };
};

test('a reloaded page keeps its overlays, and closes the others', async () => {
  const { open, keepOnly, done } = hostOf();
  await open('a');
  await open('b');
  // The second open with the same address only returns the running overlay, so `done` gets no
  // third entry from it.
  expect(await open('a')).toMatchObject({ reused: true, width: 1920, height: 1080, pictures: 'http://127.0.0.1/a' });
  keepOnly(['a']);
  // With another address the old page is closed before the new one is opened, as the order of the
  // last two entries shows.
  await open('a', 'https://other.test');
  expect(done).toEqual([
    'open a https://alerts.test/key-4711',
    'open b https://alerts.test/key-4711',
    'close b',
    'close a',
    'open a https://other.test/',
  ]);
});

test('the refresh timer ends with its overlay, and restarts with each setting', async () => {
  const { open, setRefresh, close, done } = hostOf();
  // Two seconds is shorter than the host allows. No reload may happen in the first 4999 ms,
  // although the wanted interval would have passed twice.
  await open('a', undefined, 2);
  vi.advanceTimersByTime(4999);
  // Replaces the first timer one millisecond before five seconds are over. The new interval counts
  // from here, so exactly one reload follows in the next 30 seconds.
  setRefresh('a', 30);
  vi.advanceTimersByTime(30_000);
  close('a');
  // Two more reloads would be due in this minute if closing left the timer running.
  vi.advanceTimersByTime(60_000);
  expect(done.filter((each) => each.startsWith('reload'))).toEqual(['reload a']);
});

test('input reaches only a page in interaction mode', async () => {
  const { open, sendInput, setInteractive } = hostOf();
  const typed = { type: 'char', keyCode: 'a' };
  expect(sendInput('a', typed)).toMatchObject({ message: 'That overlay is not open.' });
  await open('a');
  expect(sendInput('a', typed)).toMatchObject({ message: 'That overlay is not in interaction mode.' });
  setInteractive('a', true);
  // Neither a number nor an object without a `type` counts as an event. Once both are filtered
  // out, nothing is left to deliver.
  expect(sendInput('a', [5, {}])).toMatchObject({ message: 'No input event was supplied.' });
  // A list is delivered as a whole, while the calls above pass a single event without a list.
  expect(sendInput('a', [typed, typed])).toEqual({ ok: true, delivered: 2 });
});

test('a failure contains the host name, but never the key in the address', async () => {
  const { open, errors, events } = hostOf();
  await open('a');
  // Only a page that could not be loaded is named by its host. The path `key-4711` must not appear
  // in either message.
  events()?.failed('a', { kind: 'unloaded', reason: 'the server is down' });
  events()?.failed('a', { kind: 'crashed', reason: 'crashed' });
  expect(errors).toEqual([
    'alerts.test could not be loaded (the server is down)',
    'the overlay page stopped responding (crashed)',
  ]);
});

test('the library remembers the last 40 pages with their settings', () => {
  const file = join(folder, 'Library', 'web-library.json');
  let time = 0;
  // The clock advances by one with each reading, so `usedAtMs: 2` belongs to the second page
  // remembered.
  const library = createWebLibrary({ file: () => file, now: () => ++time });
  library.remember({ url: 'https://a.test/Score', name: 'Score', width: 300, refreshSeconds: 30, interactive: true });
  // Differs from the first address only in its capitals, so it updates that entry and its spelling
  // replaces the old one. The width of 0 and the missing name and refresh time keep their
  // remembered values, while an explicit `interactive: false` replaces true.
  library.remember({ url: 'https://A.test/score', width: 0, interactive: false });
  expect(library.list()).toEqual([
    {
      url: 'https://a.test/score',
      name: 'Score',
      width: 300,
      height: 1080,
      refreshSeconds: 30,
      reloadOnSceneActivation: false,
      interactive: false,
      usedAtMs: 2,
    },
  ]);
  // With `a.test` these would be 41 pages, so the oldest drops out at the limit of 40. Forgetting
  // number 40 leaves 39 to 1, newest first.
  for (let number = 1; number <= 40; number += 1) library.remember({ url: `https://${number}.test` });
  library.forget('https://40.TEST');
  expect(library.list().map(({ url }) => url)).toEqual(
    Array.from({ length: 39 }, (_one, index) => `https://${39 - index}.test/`),
  );
  expect([library.remember({ url: 'file:///etc/passwd' }), library.forget('hello')]).toEqual([false, false]);

  // A file cut off in the middle of its JSON reads as an empty list. The next page remembered
  // writes a complete file again.
  writeFileSync(file, '{"items": [{"url":');
  expect(library.list()).toEqual([]);
  library.remember({ url: 'https://a.test' });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ version: 1, items: [{ url: 'https://a.test/' }] });
});
