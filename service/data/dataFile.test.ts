/*
 * Checks how a data file behaves when other processes, failures and restarts get in its way. The
 * tests act on the real file and its `.lock` neighbor in a temporary folder, then compare what the
 * open instance returns with what a fresh one reads from disk.
 */
import { once } from 'node:events';
import { chownSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createDataFile } from './dataFile';

/**
 * Each test gets its own folder, which is removed when the test ends.
 */
const openFile = () => {
  const folder = mkdtempSync(join(tmpdir(), 'data-file-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'list.json');
  return { path, file: createDataFile<Record<string, number>>(path, {}) };
};

/** Changes the file like another, slow process. */
const CHANGE_SLOWLY = `
const { workerData: path, parentPort } = require('node:worker_threads');
const { writeFileSync, rmSync } = require('node:fs');
writeFileSync(path + '.lock', '', { flag: 'wx' });
parentPort.postMessage('changing');
Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
writeFileSync(path, '{"theirs":1}');
rmSync(path + '.lock');
`;

test('two changes at the same moment are both kept', async () => {
  const { path, file } = openFile();
  file.update((content) => content);
  const other = new Worker(CHANGE_SLOWLY, { eval: true, workerData: path });
  // The message is sent once the lock exists, so the update below is certain to meet it. The
  // worker then holds it for 200 ms.
  await once(other, 'message');
  file.update((content) => ({ ...content, ours: 2 }));
  // `theirs` is written while our update waits, so it survives only if the content is read after
  // the lock is gone.
  expect(file.read()).toEqual({ theirs: 1, ours: 2 });
});

test('a process that was killed in the middle of a change does not block others for long', () => {
  const { path, file } = openFile();
  // A lock that nobody will remove.
  writeFileSync(`${path}.lock`, '');
  file.update((content) => ({ ...content, ours: 2 }));
  expect([file.read(), existsSync(`${path}.lock`)]).toEqual([{ ours: 2 }, false]);
});

test('a file that cannot be read for a moment is neither given up nor set aside', () => {
  const said = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => said.mockRestore());
  const { path, file } = openFile();
  file.update(() => ({ ours: 1 }));
  rmSync(path);
  // A folder in place of the file makes reading fail, even for root.
  mkdirSync(path);
  // Two failed reads return the last known content and report the trouble once.
  expect([file.read(), file.read(), said.mock.calls.length]).toEqual([{ ours: 1 }, { ours: 1 }, 1]);
  // A fresh instance has no earlier content to fall back on, so it must throw.
  expect(() => createDataFile(path, {}).read()).toThrow();
  rmSync(path, { recursive: true });
  writeFileSync(path, '{"theirs":1}');
  // A lone `list.json` shows that no copy was put aside.
  expect([file.read(), readdirSync(dirname(path))]).toEqual([{ theirs: 1 }, ['list.json']]);
});

test('a change that cannot be written does not come into force with the next one', () => {
  const { path, file } = openFile();
  // JSON cannot hold a BigInt, so the writing fails after the change was computed.
  expect(() => file.update(() => ({ ours: 1n as unknown as number }))).toThrow();
  file.update((content) => ({ ...content, theirs: 2 }));
  expect(createDataFile(path, {}).read()).toEqual({ theirs: 2 });
});

test('an unchanged file is not written, so that the service starts on a full disk', () => {
  const { path, file } = openFile();
  file.update((content) => content);
  const { ino } = statSync(path);
  createDataFile<Record<string, number>>(path, {}).update((content) => content);
  // The same inode shows that the file was not replaced by a new one.
  expect(statSync(path).ino).toBe(ino);
  // A default that the file lacks counts as a change, so this one is written although the callback
  // returns its input.
  createDataFile<Record<string, number>>(path, { secret: 7 }).update((content) => content);
  expect(createDataFile(path, {}).read()).toEqual({ secret: 7 });
});

// Only root may give files away, and `getuid` does not exist on Windows.
test.runIf(process.getuid?.() === 0)('a file that root changes still belongs to the user of the service', () => {
  const { path, file } = openFile();
  // The new file must take over the owner of its folder.
  chownSync(dirname(path), 1234, 1234);
  file.update(() => ({ ours: 1 }));
  expect(statSync(path).uid).toBe(1234);
});
