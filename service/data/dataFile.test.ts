import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { expect, onTestFinished, test } from 'vitest';
import { createDataFile } from './dataFile';

const openFile = () => {
  const folder = mkdtempSync(join(tmpdir(), 'data-file-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'list.json');
  return { path, file: createDataFile<Record<string, number>>(path, {}) };
};

/** As another process that is slow. */
const CHANGE_SLOWLY = `
const { workerData: path, parentPort } = require('node:worker_threads');
const { writeFileSync, rmSync } = require('node:fs');
writeFileSync(path + '.lock', '', { flag: 'wx' });
parentPort.postMessage('changing');
Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
writeFileSync(path, '{"theirs":1}');
rmSync(path + '.lock');
`;

test('what two change at the same moment is kept, both of it', async () => {
  const { path, file } = openFile();
  file.update((content) => content);
  const other = new Worker(CHANGE_SLOWLY, { eval: true, workerData: path });
  await once(other, 'message');
  file.update((content) => ({ ...content, ours: 2 }));
  expect(file.read()).toEqual({ theirs: 1, ours: 2 });
});

test('somebody who was killed in the middle of a change holds nobody up for long', () => {
  const { path, file } = openFile();
  writeFileSync(`${path}.lock`, '');
  file.update((content) => ({ ...content, ours: 2 }));
  expect([file.read(), existsSync(`${path}.lock`)]).toEqual([{ ours: 2 }, false]);
});
