/*
 * Runs sign-ins against a real temporary folder and moves a fake clock where hours have to pass.
 * The shared helper starts three sign-ins of one account, lets one count as sending a show, and
 * ends the others on behalf of the laptop. Two tests then advance time and see which sign-ins
 * remain. The last test needs no fake clock: it blocks the accounts file and renews the sign-in
 * meanwhile.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAccounts } from './accounts';
import { createSignIns } from './signIns';

/** The hall sends a show, and the laptop changes the password. */
const changePassword = () => {
  // Has to come before createSignIns, which notes its starting time, and before watchShows, whose
  // interval must run on the fake clock.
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
  // An ended sign-in gives an empty id, which is how who() tells it from a running one.
  const idOf = (token: string) => signIns.findSignedIn(token)?.signIn.id ?? '';
  const callBy = (bearer: string) => ({ bearer }) as Parameters<typeof signIns.signedIn>[0];
  const idOfHall = idOf(hall.accessToken);
  // An object rather than a plain boolean, so that a test can end the show while the watch keeps
  // its callback.
  const show = { isOnAir: true };
  onTestFinished(signIns.watchShows(({ id }) => show.isOnAir && id === idOfHall));
  // Comes after watchShows, because endOthers asks that callback: the phone ends at once, while
  // the hall is only marked to end with its show.
  signIns.endOthers(account.id, idOf(laptop.accessToken));
  const who = () => [hall, laptop, phone].map(({ accessToken }) => idOf(accessToken) !== '');
  return { account, signIns, hall, laptop, callBy, show, who };
};

test('a new password ends every other sign-in at once, and the one that sends a show when that is over', () => {
  const { account, signIns, hall, laptop, callBy, show, who } = changePassword();
  expect(who()).toEqual([true, true, false]);
  vi.advanceTimersByTime(5 * 60 * 60 * 1000);
  expect(signIns.refresh(hall.refreshToken, 'request-1').accessToken).toEqual(expect.any(String));
  expect(() => signIns.signedInAsOwner(callBy(hall.accessToken))).toThrow(/changed on another device/);
  expect(signIns.signedInAsOwner(callBy(laptop.accessToken)).account.id).toBe(account.id);

  // A lost connection may come back.
  show.isOnAir = false;
  // Ten minutes are within the eleven that a show may take to return. Two more make twelve, so the
  // hall ends.
  vi.advanceTimersByTime(10 * 60 * 1000);
  expect(who()).toEqual([true, true, false]);
  vi.advanceTimersByTime(2 * 60 * 1000);
  expect(who()).toEqual([false, true, false]);
});

test('a show without an end keeps a sign-in for a day', () => {
  const { signIns, hall } = changePassword();
  vi.advanceTimersByTime(23 * 60 * 60 * 1000);
  const { refreshToken } = signIns.refresh(hall.refreshToken, 'request-1');
  // 23 + 2 = 25 hours, past the limit of 24, although the show is still on air.
  vi.advanceTimersByTime(2 * 60 * 60 * 1000);
  expect(() => signIns.refresh(refreshToken, 'request-2')).toThrow(/no longer valid/);
});

test('on a disk that takes nothing, a sign-in can be renewed again and again, and later as usual', () => {
  const folder = mkdtempSync(join(tmpdir(), 'sign-ins-'));
  const said = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => {
    said.mockRestore();
    rmSync(folder, { recursive: true });
  });
  const accounts = createAccounts(folder);
  const signIns = createSignIns(accounts);
  const first = signIns.start(accounts.create({ email: 'mara@example.org' }));
  const unwritable = join(folder, `accounts.json.${process.pid}.tmp`);
  // A directory under this name makes the writes fail. It appears only after start, which does not
  // catch a failed write as refresh does.
  mkdirSync(unwritable);
  const second = signIns.refresh(first.refreshToken, 'request-1');
  const third = signIns.refresh(second.refreshToken, 'request-2');
  expect(signIns.findSignedIn(third.accessToken)).toBeDefined();
  rmSync(unwritable, { recursive: true });
  // The failed writes left the generation at 1, so the third token still equals the first. This
  // renewal makes it 2 and the next one 3, after which the first token is too old even for a
  // retry.
  const fourth = signIns.refresh(third.refreshToken, 'request-3');
  expect(signIns.refresh(fourth.refreshToken, 'request-4')).toBeDefined();
  expect(() => signIns.refresh(first.refreshToken, 'request-5')).toThrow(/no longer valid/);
});
