/*
 * Plays both starts within one process, as separate locks that compete for a temporary profile
 * folder made anew for each test.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createInstanceLock } from './instanceLock';

let profile = '';
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'varnelo-lock-'));
});
afterEach(() => rmSync(profile, { recursive: true }));

const given = ['program', 'varnelo-studio://production/join?code=ABC123'];

test('a second start with the same profile passes its arguments to the first', async () => {
  const first = createInstanceLock();
  expect(await first.take(profile, [])).toBe(true);
  const second = createInstanceLock().take(profile, given);
  // Gives the second start time to connect before anyone can decide, so that its arguments go
  // through the waiting list that `answerStarts` empties.
  await sleep(100);
  const takeOver = vi.fn(() => true);
  first.answerStarts(takeOver);
  expect(await second).toBe(false);
  expect(takeOver).toHaveBeenCalledWith(given);
  expect(await createInstanceLock().take(join(profile, 'another'), [])).toBe(true);
});

test('a start fails when the running Studio does not answer', async () => {
  // Nobody calls `answerStarts` here, so the connection stays open without a reply until 100 ms of
  // silence make the second `take` reject.
  await createInstanceLock().take(profile, []);
  await expect(createInstanceLock({ answerWithinMs: 100 }).take(profile, given)).rejects.toThrow('is not responding');
});
