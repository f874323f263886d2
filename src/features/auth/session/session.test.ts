/*
 * Checks the session helpers against tokens built by the fixture, with a mock in place of the
 * host's renewal call. Reading tokens, normalizing users, choosing the gate and picking the
 * verification channel are tested as plain functions of their input. The renewal tests instead
 * keep one manager across several calls, since what matters there is the token it still holds
 * after each answer.
 */
import { describe, expect, test, vi } from 'vitest';
import { classifyAccessToken, decodeRawJwtUser } from './accessToken';
import { resolveRegistrationGate } from './registrationGate';
import { createSessionTokenManager, type RefreshResult } from './sessionTokenManager';
import { decodeJwtUser, normalizeVarNeloUser } from './studioSession';
import { ines, tokenOf } from './tokenFixture';
import { resolveVerificationChannel, verificationDestination } from './verification';

describe('an access token', () => {
  // A fixed clock, because the cases below differ by a single millisecond.
  const now = 1_800_000_000_000;
  // `exp` counts in seconds: 30,001 ms left becomes 1,800,000,030.001.
  const expiring = (inMs: number) => tokenOf(ines, { exp: (now + inMs) / 1000 });

  // The rows sit on both sides of each default limit: exactly 30,000 ms left is still expired and
  // 30,001 is not, while 120,000 is near expiry and 120,001 is valid.
  test.each([
    { name: 'with exactly 30 seconds left', token: expiring(30_000), isClass: 'expired' },
    { name: 'with a little more', token: expiring(30_001), isClass: 'near-expiry' },
    { name: 'with exactly two minutes left', token: expiring(120_000), isClass: 'near-expiry' },
    { name: 'with more', token: expiring(120_001), isClass: 'valid' },
    { name: 'without an end', token: tokenOf(ines, { exp: 'soon' }), isClass: 'no-exp' },
    { name: 'that is none', token: 'head.!!.signature', isClass: 'invalid' },
    { name: 'that is missing', token: '', isClass: 'invalid' },
  ])('$name is $isClass', ({ token, isClass }) => {
    expect(classifyAccessToken(token, now)).toBe(isClass);
  });

  test('can have names in every script, and its user at either of two places', () => {
    expect(decodeJwtUser(tokenOf({ ...ines, fullName: 'Юлія 李' }))?.name).toBe('Юлія 李');
    // JSON drops the undefined `user`, so the payload itself is read as the user and `sub` fills
    // both ids.
    expect(decodeJwtUser(tokenOf(undefined, { sub: '7', email: 'a@b.example' }))).toMatchObject({ id: '7', _id: '7' });
    // The raw decoder has no such fallback. The gate depends on this null to answer "logout".
    expect(decodeRawJwtUser(tokenOf(undefined, { sub: '7' }))).toBeNull();
  });
});

test('a user keeps all fields of the service, and can be normalized again without a change', () => {
  const user = normalizeVarNeloUser({
    id: '1',
    plan: 'pro',
    subscription: { streamingSettings: { displayLogo: false } },
  });
  // The stored false has to win over the default of true.
  expect(user).toMatchObject({ _id: '1', plan: 'pro', subscription: { streamingSettings: { displayLogo: false } } });
  expect(normalizeVarNeloUser(user)).toEqual(user);
  expect(normalizeVarNeloUser('nonsense')).toMatchObject({
    id: '',
    subscription: { streamingSettings: { displayLogo: true } },
  });
});

// Rows with several marks pin the order of the checks: deleted comes before temporary, and
// temporary before a pending phone number. Only an explicit false for `isConfirmed` asks for a
// code. Without an `authMethod` all profile fields are required, so one blank birthday is enough
// for "complete".
test.each([
  { account: 'a complete one', user: ines, gate: 'studio' },
  { account: 'a deleted one that was never completed', user: { isDeleted: true }, temporary: true, gate: 'logout' },
  { account: 'an unreadable one', user: undefined, gate: 'logout' },
  { account: 'a new social one', user: { ...ines, phoneNumberToChange: '+34' }, temporary: true, gate: 'complete' },
  { account: 'one with a new phone number', user: { ...ines, phoneNumberToChange: '+346' }, gate: 'otp' },
  { account: 'one that was never confirmed', user: { ...ines, isConfirmed: false }, gate: 'otp' },
  { account: 'one that says nothing of confirming', user: { ...ines, isConfirmed: undefined }, gate: 'studio' },
  { account: 'one with a blank birthday', user: { ...ines, birthday: ' ' }, gate: 'complete' },
  { account: 'a social one with a name', user: { authMethod: 'google', fullName: 'A', email: 'a@b' }, gate: 'studio' },
])('$account goes to "$gate"', ({ user, temporary, gate }) => {
  expect(resolveRegistrationGate(tokenOf(user, temporary ? { tokenType: 'temporary-registration' } : {}))).toBe(gate);
});

test('the code for a new phone number is always sent by text message', () => {
  const byEmail = { verificationChannel: ' Email ', email: 'a@b.example', phoneNumber: '+1' };
  expect(verificationDestination(byEmail, '')).toBe('a@b.example');
  const changed = { ...byEmail, phoneNumberToChange: '+2' };
  expect([resolveVerificationChannel(changed), verificationDestination(changed, '')]).toEqual(['sms', '+2']);
});

describe('renewing the token', () => {
  const managerWith = (answer: () => Promise<RefreshResult>) => {
    const refresh = vi.fn(answer);
    const manager = createSessionTokenManager({ refresh });
    manager.setSession('old', { id: 'ines' });
    return { manager, refresh };
  };

  // An `ok` without a token does not count as renewed. The first row sends no user, so the
  // manager's present one is kept.
  test.each([
    { result: { ok: true, token: 'new' }, answer: { status: 'renewed', token: 'new', user: { id: 'ines' } } },
    { result: { ok: true }, answer: { status: 'kept-transient', token: 'old' } },
    { result: { ok: false, authInvalid: true, message: 'Gone.' }, answer: { status: 'logout', reason: 'Gone.' } },
    { result: { ok: false, message: 'Busy.' }, answer: { status: 'kept-transient', token: 'old', reason: 'Busy.' } },
  ])('$result.ok $result.message: $answer.status', async ({ result, answer }) => {
    const { manager } = managerWith(async () => result);
    expect(await manager.forceRefresh()).toMatchObject(answer);
    // Even after "logout" the old token stays in place: acting on that answer is left to the
    // caller.
    expect(manager.getToken()).toBe(answer.status === 'renewed' ? 'new' : 'old');
  });

  test('makes one call for simultaneous requests, and can be repeated after a failure', async () => {
    const { manager, refresh } = managerWith(() => Promise.reject(new Error('down')));
    const [first, second] = await Promise.all([manager.forceRefresh(), manager.forceRefresh()]);
    // The very same object, because both calls await one shared promise.
    expect(first).toBe(second);
    expect(refresh).toHaveBeenCalledOnce();
    // The settled renewal has been cleared, so this call reaches the host again.
    await manager.forceRefresh();
    expect(refresh).toHaveBeenCalledTimes(2);
  });

  test('never brings back an account that has signed out in the meantime', async () => {
    const { manager } = managerWith(async () => ({ ok: true, token: 'old renewed' }));
    const late = manager.forceRefresh();
    // Signing out raises the generation while the renewal is pending, so its late token is
    // dropped.
    manager.setSession('', null);
    expect(await late).toEqual({ status: 'valid', token: '' });
    expect(manager.getToken()).toBe('');
  });
});
