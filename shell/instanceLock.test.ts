/*
 * Runs the lock against real sockets in a temporary profile folder: the second start gets false,
 * and its arguments reach the first.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createInstanceLock } from './instanceLock';

test('of two starts with one profile, the second hands its arguments to the first', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'varnelo-lock-'));
  const first = createInstanceLock();
  // Subscribed before the second start, since the arguments can arrive before its `take` resolves.
  const heard = new Promise((resolve) => first.onSecondStart(resolve));
  const given = ['program', 'varnelo-studio://production/join?code=ABC123'];
  expect(await first.take(profile, [])).toBe(true);
  expect(await createInstanceLock().take(profile, given)).toBe(false);
  expect(await heard).toEqual(given);
  expect(await createInstanceLock().take(join(profile, 'another'), [])).toBe(true);
  rmSync(profile, { recursive: true });
});
