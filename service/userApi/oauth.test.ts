/*
 * Checks the sign-in through a provider's page, from the attempt that the Studio starts to the
 * hand-off it redeems. startAttempt registers a state and a challenge, opens the consent page and
 * returns a function that allows the sign-in. The page then carries a hand-off, which the redeem
 * call takes together with the verifier. Most tests share one service, so each attempt needs a
 * state of its own.
 */
import { createHash } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createAccounts } from '../accounts/accounts';
import { registerFromProvider } from '../accounts/providerSignIn';
import { createSignIns } from '../accounts/signIns';
import { startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.end());

/**
 * The challenge is the SHA-256 hash of this in base64url. The service gets the challenge at the
 * start and the verifier only when the hand-off is redeemed.
 */
const verifier = 'v'.repeat(64);
const codeChallenge = createHash('sha256').update(verifier).digest('base64url');
let count = 0;
/** An attempt that the Studio has started, and the page that it would open. */
const startAttempt = async (changes: Record<string, string> = {}) => {
  count += 1;
  // The number is padded to 32 characters: the first attempt ends in 31 times "s" and a 1.
  const state = `studio.desktop-google-login:${String(count).padStart(32, 's')}`;
  await service.user('POST', 'callback/google/studio/start', { state, codeChallenge });
  const scope = ['userinfo.email', 'userinfo.profile'].map((name) => `https://www.googleapis.com/auth/${name}`);
  // The changes come last and reach only the page. The start call keeps the real state and
  // challenge, so a changed value no longer agrees with the attempt.
  const parameters = {
    client_id: 'varnelo-studio-google',
    redirect_uri: `${service.addresses.user}/callback/google`,
    scope: ['openid', ...scope].join(' '),
    state,
    code_challenge: codeChallenge,
    ...changes,
  };
  const page = `${service.addresses.user}/consent/accounts.google.com/o/oauth2/v2/auth`;
  const shown = await fetch(`${page}?${new URLSearchParams(parameters)}`);
  // Returns the hand-off found in the answer page, or an empty string if the page has none.
  const allow = async () => {
    const body = new URLSearchParams({ state, answer: 'allow', email: 'ada@example.org', fullName: 'Ada Reed' });
    const text = await (await fetch(`${service.addresses.user}/consent`, { method: 'POST', body })).text();
    return text.match(/handoff=([\w-]+)/)?.[1] ?? '';
  };
  return { status: shown.status, allow, state };
};

test.each([
  [{}, 200],
  [{ scope: 'openid email' }, 400],
  [{ redirect_uri: 'https://elsewhere.example/callback/google' }, 400],
  [{ code_challenge: 'x'.repeat(43) }, 400],
  [{ client_id: 'somebody' }, 400],
  [{ state: 'studio.unknown' }, 400],
])('a consent page asked for with %j answers %i', async (changes, status) => {
  expect((await startAttempt(changes)).status).toBe(status);
});

test('the page of a provider signs in to an existing account only with the code from the terminal', async () => {
  const { email } = (await service.steer('accounts', { email: 'known@example.org' })).body;
  const { state } = await startAttempt();
  const answer = async (code: string) => {
    const body = new URLSearchParams({ state, answer: 'allow', email: String(email), fullName: 'Somebody', code });
    return (await fetch(`${service.addresses.user}/consent`, { method: 'POST', body })).text();
  };
  // An answer without the code gives no hand-off, yet leaves the attempt open: the same state
  // succeeds below.
  expect(await answer('')).not.toContain('handoff=');
  const { code } = (await service.steer('next-code', { to: email })).body;
  expect(await answer(String(code))).toContain('handoff=');
});

test('on a service that others reach, nobody signs in with an address that is not theirs', async () => {
  const own = service;
  // startAttempt reads the shared variable, so the second service takes its place for this test.
  // The first is put back for the tests that follow and for afterAll.
  service = await startTestService(undefined, undefined, '127.0.0.2');
  const { status, allow } = await startAttempt();
  // The page opens, but allowing the sign-in gives no hand-off.
  expect([status, await allow()]).toEqual([200, '']);
  await service.end();
  service = own;
});

test('two people whose provider keeps their address to itself have two accounts', () => {
  const accounts = createAccounts(service.dataFolder);
  const given = { accounts, signIns: createSignIns(accounts) };
  // Both registrations have the same empty address, which must not be taken as a sign of the same
  // person.
  const register = () => registerFromProvider(given, { authMethod: 'facebook', email: '' }, {}).id;
  expect(register()).not.toBe(register());
});

test('a hand-off works once, for its own provider and verifier', async () => {
  const redeem = async (handoff: string, proof = verifier, provider = 'google') =>
    (await service.user('POST', `callback/${provider}/studio/redeem`, { handoff, verifier: proof })).status;
  // Each case has its own attempt. A hand-off that was already used would answer 400 anyway and
  // hide whether the verifier or the provider was checked.
  const first = await startAttempt();
  const second = await startAttempt();
  const third = await startAttempt();
  const handoff = await first.allow();
  // The elements run in order, so the second call meets a used hand-off.
  expect([await redeem(handoff), await redeem(handoff)]).toEqual([200, 400]);
  expect(await redeem(await second.allow(), 'w'.repeat(64))).toBe(400);
  expect(await redeem(await third.allow(), verifier, 'facebook')).toBe(400);
});
