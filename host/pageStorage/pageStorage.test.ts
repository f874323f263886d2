/*
 * Checks page storage against real files in a temporary folder that is new for each test. The
 * tests write items through the storage, then damage, block or inspect the files directly, and
 * compare what a read returns. They therefore depend on the file names and the file format, and
 * one needs `/dev/full`, which Linux provides.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createPageStorage } from './pageStorage';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-page-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const production = { account: 'ada', key: 'varnelo:production' };
/**
 * Repeats the storage's own naming, so both must change together: the key `varnelo:production` is
 * stored as `varnelo%3Aproduction.item`.
 */
const fileOf = (key: string) => join(folder, 'account-ada', `${encodeURIComponent(key)}.item`);

test('each account reads the latest version of its own items', async () => {
  const { write, read } = createPageStorage(folder);
  const text = 'Zeilen\r\nund "Zeichen" 🎬\n';
  // The writes start together. The first is large, so without ordering by item it could finish
  // last and replace revision 2.
  await Promise.all([
    write({ ...production, revision: 1, text: 'A'.repeat(3_000_000) }),
    write({ ...production, revision: 2, text }),
    write({ account: null, key: 'varnelo:production', revision: 7, text: 'of everybody' }),
    write({ account: '../ada', key: '../../x', revision: 1, text: 'elsewhere' }),
    write({ account: 'ada', key: 'gone', revision: 3, text: 'x' }),
    write({ account: 'ada', key: 'gone', revision: 4, text: null }),
  ]);
  // A second storage on the same folder shows that the items come from disk and not from memory.
  const next = createPageStorage(folder);
  // Reading promises no order, hence the sorting. The removed item still appears with its revision
  // and a null text.
  expect((await next.read('ada')).toSorted((one, other) => one.revision - other.revision)).toEqual([
    { key: production.key, revision: 2, text },
    { key: 'gone', revision: 4, text: null },
  ]);
  expect(await next.read('../ada')).toEqual([{ key: '../../x', revision: 1, text: 'elsewhere' }]);
  expect(await read('nobody')).toEqual([]);
  expect(readdirSync(folder).length).toBe(4);
});

test('a full disk keeps the existing item, and files left by a crash are removed', async () => {
  const { write, read } = createPageStorage(folder);
  await write({ ...production, revision: 1, text: 'first' });
  // The link occupies the temporary name that this process writes to, so the write fails with
  // ENOSPC before it touches the item.
  symlinkSync('/dev/full', `${fileOf(production.key)}.${process.pid}.tmp`);
  await expect(write({ ...production, revision: 2, text: 'second' })).rejects.toThrow('ENOSPC');
  writeFileSync(`${fileOf(production.key)}.1.tmp`, 'half an it');
  expect(await read('ada')).toEqual([{ key: production.key, revision: 1, text: 'first' }]);
  // The read has removed both temporary files. Had the link stayed, the next write would fail too.
  expect(readdirSync(join(folder, 'account-ada')).length).toBe(1);
  await write({ ...production, revision: 3, text: 'third' });
  expect(await read('ada')).toEqual([{ key: production.key, revision: 3, text: 'third' }]);
});

test('a damaged file does not affect other items, and counts as the oldest version', async () => {
  const { write, read } = createPageStorage(folder);
  await write({ ...production, revision: 5, text: '{}' });
  await write({ account: 'ada', key: 'other', revision: 6, text: 'whole' });
  // An empty file has lost its revision line, so it reads as revision 0 and any real revision is
  // newer.
  truncateSync(fileOf(production.key), 0);
  // This name is not valid percent-encoding and cannot be decoded to a key, so the file must be
  // skipped without failing the read.
  writeFileSync(join(folder, 'account-ada', '%E0%A4%A.item'), 'no name');
  expect((await read('ada')).toSorted((a, b) => b.revision - a.revision)).toEqual([
    { key: 'other', revision: 6, text: 'whole' },
    { key: production.key, revision: 0, text: '' },
  ]);
});

test('an item that was set aside is no longer read, but kept', async () => {
  const { write, setAside, read } = createPageStorage(folder);
  // Deliberately not awaited: `setAside` has to take its turn after the pending write, or the item
  // could reappear.
  write({ ...production, revision: 1, text: 'unreadable' });
  await setAside(production);
  expect(await read('ada')).toEqual([]);
  const [name = ''] = readdirSync(join(folder, 'unreadable'));
  // The file holds the revision, a line break and then the unchanged text.
  expect(readFileSync(join(folder, 'unreadable', name), 'utf8')).toBe('1\nunreadable');
});
