/*
 * Runs the operator session with a fake bridge, storage, preferences and page, but with the real
 * token manager. The tests set the host's answer, let time pass on fake timers or send an `online`
 * event, and then read the store. They cover restoring and retrying, the end of a session on and
 * off air, late answers, the change of preferences and the sign-in of an early release.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { createOperatorSession, RESTORE_RETRY_MS } from './operatorSession';
import { createSessionTokenManager } from './sessionTokenManager';
import { ines, tokenOf } from './tokenFixture';

const hers = tokenOf(ines);
/**
 * The same profile under another id, so the session logic sees a different account.
 */
const his = tokenOf({ ...ines, _id: 'omar' });
const signedIn = (token: string) => ({ ok: true, token, user: null });
const failure = { ok: false, message: 'The service is down.' };

/**
 * Builds one window: `account` is the owner of the preferences at the start, and `stored` is what
 * the storage holds. `restoreSession` has no answer yet, so each test that starts the session sets
 * one first.
 */
const windowOf = (account: string | null, stored: Record<string, string> = {}) => {
  const auth = { restoreSession: vi.fn(), logout: vi.fn(async () => ({ ok: true })), migrateLegacySession: vi.fn() };
  const page = new EventTarget();
  const tokens = createSessionTokenManager({ refresh: async () => failure });
  let active = account;
  // Plays the page reload: it reports one for an account other than the first, but not for null.
  // Starting from `ines`, null and `ines` give false, while `omar` gives true.
  const setAccount = vi.fn((next: string | null) => {
    active = next;
    return next !== null && next !== account;
  });
  const operator = createOperatorSession({
    bridge: () => ({ auth }) as unknown as VarNeloBridge,
    tokens,
    storage: {
      getItem: (key) => stored[key] ?? null,
      removeItem: (key) => {
        delete stored[key];
      },
    },
    preferences: { account: () => active, setAccount },
    page,
  });
  return { operator, auth, page, tokens, stored, setAccount };
};
type OperatorSession = ReturnType<typeof createOperatorSession>;
/**
 * Takes the operations for the current visit. Each sign-in or sign-out starts a new visit, so the
 * tests call this again unless they want outdated operations.
 */
const nowIn = (operator: OperatorSession) => operator.during(operator.store.getState().visit);
const signIn = (operator: OperatorSession, token: string) => nowIn(operator).signIn({ token });
/**
 * Advancing by 0 ms lets waiting promises finish without bringing the retry any closer.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a saved sign-in is tried again until the service answers', async () => {
  const { operator, auth, page } = windowOf('ines');
  // A plain failure says neither that nothing was saved nor that the sign-in is invalid, so
  // restoring goes on.
  auth.restoreSession.mockResolvedValue(failure);
  const stop = operator.start();
  await settle();
  expect(operator.store.getState()).toMatchObject({ isRestoring: true, restoreProblem: failure.message });
  await vi.advanceTimersByTimeAsync(RESTORE_RETRY_MS);
  expect(auth.restoreSession).toHaveBeenCalledTimes(2);
  auth.restoreSession.mockResolvedValue(signedIn(hers));
  // The network event asks at once, before the pending retry is due, and makes the third call.
  page.dispatchEvent(new Event('online'));
  await settle();
  expect(operator.store.getState()).toMatchObject({ isRestoring: false, session: { token: hers } });
  // Two more intervals pass without a fourth call, because the answer cleared the pending retry
  // and success sets no new one.
  await vi.advanceTimersByTimeAsync(2 * RESTORE_RETRY_MS);
  expect(auth.restoreSession).toHaveBeenCalledTimes(3);
  stop();
});

test('the operator may give up a saved sign-in that was refused, but not while nobody answers', async () => {
  const { operator, auth } = windowOf('ines');
  // A refusal without `authInvalid` does not end anything. It raises a flag beside the retry, and
  // the next plain failure lowers it again.
  auth.restoreSession.mockResolvedValue({ ...failure, wasRefused: true });
  const stop = operator.start();
  await settle();
  expect(operator.store.getState()).toMatchObject({ isRestoring: true, isRestoreRefused: true });
  auth.restoreSession.mockResolvedValue(failure);
  await vi.advanceTimersByTimeAsync(RESTORE_RETRY_MS);
  expect(operator.store.getState()).toMatchObject({ isRestoring: true, isRestoreRefused: false });
  stop();
});

test.each([
  { name: 'nothing was saved', answer: { ok: false, noSession: true }, wasEnded: false },
  { name: 'the service refuses the saved one', answer: { ok: false, authInvalid: true }, wasEnded: true },
  { name: 'the account was deleted', answer: signedIn(tokenOf({ ...ines, isDeleted: true })), wasEnded: true },
  {
    name: 'the account was deleted while its page died on air',
    answer: { ...signedIn(tokenOf({ ...ines, isDeleted: true })), isOnAir: true },
    wasEnded: true,
  },
])('the sign-in screen shows when $name', async ({ answer, wasEnded }) => {
  // With nothing saved, restoring simply stops. The other answers go through `expire`, which logs
  // out. That holds for the on-air answer too: work is marked as running, but no session is open
  // yet that could be kept.
  const { operator, auth } = windowOf('ines');
  auth.restoreSession.mockResolvedValue(answer);
  operator.start();
  await settle();
  expect(operator.store.getState()).toMatchObject({ isRestoring: false, session: undefined, wasEnded });
  expect(auth.logout).toHaveBeenCalledTimes(wasEnded ? 1 : 0);
});

test('an open Studio stays open if the network comes back but the service does not', async () => {
  const { operator, auth, page } = windowOf('ines');
  auth.restoreSession.mockResolvedValue(signedIn(hers));
  operator.start();
  await settle();
  const shown = operator.store.getState();
  auth.restoreSession.mockResolvedValue(failure);
  page.dispatchEvent(new Event('online'));
  await settle();
  // `toBe` compares the object itself, so this shows that the state was not even replaced by an
  // equal one. The same is asked below of a successful answer with an unchanged session.
  expect(operator.store.getState()).toBe(shown);
  auth.restoreSession.mockResolvedValue(signedIn(hers));
  page.dispatchEvent(new Event('online'));
  await settle();
  expect(operator.store.getState()).toBe(shown);
});

// Three ways for the service to end a session: the answer to a restore, an updated token of a
// deleted account, and a direct `expire`. All must be put off while work is running.
test.each<[string, (window: ReturnType<typeof windowOf>) => unknown]>([
  [
    'refuses the session',
    ({ auth, page }) => {
      auth.restoreSession.mockResolvedValue({ ok: false, authInvalid: true });
      page.dispatchEvent(new Event('online'));
    },
  ],
  [
    'has deleted the account',
    ({ operator }) => nowIn(operator).update({ token: tokenOf({ ...ines, isDeleted: true }) }),
  ],
  ['lists nothing for this session', ({ operator }) => nowIn(operator).expire()],
])(
  'on air, the operator stays in the Studio although the service %s, and signs in again afterwards',
  async (_name, refuse) => {
    const window = windowOf('ines');
    const { operator, auth } = window;
    auth.restoreSession.mockResolvedValue(signedIn(hers));
    operator.start();
    await settle();
    const visit = nowIn(operator);
    visit.setAtWork(true);
    refuse(window);
    await settle();
    expect(operator.store.getState()).toMatchObject({ session: { token: hers }, hasExpired: true });
    expect(auth.logout).not.toHaveBeenCalled();
    // The end of the work carries out the postponed sign-out. The visit taken earlier still
    // applies, because expiring on air does not start a new one.
    visit.setAtWork(false);
    expect(operator.store.getState()).toMatchObject({ session: undefined, hasExpired: false });
  },
);

test('a late answer for an account that has signed out changes nothing', async () => {
  const { operator, auth, page, tokens } = windowOf('ines');
  auth.restoreSession.mockResolvedValue(signedIn(hers));
  operator.start();
  await settle();
  // Taken before the sign-out on purpose: these operations belong to her visit and must have no
  // effect once it is over.
  const herVisit = nowIn(operator);
  let answer = (_: unknown) => {};
  // The answer is held back, so that the restore is still waiting when the accounts change.
  auth.restoreSession.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  page.dispatchEvent(new Event('online'));
  // This raises the visit number. The waiting restore and the later calls on `herVisit` compare
  // their own number with it and stop.
  herVisit.signOut();
  signIn(operator, his);
  answer(signedIn(hers));
  herVisit.update({ token: hers });
  herVisit.signIn({ token: hers });
  herVisit.signOut();
  await settle();
  expect(operator.store.getState().session?.token).toBe(his);
  expect(tokens.getToken()).toBe(his);
});

test('the preferences change to the new account only after the Studio has closed', () => {
  const { operator, setAccount } = windowOf('ines');
  signIn(operator, hers);
  // Her account already owns the preferences, so signing in needs no change. Signing out does,
  // since nobody is signed in then.
  expect(operator.store.getState().isChangingAccount).toBe(false);
  nowIn(operator).signOut();
  expect(operator.store.getState()).toMatchObject({ session: undefined, isChangingAccount: true });
  expect(setAccount).not.toHaveBeenCalled();
  operator.changeAccount();
  // The change to null reloads nothing, so the flag is cleared. The next one, to the other
  // account, reports a reload and leaves it set.
  expect(setAccount.mock.calls).toEqual([[null]]);
  signIn(operator, his);
  operator.changeAccount();
  // The page is reloading, so no Studio may open in it.
  expect(operator.store.getState().isChangingAccount).toBe(true);
});

test('the sign-in of an early release is given to the host once', async () => {
  const { operator, auth, stored } = windowOf(null, { 'varnelo-session': '{"refreshToken":"r1"}' });
  // A failed migration must not keep the normal restore from running.
  auth.migrateLegacySession.mockRejectedValue(new Error('no'));
  auth.restoreSession.mockResolvedValue({ ok: false, noSession: true });
  // The first start is stopped at once, but it has already taken and removed the record. The
  // second finds none, so the token is handed over once, and only the second goes on to restore.
  operator.start()();
  operator.start();
  await settle();
  expect(auth.migrateLegacySession.mock.calls).toEqual([[{ refreshToken: 'r1' }]]);
  expect(stored).toEqual({});
  expect(operator.store.getState().isRestoring).toBe(false);
});
