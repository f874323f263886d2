/*
 * Calls the account and nickname handlers through the bridge and checks both sides: the answer
 * given to the page and the request that reached a local server. The account is replaced by a
 * counter of sign-ins. A handler claims the current number, and the new token is remembered if
 * that number still holds when the server has answered. That is how the tests tell a session that
 * continues from one that ended meanwhile.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Fields } from '../../bridge/reading';
import type { Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { startUserServer, tokenFor, type UserServer } from '../testing/userServer.fixture';
import { registerAccountHandlers } from './accountHandlers';

/**
 * The token itself names the user. The nickname test relies on this: the server returns nothing
 * but the token, yet the answer contains the user's id.
 */
const renewed = tokenFor({ user: { _id: 'ines', email: 'ines@example.com' } });
const token = 'present';

let server: UserServer;
beforeEach(async () => {
  server = await startUserServer({ 'GET auth/hex-code': () => ({ body: { currentSalt: 'salt' } }) });
});
afterEach(() => server.stop());

/** A host whose `signOut` removes the account. */
const startHost = () => {
  let signIn = 1;
  const remembered: string[] = [];
  const bridge = createBridgeHandlers(mainWindowBridge);
  registerAccountHandlers({
    bridge,
    clients: server.clients(),
    account: {
      claimSession: () => ({ signIn, startsAnew: false }),
      rememberAuthSession: (claim, given) => {
        // A claim from before `signOut` carries an older number, so its token is refused and not
        // recorded.
        if (claim.signIn !== signIn) return false;
        remembered.push(given.token ?? '');
        return true;
      },
      tokenFromPayload: (payload) => (payload as { token?: string }).token ?? '',
    },
  });
  // Adds the present token to the request, as a signed-in page would.
  const call = async (channel: string, request: Fields) =>
    (await bridge.call(channel, { token, ...request }, {} as Page)) as Fields;
  const ask = (channel: string, request: Fields) => call(`account:${channel}`, request);
  return { ask, call, remembered, signOut: () => signIn++ };
};

test('only known fields of an account are sent, and the session continues with the new token', async () => {
  server.answers['PUT users/update/ines'] = () => ({
    body: { accessToken: renewed, verificationChannel: 'email', pendingEmail: 'new@example.com' },
  });
  const host = startHost();
  // Each field meets a different rule: 300 characters are cut to 200, `null` is left out, the
  // number 5 becomes "5", and the unknown `role` is not sent.
  const fields = { fullName: 'x'.repeat(300), location: null, birthday: 5, role: 'admin' };
  const answer = await host.ask('update', { userId: ' ines ', fields });
  expect(answer).toEqual({
    ok: true,
    token: renewed,
    verificationChannel: 'email',
    pendingEmail: 'new@example.com',
  });
  expect(server.asked('PUT users/update/ines')[0]?.body).toEqual({
    formData: { fullName: 'x'.repeat(200), birthday: '5' },
  });
  expect(host.remembered).toEqual([renewed]);
});

test('details that were saved without sending the code are not a failure', async () => {
  const host = startHost();
  const update = () => host.ask('update', { userId: 'ines', fields: { email: ' New@Example.com' } });
  // The status is a failure, but the new token shows that the details were saved. The answer has
  // no pending address, so that is taken from the request, trimmed and in lower case.
  server.answers['PUT users/update/ines'] = () => ({ status: 503, body: { message: 'No post', accessToken: renewed } });
  expect(await update()).toMatchObject({
    ok: false,
    codeNotSent: true,
    token: renewed,
    pendingEmail: 'new@example.com',
    message: 'No post',
  });
  expect(host.remembered).toEqual([renewed]);
  // The same status without a token is an ordinary failure.
  server.answers['PUT users/update/ines'] = () => ({ status: 503, body: {} });
  expect(await update()).not.toHaveProperty('codeNotSent');
});

test('an answer after signing out does not sign anybody in', async () => {
  const host = startHost();
  server.answers['POST auth/verify-otp-code'] = () => {
    // Signs out while the request is being answered, after the handler has made its claim.
    host.signOut();
    return { body: { accessToken: renewed } };
  };
  expect(
    await host.ask('verify-email-change', {
      email: 'new@example.com',
      code: '12-34',
    }),
  ).toMatchObject({ ok: false, stale: true });
  // The hyphen is removed from the code, so `12-34` is sent as `1234`.
  expect(server.asked('POST auth/verify-otp-code')[0]?.body).toMatchObject({
    code: '1234',
    verificationChannel: 'email',
  });
  expect(host.remembered).toEqual([]);
});

test('passwords are sent encrypted, and an account without a password sends none', async () => {
  server.answers['POST auth/change-password'] = () => ({ body: { message: 'Changed' } });
  const host = startHost();
  expect(await host.ask('change-password', { oldPassword: '', newPassword: 'Correct-horse7' })).toEqual({
    ok: true,
    message: 'Changed',
  });
  const { oldPassword, newPassword } = server.asked('POST auth/change-password')[0]?.body ?? {};
  // The empty old password stays an empty string and is not encrypted, which would have made it
  // look like a password.
  expect(oldPassword).toBe('');
  // OpenSSL's salted format begins with these eight bytes, so the new password did not travel as
  // plain text.
  expect(Buffer.from(String(newPassword), 'base64').subarray(0, 8).toString()).toBe('Salted__');
});

// The first three rows have no server answer set either, yet they give their own messages, so they
// were refused before any request. The last one passes on the message of the server.
test.each([
  ['update', { userId: '' }, 'User session is missing. Please sign in again.'],
  ['verify-email-change', { email: 'a@example.com', code: '123' }, 'Enter the 4-digit code.'],
  ['change-password', { oldPassword: 'x', newPassword: '' }, 'Enter a new password.'],
  ['resend-email-change', {}, 'Nothing answers POST auth/resend-otp-code.'],
])('%s explains a failure: %o', async (channel, request, message) => {
  expect(await startHost().ask(channel, request)).toMatchObject({ ok: false, message });
});

test('a nickname is saved unchanged, but not after signing out', async () => {
  server.answers['PUT users/handle'] = () => ({ body: { accessToken: renewed } });
  const host = startHost();
  const nickname = 'n'.repeat(50);
  // The blanks and capitals are there to be removed. The server must receive all 50 characters in
  // lower case, and the category as it was given.
  const choose = () => host.call('user:set-handle', { nickname: ` ${nickname.toUpperCase()} `, category: 'Gamer' });
  expect(await choose()).toMatchObject({ ok: true, token: renewed, user: { id: 'ines' } });
  expect(server.asked('PUT users/handle')[0]?.body).toEqual({ nickname, category: 'Gamer' });
  // Not awaited: the sign-out follows in the same turn. The answer is stale only if the handler
  // claims the session before its first wait, so moving that claim later would break this test.
  const late = choose();
  host.signOut();
  expect(await late).toMatchObject({ ok: false, stale: true });
});
