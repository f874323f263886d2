/*
 * Checks when the account refresh renews a sign-in, keeps it or ends it. `studioWith` builds a
 * real refresh and a real token manager around scripted answers, and `seen` records what was asked
 * and whether the operator was signed out. The tests call `refreshAll` or `renewRefused`, or let
 * faked time run so that the 30-second timer asks by itself.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createSessionTokenManager, type RefreshResult } from '../../features/auth/session/sessionTokenManager';
import { normalizeVarNeloUser } from '../../features/auth/session/studioSession';
import { ines, tokenOf } from '../../features/auth/session/tokenFixture';
import { createStore } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { createAccountRefresh } from './accountRefresh';

/**
 * `exp` counts in seconds while `Date.now()` gives milliseconds. A negative argument makes a token
 * that has already expired.
 */
const endingIn = (seconds: number) => tokenOf(ines, { exp: Math.round(Date.now() / 1000) + seconds });
const GOOD = endingIn(3600);
const EXPIRED = endingIn(-3600);
const RENEWED = endingIn(7200);
const unreachable = { ok: false, transient: true };
const rejected = { ok: false, authInvalid: true };
const refused = { ok: false, wasRefused: true };
const renewed = { ok: true, token: RENEWED, user: { ...ines, fullName: 'Ines Moreau' } };

/** `session` may list the answers to several renewals. The last one is then given for good. */
const studioWith = (token: string, session: object | readonly object[], profile: RefreshResult) => {
  const answers = [session].flat();
  const store = createStore(createDefaultStudioState(null));
  const seen = { sessionCalls: 0, profileCalls: 0, isSignedOut: false, platformsAskedWith: '' };
  const refreshSession = async () => {
    seen.sessionCalls += 1;
    return answers.length > 1 ? answers.shift() : answers[0];
  };
  const { dispose, ...account } = createAccountRefresh({
    store,
    bridge: { auth: { refreshSession } } as VarNeloBridge,
    tokens: createSessionTokenManager({
      refresh: async () => {
        seen.profileCalls += 1;
        return profile;
      },
    }),
    session: () => ({ token, user: normalizeVarNeloUser(ines) }),
    addLog: () => {},
    onAuthInvalid: () => {
      seen.isSignedOut = true;
    },
    onSessionUpdate: () => {},
    refreshPlatforms: async (given) => {
      // Noted before the error, so an empty `platformsAskedWith` means that the platforms were
      // never asked. The error makes `platformsOk` false in every test that gets this far.
      seen.platformsAskedWith = given;
      throw new Error('No answer.');
    },
  });
  onTestFinished(dispose);
  return { store, seen, ...account };
};

test.each([
  { name: 'a service that is away', token: GOOD, session: unreachable, isSignedOut: false, platformsAskedWith: GOOD },
  { name: 'the same, too long', token: EXPIRED, session: unreachable, isSignedOut: false, platformsAskedWith: '' },
  { name: 'a refused credential', token: GOOD, session: rejected, isSignedOut: true, platformsAskedWith: '' },
  { name: 'a renewal', token: EXPIRED, session: renewed, isSignedOut: false, platformsAskedWith: RENEWED },
])('only a refusal signs the operator out: $name', async ({ token, session, isSignedOut, platformsAskedWith }) => {
  const { seen, refreshAll } = studioWith(token, session, unreachable);
  // The first two rows get the same answer. `GOOD` still has an hour, so the refresh goes on with
  // it. `EXPIRED` is unusable, so `refreshSession` returns an empty token and the refresh stops
  // before the platforms.
  await refreshAll();
  expect(seen).toMatchObject({ isSignedOut, platformsAskedWith });
});

test.each([
  { session: renewed, isSignedOut: false, platformsAskedWith: RENEWED },
  { session: unreachable, isSignedOut: false, platformsAskedWith: '' },
  { session: rejected, isSignedOut: true, platformsAskedWith: '' },
  { session: { ok: false, noSession: true }, isSignedOut: true, platformsAskedWith: '' },
])('a refused call ends the session only if it cannot be renewed: $session', async ({ session, ...expected }) => {
  const { seen, renewRefused } = studioWith(GOOD, session, unreachable);
  // This marks `GOOD` as the refused token. That is why `noSession`, which alone signs nobody out,
  // ends the session in the last row. With `unreachable` the sign-in stays, but no refresh
  // follows, so the platforms are not asked.
  await renewRefused();
  const { isSignedOut, platformsAskedWith } = seen;
  expect({ isSignedOut, platformsAskedWith }).toEqual(expected);
});

test('if the service also refuses the new token, it is not asked for another one', async () => {
  const { seen, refreshAll, renewRefused } = studioWith(GOOD, renewed, rejected);
  await refreshAll({ authAlreadyHandled: true });
  // The first profile call is refused and starts `renewRefused` without awaiting it, hence the
  // wait. That renews the token (session call 1) and refreshes again (profile call 2). The second
  // refusal comes within 60 seconds of the renewal, so it is ignored, as is the direct call below.
  await vi.waitFor(() => expect(seen.profileCalls).toBe(2));
  await renewRefused();
  expect(seen).toMatchObject({ sessionCalls: 1, profileCalls: 2, isSignedOut: false });
});

test('a token is renewed shortly before it expires, and not earlier', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { seen, refreshAll } = studioWith(endingIn(400), renewed, unreachable);
  await refreshAll({ authAlreadyHandled: true });
  // After 200 seconds the token has 200 left and is not due yet. By 1200 seconds it has been
  // renewed once, and the new token lasts far beyond the end of the test.
  await vi.advanceTimersByTimeAsync(200_000);
  expect(seen.sessionCalls).toBe(0);
  await vi.advanceTimersByTimeAsync(1_000_000);
  expect(seen.sessionCalls).toBe(1);
});

test.each([
  { name: 'a service that gives no reason', answers: [refused], isTold: true },
  { name: 'a gateway that restarts', answers: [refused, refused, renewed], isTold: false },
  { name: 'a gateway that restarts twice', answers: [refused, refused, unreachable, refused, renewed], isTold: false },
  { name: "a network's sign-in page", answers: [{ ...refused, isFromNetwork: true }], isTold: false },
])('the operator learns of refusals that go on, and stays signed in: $name', async ({ answers, isTold }) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { seen, isRefused, refreshAll } = studioWith(endingIn(100), answers, unreachable);
  const told: boolean[] = [];
  isRefused.subscribe(() => told.push(isRefused.getState()));
  await refreshAll();
  // Refusals at 0, 30 and 60 seconds span more than the 50 that are tolerated, so the first row is
  // told at 60. In the second row the renewal arrives at 60 instead. In the third, `unreachable`
  // clears the start of the refusals, and the count begins anew. The single `true` also shows that
  // later refusals do not notify again.
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(told).toEqual(isTold ? [true] : []);
  expect(seen.isSignedOut).toBe(false);
});

test('once the sign-in is renewed after all, nothing is said of refusals', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { isRefused, refreshAll } = studioWith(GOOD, [refused, refused, refused, unreachable, renewed], unreachable);
  await refreshAll();
  // The refusals at 0, 30 and 60 seconds set `isRefused`. The `unreachable` at 90 does not clear
  // it, and the flag itself keeps the timer asking although `GOOD` is not due. The renewal at 120
  // clears it.
  await vi.advanceTimersByTimeAsync(100_000);
  expect(isRefused.getState()).toBe(true);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(isRefused.getState()).toBe(false);
});

test('the start refreshes the profile once, without a new sign-in, and a failed step does not stop the others', async () => {
  const { store, seen, refreshAll } = studioWith(GOOD, rejected, renewed);
  // The second call joins the run of the first, so its own wish to renew the session is dropped.
  // Otherwise `rejected` would sign the operator out.
  const [result] = await Promise.all([refreshAll({ authAlreadyHandled: true }), refreshAll()]);
  expect(result).toEqual({ sessionOk: true, profileOk: true, platformsOk: false });
  expect(seen).toEqual({ sessionCalls: 0, profileCalls: 1, isSignedOut: false, platformsAskedWith: RENEWED });
  expect(store.getState().user?.fullName).toBe('Ines Moreau');
});
