/*
 * Tests accounts from registration to password changes through real HTTP requests, with a new
 * service for each test. Many tests register the same person, read the code or password that was
 * sent through the control operation next-code, and judge the outcome by the status and by the
 * claims in the returned token. The service variable is shared: a test that restarts the service
 * assigns it again, so that the clean-up ends the one that runs.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { asFields } from '../http/fields';
import { narrowOffer } from '../media/descriptions';
import { claimsOf, startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
beforeEach(async () => {
  service = await startTestService();
});
afterEach(() => service.end());

const PASSWORD = 'Correct-horse7';
const MARA = {
  fullName: 'Mara Lind',
  nickname: 'mara',
  email: 'Mara@Example.org ',
  phoneNumber: '+4915112345678',
  location: 'Germany',
  birthday: '29/02/1992',
  category: 'Podcast Host',
  verificationChannel: 'email',
  legalConsentAccepted: true,
};

/**
 * The given fields come last, so a test can replace any of Mara's details or the encrypted
 * password.
 */
const register = async (given: object = {}) =>
  service.user('POST', 'auth/register', { ...MARA, password: await service.encrypt(PASSWORD), ...given });
const signIn = async (password: string, email = 'mara@example.org') =>
  service.user('POST', 'auth/login', { email, token: await service.encrypt(password) });
/**
 * Messages to one address are read in turn, new passwords included. A test that wants a later one
 * first has to read the registration code away.
 */
const nextCode = async (to: string) => (await service.steer('next-code', { to })).body.code;
const userOf = (token: unknown) => asFields(claimsOf(token).user);
/**
 * This request answers 401 once the sign-in behind the token has ended, so its status tells
 * whether the token still counts.
 */
const isSignedIn = async (token: unknown) =>
  (await service.user('POST', 'subscription/refresh-data', {}, String(token))).status === 200;

test('an account is registered, confirmed with its code, and still there after a restart', async () => {
  const registered = await register();
  expect(userOf(registered.body.accessToken)).toMatchObject({ email: 'mara@example.org', isConfirmed: false });

  const token = String(registered.body.accessToken);
  const code = await nextCode('mara@example.org');
  expect(service.printed()).toContain(String(code));
  const verify = (given: object) =>
    service.user('POST', 'auth/verify-otp-code', { email: 'mara@example.org', code, ...given }, token);
  // The code went out by e-mail, so it proves nothing about the phone. This refusal must leave the
  // code usable for the next call.
  expect((await verify({ verificationChannel: 'sms' })).status).toBe(400);
  const verified = await verify({ verificationChannel: 'email' });
  expect(verified.status).toBe(200);
  expect(userOf(verified.body.accessToken)).toMatchObject({
    isConfirmed: true,
    isDeleted: false,
    authMethod: 'varnelo',
  });

  // Keeps the folder, so that the second service has to read the account from disk.
  await service.end({ keepsData: true });
  const stored = readFileSync(join(service.dataFolder, 'accounts.json'), 'utf8');
  expect(stored).not.toContain(PASSWORD);
  service = await startTestService(service.dataFolder);
  expect((await signIn(PASSWORD)).status).toBe(200);
  expect((await signIn('Wrong-horse7')).body).toMatchObject({ message: 'Email or password is incorrect.' });
  // This token was given out before the restart, so whatever the service checks it against must
  // outlast the process as well.
  expect((await service.user('POST', 'subscription/refresh-data', {}, token)).status).toBe(200);
});

// The first row changes the address and the phone number, so just the nickname collides and gives
// 409. The other rows repeat Mara's address, yet must get 400 for their own mistake and not a
// conflict. The child's birth year is counted back from today's, so the child is five whenever the
// test runs.
test.each([
  { name: 'a taken nickname', given: { email: 'other@example.org', phoneNumber: '+4915112345679' }, status: 409 },
  { name: 'no consent', given: { nickname: 'm2', legalConsentAccepted: false }, status: 400 },
  { name: 'a child', given: { birthday: `01/01/${new Date().getUTCFullYear() - 5}` }, status: 400 },
  { name: 'a day that does not exist', given: { birthday: '30/02/1992' }, status: 400 },
  { name: 'no phone number', given: { phoneNumber: '' }, status: 400 },
])('registration is refused: $name', async ({ given, status }) => {
  await register();
  const refused = await register(given);
  expect(refused.status).toBe(status);
  expect(refused.body.message).toEqual(expect.any(String));
});

test('no text from a stranger blocks the service', async () => {
  // One limit of five seconds covers all the long inputs below, so that a check whose work grows
  // much faster than its input shows up.
  const startedAt = performance.now();
  // 200,000 dots still fit into a request, so the check of the address has to refuse them. 300,000
  // are too long to be read and give 413.
  expect((await register({ email: `a@${'.'.repeat(200_000)}@` })).status).toBe(400);
  expect((await register({ email: `a@${'.'.repeat(300_000)}@` })).status).toBe(413);
  const headers = { 'x-app-version': '3.0.0', 'content-type': 'application/json' };
  // Arrays nested 100,000 deep, written as text so that the test does not have to build and
  // serialize them. All fifteen requests must get 400: the service survives each one and goes on
  // answering.
  const body = `{"email":${'['.repeat(100_000)}${']'.repeat(100_000)}}`;
  for (let attempt = 0; attempt < 15; attempt++)
    expect((await fetch(`${service.addresses.user}/auth/login`, { method: 'POST', headers, body })).status).toBe(400);

  const send = async (path: string, type: string, text: string) => {
    const given = { method: 'POST', headers: { ...headers, 'content-type': type }, body: text };
    return (await fetch(`${service.addresses.user}/${path}`, given)).status;
  };
  // Four million times two characters make 8 MB, which neither path may read to the end as a form.
  for (const path of ['tickets/x', 'images/upload'])
    expect(await send(path, 'application/x-www-form-urlencoded', 'a&'.repeat(4_000_000))).toBe(413);
  // About 8.7 million characters of small objects. The answer is 400 and not 413, so it is not
  // their size that is refused here.
  expect(await send('images/upload', 'application/json', `{"a":[${'{},'.repeat(2_900_000)}{}]}`)).toBe(400);

  const { accessToken } = (await service.steer('accounts')).body;
  const { production } = (await service.user('POST', 'productions', {}, String(accessToken))).body;
  const messages = `productions/${asFields(production).id}/backstage/messages`;
  // One letter with 120,000 combining marks. They alternate between above and below, an order that
  // Unicode normalization has to rearrange, and such a long run makes that slow.
  const accents = { body: `e${'\u0301\u0323'.repeat(60_000)}` };
  expect((await service.user('POST', messages, accents, String(accessToken))).status).toBe(400);

  // 51 destinations, one more than the message allows.
  const selectedDestinations = Array.from({ length: 51 }, (_, hall) => ({ serverURL: `rtmp://hall.test/${hall}` }));
  const ingest = service.mediaApi('POST', 'webrtc/owner-ingest', { selectedDestinations }, String(accessToken));
  expect((await ingest).body.message).toContain('at most 50');

  // One picture section that names the same format 60,000 times, followed by a very long parameter
  // line. narrowOffer is called directly and must still find exactly one section.
  const picture = `m=video 9 UDP/TLS/RTP/SAVPF ${'96 '.repeat(60_000)}\r\na=mid:0\r\na=rtpmap:96 H264/90000\r\n`;
  const offer = `v=0\r\n${picture}a=fmtp:96 packetization-mode=1;${'x'.repeat(60_000)}\r\n`;
  expect(narrowOffer(offer, 'recvonly').media).toHaveLength(1);
  // Removing the pairs of "96 " leaves nothing of the list, since 60,000 is even. What remains is
  // a short section, repeated 200 times, and the number of sections must cause the error.
  expect(() => narrowOffer(`v=0\r\n${picture.replaceAll('96 96 ', '').repeat(200)}`, 'recvonly')).toThrow(
    'one picture',
  );
  expect(performance.now() - startedAt).toBeLessThan(5000);
});

test('a registration whose answer was lost can be sent again with its password', async () => {
  const first = userOf((await register()).body.accessToken);
  const again = await register();
  // The same details with the same password count as the same person, who gets the first account
  // again instead of a conflict.
  expect(again.status).toBe(200);
  expect(userOf(again.body.accessToken)._id).toBe(first._id);
  // With another password, nothing shows that this is the same person, so the taken details give
  // 409.
  expect((await register({ password: await service.encrypt('Another-horse7') })).status).toBe(409);

  const { token } = (await service.steer('provider-token', { provider: 'google', email: 'ana@example.org' })).body;
  // Without quickSignup, a newcomer gets a temporary token here, and register completes the
  // account with it.
  const asked = await service.user('POST', 'auth/check-is-register', { platform: 'google', accessToken: token });
  const complete = async () => {
    const given = { fullName: 'Ana', legalConsentAccepted: true };
    const { body } = await service.user('POST', 'auth/register', given, String(asked.body.accessToken));
    return userOf(body.accessToken)._id;
  };
  // The same temporary token is used twice, as after a lost answer, and must lead to one account.
  expect(await complete()).toBe(await complete());
});

test('five wrong codes make the code invalid', async () => {
  const token = String((await register()).body.accessToken);
  const code = String(await nextCode('mara@example.org'));
  const verify = (given: string) =>
    service.user(
      'POST',
      'auth/verify-otp-code',
      { email: MARA.email, code: given, verificationChannel: 'email' },
      token,
    );
  // Surely wrong: if the code happens to be 0000, the test tries 1111.
  const wrong = code === '0000' ? '1111' : '0000';
  for (let attempt = 0; attempt < 5; attempt++) expect((await verify(wrong)).status).toBe(400);
  // The sixth try has the right code and fails all the same, because five wrong ones have used it
  // up.
  expect((await verify(code)).body.code).toBe('CODE_EXPIRED');
});

test('sending a code again does not allow more tries', async () => {
  const token = String((await register()).body.accessToken);
  // One round reads the newest code, enters a wrong one and asks for another. The result is the
  // status of that last request.
  const tryOnce = async () => {
    const code = String(await nextCode('mara@example.org'));
    const given = { email: MARA.email, code: code === '0000' ? '1111' : '0000', verificationChannel: 'email' };
    await service.user('POST', 'auth/verify-otp-code', given, token);
    return (await service.user('POST', 'auth/resend-otp-code', { verificationChannel: 'email' }, token)).status;
  };
  const answers: number[] = [];
  for (let attempt = 0; attempt < 5; attempt++) answers.push(await tryOnce());
  // Four rounds get a new code. The fifth brings the fifth wrong try, and sending is refused. If
  // each new code started the count again, all five would give 200.
  expect(answers).toEqual([200, 200, 200, 200, 429]);
});

// Valid JSON, but without a usable list in the first three cases and with an empty one in the
// last. Each must count as a service without accounts.
test.each(['{}', '{"accounts":{}}', 'null', '{"accounts":[]}'])(
  'accounts can be made when their file holds %s',
  async (text) => {
    // The service ends before the file is written, so that nothing it saves can replace the text.
    await service.end({ keepsData: true });
    writeFileSync(join(service.dataFolder, 'accounts.json'), text);
    service = await startTestService(service.dataFolder);
    const { accessToken } = (await register()).body;
    // Another restart shows that the account reached the file in a form that can be read again.
    await service.end({ keepsData: true });
    service = await startTestService(service.dataFolder);
    expect((await service.user('POST', 'subscription/refresh-data', {}, String(accessToken))).status).toBe(200);
  },
);

test('a retried refresh gets the same replacement, a copied token ends the sign-in', async () => {
  const { body } = await register();
  const refresh = (refreshToken: unknown, refreshRequestId: string) =>
    service.user('POST', 'auth/refresh', { refreshToken, refreshRequestId, expoPushToken: '' });

  const first = await refresh(body.refreshToken, 'request-number-1');
  expect(first.status).toBe(200);
  expect(first.body.refreshToken).not.toBe(body.refreshToken);
  // The same token with the same request number is a retry after a lost answer, so it gets the
  // same replacement and not a second one.
  const retried = await refresh(body.refreshToken, 'request-number-1');
  expect(retried.body.refreshToken).toBe(first.body.refreshToken);

  // The used token under a new request number must come from a copy. Nobody can tell which holder
  // is the real one, so the replacement and the access token stop working too.
  expect((await refresh(body.refreshToken, 'request-number-2')).status).toBe(401);
  expect((await refresh(first.body.refreshToken, 'request-number-3')).status).toBe(401);
  expect((await service.user('GET', 'users/user-accounts', undefined, String(body.accessToken))).status).toBe(401);
});

test('signing out ends the access token too', async () => {
  const { body } = await register();
  const token = String(body.accessToken);
  await service.user('POST', 'auth/logout', { refreshToken: body.refreshToken }, token);
  // The text of the token has not changed, so the refusal must come from what the service knows
  // about its sign-in.
  expect((await service.user('POST', 'subscription/refresh-data', {}, token)).status).toBe(401);
  expect((await service.user('POST', 'auth/refresh', { refreshToken: body.refreshToken })).status).toBe(401);
});

test('a forgotten password is replaced only once the new one is used, and nobody who used it stays signed in', async () => {
  const { accessToken } = (await register()).body;
  // Reads the registration code away, so that the next message to this address is the new
  // password.
  await nextCode('mara@example.org');
  await service.user('POST', 'auth/reset-password', { email: MARA.email });
  const sent = String(await nextCode('mara@example.org'));
  // Anybody can ask for a new password for this address. Until it is used, the old password and
  // the open sign-in must therefore keep working.
  expect((await signIn(PASSWORD)).status).toBe(200);
  expect(await isSignedIn(accessToken)).toBe(true);
  // The first use turns the sent password into the real one. That ends the earlier sign-in and
  // makes the old password fail.
  expect((await signIn(sent)).status).toBe(200);
  expect(await isSignedIn(accessToken)).toBe(false);
  expect((await signIn(PASSWORD)).status).toBe(401);
  expect((await signIn(sent)).status).toBe(200);
});

test('only the terminal says that nobody has the address for which a new password is wanted', async () => {
  await register();
  const ask = async (email: string) => (await service.user('POST', 'auth/reset-password', { email })).body;
  const answer = await ask(MARA.email);
  expect(service.printed()).not.toContain('no account');
  // Nobody has this address, which differs from Mara's by one letter. The answers must be equal,
  // or the form would tell strangers who has an account.
  expect(await ask('maria@example.org')).toEqual(answer);
  expect(service.printed()).toContain('no account here has that address');
});

test('a new phone number and a new e-mail address wait for their codes', async () => {
  const { accessToken, userId } = (await service.steer('accounts', { email: 'op@example.org' })).body;
  let token = String(accessToken);
  const update = (formData: object) => service.user('PUT', `users/update/${userId}`, { formData }, token);

  const mail = await update({ email: 'new@example.org', fullName: 'New Name' });
  expect(mail.body).toMatchObject({ verificationChannel: 'email', pendingEmail: 'new@example.org' });
  // The name changes at once, while the token still shows the old address until the code is
  // entered.
  expect(userOf(mail.body.accessToken)).toMatchObject({ email: 'op@example.org', fullName: 'New Name' });
  // The code goes to the new address, since that is the one to be proven.
  const code = await nextCode('new@example.org');
  const given = { email: 'new@example.org', code, verificationChannel: 'email' };
  const changed = await service.user('POST', 'auth/verify-otp-code', given, token);
  expect(userOf(changed.body.accessToken)).toMatchObject({ email: 'new@example.org' });

  // The next requests carry the token that was issued with the new address.
  token = String(changed.body.accessToken);
  await service.user('PUT', 'users/updatePhone', { userId, newPhoneNumber: '+4915112345670' }, token);
  const sms = { email: 'new@example.org', code: await nextCode('+4915112345670'), verificationChannel: 'sms' };
  const confirmed = await service.user('POST', 'auth/verify-otp-code', sms, token);
  // The confirmed number has moved into place, and nothing waits any longer.
  expect(userOf(confirmed.body.accessToken)).toMatchObject({ phoneNumber: '+4915112345670', phoneNumberToChange: '' });

  const other = (await service.steer('accounts')).body;
  // The token belongs to the first account and the path names the second, so a valid sign-in alone
  // is not enough.
  const foreign = await service.user(
    'PUT',
    `users/update/${other.userId}`,
    { formData: { fullName: 'Not Me' } },
    token,
  );
  expect(foreign.status).toBe(403);
});

test('a provider’s sign-in makes an account at once or after its profile, and nothing but the provider names it', async () => {
  const person = { provider: 'google', email: 'ana@example.org', fullName: 'Ana Sol' };
  const { token } = (await service.steer('provider-token', person)).body;
  const ask = (given: object) => service.user('POST', 'auth/check-is-register', { platform: 'google', ...given });
  // Consent and quickSignup do not help if the provider has not issued the token.
  expect((await ask({ accessToken: 'guessed', quickSignup: true, legalConsentAccepted: true })).status).toBe(401);

  const temporary = String((await ask({ accessToken: token })).body.accessToken);
  expect(claimsOf(temporary).tokenType).toBe('temporary-registration');
  // The profile claims a different address. The account must get the one that the provider's token
  // stands for.
  const profile = { fullName: 'Ana Sol', email: 'somebody@else.example', legalConsentAccepted: true };
  const completed = await service.user('POST', 'auth/register', profile, temporary);
  expect(userOf(completed.body.accessToken)).toMatchObject({ email: 'ana@example.org', authMethod: 'google' });

  const again = await ask({ accessToken: token, quickSignup: true, legalConsentAccepted: true });
  // The account exists by now, so even quickSignup signs in to it and makes no second one.
  expect(again.body).toMatchObject({ isRegister: true, isNewUser: false });
});

test('an account that was registered with the address of somebody else goes to the owner of that address', async () => {
  const stranger = (await register({ verificationChannel: 'sms' })).body;
  // Confirms the account by text message. That proves the phone number and leaves the address
  // unproven.
  const byPhone = { email: MARA.email, code: await nextCode(MARA.phoneNumber), verificationChannel: 'sms' };
  expect((await service.user('POST', 'auth/verify-otp-code', byPhone, String(stranger.accessToken))).status).toBe(200);

  const { token } = (await service.steer('provider-token', { provider: 'google', email: 'mara@example.org' })).body;
  const enter = async () => {
    const given = { platform: 'google', accessToken: token };
    return (await service.user('POST', 'auth/check-is-register', given)).body.accessToken;
  };
  const owner = await enter();
  // Google vouches for the address, so its owner takes over. The stranger's phone number, password
  // and sign-in must all be gone, or the stranger could still get in.
  expect(userOf(owner)).toMatchObject({ authMethod: 'google', phoneNumber: '', hasPassword: false, isConfirmed: true });
  expect(await isSignedIn(stranger.accessToken)).toBe(false);
  expect((await signIn(PASSWORD)).status).toBe(401);

  const newPassword = await service.encrypt('Another-horse7');
  // The takeover has left no password, so the old one is sent empty.
  await service.user('POST', 'auth/change-password', { oldPassword: '', newPassword }, String(owner));
  // The next sign-in through Google must not clear the account again: the owner's new password and
  // open sign-in stay.
  expect(userOf(await enter())).toMatchObject({ hasPassword: true });
  expect(await isSignedIn(owner)).toBe(true);
});

test('a Google user signs in to the same account after its address has changed', async () => {
  const ana = { provider: 'google', email: 'ana@gmail.example', fullName: 'Ana Sol' };
  const enter = async () => {
    const { token } = (await service.steer('provider-token', ana)).body;
    const given = { platform: 'google', accessToken: token, quickSignup: true, legalConsentAccepted: true };
    return (await service.user('POST', 'auth/check-is-register', given)).body;
  };
  const first = await enter();
  const { _id: id } = userOf(first.accessToken);
  await service.user(
    'PUT',
    `users/update/${id}`,
    { formData: { email: 'ana@work.example' } },
    String(first.accessToken),
  );
  const proof = { email: 'ana@work.example', code: await nextCode('ana@work.example'), verificationChannel: 'email' };
  await service.user('POST', 'auth/verify-otp-code', proof, String(first.accessToken));
  // The provider still reports the old address, which the account no longer has. The same id shows
  // that the account is recognized by something other than its present address.
  expect(userOf((await enter()).accessToken)).toMatchObject({ _id: id, email: 'ana@work.example' });
});

test('an invitation by e-mail reaches only an account whose address is proven', async () => {
  const host = String((await service.steer('accounts')).body.accessToken);
  const stranger = String((await register()).body.accessToken);
  const allow = async () =>
    (await service.user('POST', 'users/invite-settings/allow', { identifier: 'mara@example.org' }, host)).status;
  // The account exists, but its address is merely claimed. An invitation now could reach a person
  // whom the host does not mean.
  expect(await allow()).toBe(404);
  const proof = { email: MARA.email, code: await nextCode('mara@example.org'), verificationChannel: 'email' };
  const confirm = async () => (await service.user('POST', 'auth/verify-otp-code', proof, stranger)).status;
  // The second call stands for a lost answer.
  expect([await confirm(), await confirm()]).toEqual([200, 200]);
  expect(await allow()).toBe(200);
});

test('an account whose address was proven keeps its password beside a provider’s sign-in', async () => {
  const registered = (await register()).body;
  // This code arrives by e-mail and so proves the address. That is the difference from an account
  // confirmed by phone, which loses its password when Google names the same address.
  const byEmail = { email: MARA.email, code: await nextCode('mara@example.org'), verificationChannel: 'email' };
  await service.user('POST', 'auth/verify-otp-code', byEmail, String(registered.accessToken));
  const { token } = (await service.steer('provider-token', { provider: 'google', email: 'mara@example.org' })).body;
  await service.user('POST', 'auth/check-is-register', { platform: 'google', accessToken: token });
  expect((await signIn(PASSWORD)).status).toBe(200);
  expect(await isSignedIn(registered.accessToken)).toBe(true);
});

test.each([
  { way: 'signing in', guess: (password: string) => signIn(password) },
  { way: 'an address without an account', guess: (password: string) => signIn(password, 'nobody@example.org') },
  {
    way: 'registering again',
    // Registering again compares the password with the stored one, so without a limit it would be
    // another way to guess.
    guess: async (password: string) => register({ password: await service.encrypt(password) }),
  },
])('a password cannot be guessed by $way, even with many guesses at once', async ({ guess }) => {
  await register();
  // All eight are sent together. A service that counted a guess after checking it could let all of
  // them through before the count rises.
  const guesses = await Promise.all(Array.from({ length: 8 }, (_, index) => guess(`Wrong-horse${index}`)));
  // Five guesses are checked, and the other three get 429.
  expect(guesses.filter(({ status }) => status !== 429)).toHaveLength(5);
  // From here on even the right password gets 429, so further guesses tell nothing.
  expect((await guess(PASSWORD)).status).toBe(429);
});

test('a new password works even after the wrong guesses of others', async () => {
  await register();
  await nextCode('mara@example.org');
  for (let attempt = 0; attempt < 5; attempt++) await signIn('Wrong-horse7');
  // The wrong guesses have locked out Mara's own password as well.
  expect((await signIn(PASSWORD)).body).toMatchObject({ code: 'TOO_MANY_TRIES' });
  await service.user('POST', 'auth/reset-password', { email: MARA.email });
  const sent = String(await nextCode('mara@example.org'));
  // The sent password gets past that limit, and does so twice: its first use must not leave the
  // account locked again.
  expect([(await signIn(sent)).status, (await signIn(sent)).status]).toEqual([200, 200]);
});

test('the form can check its fields while somebody types', async () => {
  await register();
  const ask = async (body: object) => (await service.user('POST', 'validate', body)).body;
  // Capitals make no difference, so this counts as Mara's address.
  expect(await ask({ email: 'MARA@example.org' })).toEqual({ emailIsAvailable: false });
  expect(await ask({ nickname: 'somebody' })).toEqual({ nicknameIsAvailable: true });
  expect((await service.user('GET', 'auth/country-by-ip')).body).toMatchObject({
    countryCode: expect.stringMatching(/^[A-Z]{2}$/),
    countryName: expect.any(String),
  });
});

test('each account keeps its whole workspace layout', async () => {
  const one = (await service.steer('accounts')).body;
  const other = (await service.steer('accounts')).body;
  const path = 'users/studio-workspace-layout';
  // An account that has saved nothing gets null, not an empty layout.
  expect((await service.user('GET', path, undefined, String(one.accessToken))).body.layout).toBeNull();
  const layout = { version: 4, displays: { a: { kind: 'split', children: [] } } };
  await service.user('PUT', path, { layout }, String(one.accessToken));
  expect((await service.user('GET', path, undefined, String(one.accessToken))).body.layout).toEqual(layout);
  // The second account still has none, so the layout belongs to the account and not to the
  // computer.
  expect((await service.user('GET', path, undefined, String(other.accessToken))).body.layout).toBeNull();
});

test('a new password needs the old one, and ends every other sign-in', async () => {
  const token = String((await register()).body.accessToken);
  // A second sign-in to the same account, as from another device.
  const elsewhere = (await signIn(PASSWORD)).body;
  const change = async (from: string, to: string) => {
    const oldPassword = await service.encrypt(from);
    const newPassword = await service.encrypt(to);
    return service.user('POST', 'auth/change-password', { oldPassword, newPassword }, token);
  };
  // Four wrong tries are answered with 400 and must not keep the right password from being
  // accepted afterwards.
  for (let tries = 0; tries < 4; tries += 1) expect((await change('Wrong-horse7', 'Another-horse7')).status).toBe(400);
  // The old password is right here, so the refusal concerns the new one.
  expect((await change(PASSWORD, 'short')).status).toBe(400);
  expect((await change(PASSWORD, 'Another-horse7')).status).toBe(200);
  // The answer was lost.
  expect((await change(PASSWORD, 'Another-horse7')).status).toBe(200);
  // The sign-in that made the change goes on. The other one loses its access token and its refresh
  // token, so it cannot renew itself.
  expect(await isSignedIn(token)).toBe(true);
  expect(await isSignedIn(elsewhere.accessToken)).toBe(false);
  expect((await service.user('POST', 'auth/refresh', { refreshToken: elsewhere.refreshToken })).status).toBe(401);
  expect((await signIn(PASSWORD)).status).toBe(401);
  expect((await signIn('Another-horse7')).status).toBe(200);
});

test('details are saved even if the code for a new address cannot be sent', async () => {
  const { body } = await service.steer('accounts', { email: 'mara@example.org' });
  const id = String(body.userId);
  // From here on sending an e-mail fails, until the same operation turns it on again.
  await service.steer('mail', { isDown: true });
  const formData = { fullName: 'Mara Berg', email: 'mara@new.example' };
  const saved = await service.user('PUT', `users/update/${id}`, { formData }, String(body.accessToken));
  // The status reports the failed e-mail, yet the answer carries a token with the saved name. The
  // address stays the old one, since no code could prove the new one.
  expect(saved.status).toBe(503);
  expect(userOf(saved.body.accessToken)).toMatchObject({ fullName: 'Mara Berg', email: 'mara@example.org' });
  await service.steer('mail', { isDown: false });
  const again = { verificationChannel: 'email' };
  // No second update is sent, so the service must have kept the new address waiting despite the
  // failure.
  expect((await service.user('POST', 'auth/resend-otp-code', again, String(saved.body.accessToken))).status).toBe(200);
  expect(await nextCode('mara@new.example')).toEqual(expect.any(String));
});
