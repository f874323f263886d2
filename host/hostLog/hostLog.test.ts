/*
 * Checks which events the host log keeps, what a line looks like, how rotation limits the folder,
 * and how writing recovers after a failure. The writing tests use real temporary folders from one
 * helper, which are removed after each test.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { createHostLog, shouldPersist } from './hostLog';

const folders: string[] = [];
// `splice(0)` empties the list while handing over its folders, so the next test starts with none.
afterEach(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true });
});

const logIn = (given: { maxBytes?: number; redact?: (line: string) => string } = {}) => {
  const dir = mkdtempSync(join(tmpdir(), 'varnelo-log-'));
  folders.push(dir);
  return { dir, log: createHostLog({ dir, now: () => 0, ...given }) };
};

test.each([
  { category: ' Stream ', level: 'INFO', kept: true },
  { category: 'update', level: 'info', kept: false },
  { category: 'update', level: 'warn', kept: true },
  { category: 'health', level: 'error', kept: false },
  { category: '', level: 'info', kept: false },
  { category: '', level: 'error', kept: true },
])('"$category" at $level is kept: $kept', ({ category, level, kept }) => {
  expect(shouldPersist(category, level)).toBe(kept);
});

test('a line has its time, level and category, and is redacted as a whole', () => {
  const { dir, log } = logIn({ redact: (line) => line.replace('secret', '***') });
  expect(log.warn('', 'secret')).toBe(true);
  expect(readFileSync(join(dir, 'main.log'), 'utf8')).toBe('1970-01-01T00:00:00.000Z [WARN] [app] ***\n');
});

test('the files stay within their number and size', () => {
  // The messages are single digits, so every line has this length and two of them fill a file
  // exactly.
  const line = '1970-01-01T00:00:00.000Z [INFO] [app] 1\n'.length;
  const { dir, log } = logIn({ maxBytes: line * 2 });
  writeFileSync(join(dir, 'main.7.log'), 'stray');
  for (const number of Array(17).keys()) log.info('app', String(number % 10));
  expect(readdirSync(dir).sort()).toEqual(['main.1.log', 'main.2.log', 'main.3.log', 'main.4.log', 'main.log']);
  expect(readFileSync(join(dir, 'main.log'), 'utf8').endsWith(' 6\n')).toBe(true);
  expect(readFileSync(join(dir, 'main.1.log'), 'utf8')).toHaveLength(line * 2);
});

test('a failed write returns false, and the next one is tried again', () => {
  const { dir } = logIn();
  // A file in the place of the parent folder makes creating the log folder fail until it is
  // removed.
  const blocked = join(dir, 'file');
  writeFileSync(blocked, '');
  const log = createHostLog({ dir: join(blocked, 'logs') });
  expect(log.info('app', 'lost')).toBe(false);
  rmSync(blocked);
  expect(log.info('app', 'written')).toBe(true);
});
