import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAccounts } from './accounts';
import { createSignIns } from './signIns';

test('a new password ends every other sign-in at once, and the one that sends a show when that is over', () => {
  vi.useFakeTimers();
  const folder = mkdtempSync(join(tmpdir(), 'sign-ins-'));
  onTestFinished(() => {
    vi.useRealTimers();
    rmSync(folder, { recursive: true });
  });
  const accounts = createAccounts(folder);
  const signIns = createSignIns(accounts);
  const account = accounts.create({ email: 'mara@example.org' });
  const hall = signIns.start(account);
  const laptop = signIns.start(account);
  const phone = signIns.start(account);
  const idOf = (token: string) => signIns.findSignedIn(token)?.signIn.id ?? '';
  const callBy = (bearer: string) => ({ bearer }) as Parameters<typeof signIns.signedIn>[0];
  const idOfHall = idOf(hall.accessToken);
  let isOnAir = true;
  onTestFinished(signIns.watchShows(({ id }) => isOnAir && id === idOfHall));

  signIns.endOthers(account.id, idOf(laptop.accessToken));
  const who = () => [hall, laptop, phone].map(({ accessToken }) => idOf(accessToken) !== '');
  expect(who()).toEqual([true, true, false]);
  vi.advanceTimersByTime(5 * 60 * 60 * 1000);
  expect(signIns.refresh(hall.refreshToken, 'request-1').accessToken).toEqual(expect.any(String));
  expect(() => signIns.signedInAsOwner(callBy(hall.accessToken))).toThrow(/changed on another device/);
  expect(signIns.signedInAsOwner(callBy(laptop.accessToken)).account.id).toBe(account.id);

  // A lost connection may come back.
  isOnAir = false;
  vi.advanceTimersByTime(2 * 60 * 1000);
  expect(who()).toEqual([true, true, false]);
  vi.advanceTimersByTime(2 * 60 * 1000);
  expect(who()).toEqual([false, true, false]);
});
