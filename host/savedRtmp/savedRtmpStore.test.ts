/*
 * Runs the store against a real file in a temporary folder that is made anew for each test. Every
 * call of the helper that opens a store gives a separate store on that same file, so whatever a
 * second one sees must have gone through the disk. The cipher and the clock are replaced, which
 * lets a test act as another user of the computer or move time forward without waiting.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createSavedRtmpStore } from './savedRtmpStore';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-saved-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const file = () => join(folder, 'saved.json');
const START = Date.parse('2026-05-01T10:00:00Z');

/**
 * The clock starts at the same moment for each store and moves only through `pass`. `user` must be
 * one character long, because decrypting cuts off exactly one.
 */
const open = ({ available = true, user = 'a' } = {}) => {
  let now = START;
  const store = createSavedRtmpStore({
    file: file(),
    log: () => {},
    now: () => now,
    cipher: {
      isAvailable: () => available,
      // Puts the user in front of the reversed text, so that decrypting as somebody else throws.
      encrypt: (text) => Buffer.from(`${user}${text.split('').reverse().join('')}`),
      decrypt: (bytes) => {
        const text = Buffer.from(bytes).toString();
        if (!text.startsWith(user)) throw new Error('Written by somebody else.');
        return text.slice(1).split('').reverse().join('');
      },
    },
  });
  return {
    ...store,
    pass: (ms: number) => {
      now += ms;
    },
  };
};
const hall = { name: 'Hall', rtmpUrl: 'rtmp://a.example/live', streamKey: 'hall-key' };

test('a key is returned only to its own account, and is never stored unencrypted', () => {
  const saved = open().save('u1', hall);
  expect(saved).toMatchObject({ ok: true, item: { name: 'Hall', keyHint: '••••-key', keyReadable: true } });
  const id = saved.ok ? saved.item.id : '';
  expect(open().reveal('u1', id)).toEqual({ ...hall, platform: 'rtmp' });
  // Here `u2` knows the right id and still gets nothing, since the id is looked up only in the
  // list of the given account.
  expect([open().reveal('u2', id), open().list('u2'), open().remove('u2', id)]).toEqual([undefined, [], false]);
  expect(readFileSync(file(), 'utf8')).not.toMatch(/hall-key|keyHint/);

  // The same account under another user of the computer still sees the entry and can delete it,
  // because neither needs the key.
  const elsewhere = open({ user: 'b' });
  expect(elsewhere.list('u1')).toMatchObject([{ name: 'Hall', keyHint: '', keyReadable: false }]);
  expect(elsewhere.reveal('u1', id)).toBeUndefined();
  expect(elsewhere.remove('u1', id)).toBe(true);
  expect(open().list('u1')).toEqual([]);
});

test.each([
  { account: '../u', input: hall, code: 'NO_ACCOUNT' },
  { account: 'u1', input: hall, available: false, code: 'NO_ENCRYPTION' },
  { account: 'u1', input: { ...hall, streamKey: ' ' }, code: 'INVALID' },
  { account: 'u1', input: { ...hall, streamKey: 'k'.repeat(501) }, code: 'INVALID' },
  { account: 'u1', input: { ...hall, rtmpUrl: 'rtmp://' }, code: 'INVALID' },
  { account: 'u1', input: { ...hall, rtmpUrl: 'https://a.example/live' }, code: 'INVALID' },
  { account: 'u1', input: { ...hall, rtmpUrl: 'rtmp://a b' }, code: 'INVALID' },
  { account: 'u1', input: { ...hall, rtmpUrl: 'RTMPS://a.example/live' }, code: undefined },
])('$input for $account gives $code', ({ account, input, available, code }) => {
  const answer = open({ available }).save(account, input);
  expect(answer.ok ? undefined : answer.code).toBe(code);
});

test('entries are unique, keep their position when edited, and are limited to 50', () => {
  const store = open();
  // The address is the same each time, so only the differing keys make these 50 separate entries.
  for (let number = 1; number <= 50; number++) store.save('u1', { ...hall, streamKey: `key-${number}` });
  expect(store.save('u1', hall)).toMatchObject({ code: 'FULL' });
  store.pass(1000);
  // No id is given, so the entry is found by its address and key. The clock has moved by a second,
  // which would show if the edit renewed `savedAt`.
  store.save('u1', { ...hall, name: 'Renamed', streamKey: 'key-2' });
  const items = store.list('u1');
  expect(items).toHaveLength(50);
  expect(items[1]).toMatchObject({ name: 'Renamed', savedAt: '2026-05-01T10:00:00.000Z' });
  // Replacing by id works in a full list, as no entry is added.
  store.save('u1', hall, items[0]?.id);
  expect(store.list('u1')[0]).toMatchObject({ id: items[0]?.id, keyHint: '••••-key' });
});

test('a failure is remembered until a broadcast works or the key changes', () => {
  const store = open();
  const first = store.save('u1', hall);
  const id = first.ok ? first.item.id : '';
  const report = (ok: boolean) => store.report('u1', { ...hall, ok, message: ' Refused. ' });
  const failure = () => store.list('u1')[0]?.lastFailure;
  expect(store.report('u1', { ...hall, streamKey: 'other', ok: true, message: '' })).toBe(false);

  report(false);
  store.save('u1', hall, id);
  expect(failure()).toBe('Refused.');
  // A new key makes the old failure meaningless, so it is cleared. The next save puts the first
  // key back, or the reports below would find no entry.
  store.save('u1', { ...hall, streamKey: 'new' }, id);
  expect(failure()).toBe('');
  store.save('u1', hall, id);

  report(true);
  const { mtimeMs, ino } = statSync(file());
  // One millisecond short of the minute, a repeated success must leave the file untouched, which
  // its time and inode show.
  store.pass(59_999);
  expect(report(true)).toBe(true);
  expect(statSync(file())).toMatchObject({ mtimeMs, ino });
  // A failure is written even within that minute, and the success after it must be written too in
  // order to clear it.
  report(false);
  report(true);
  expect(failure()).toBe('');
});

test('a damaged file is set aside before a new one is written', () => {
  writeFileSync(file(), '{"v":1,"accounts":{"u2":[{"key":');
  expect(open().list('u1')).toEqual([]);
  expect(open().save('u1', hall).ok).toBe(true);
  const [kept = ''] = readdirSync(folder).filter((name) => name.includes('damaged'));
  expect(readFileSync(join(folder, kept), 'utf8')).toContain('"u2"');
});

test('a file that cannot be read is not replaced', () => {
  // A folder in the file's place makes reading fail with an error other than a missing file.
  mkdirSync(file());
  expect(open().save('u1', hall)).toMatchObject({ ok: false, code: 'NOT_STORED' });
  expect(readdirSync(folder)).toEqual(['saved.json']);
});
