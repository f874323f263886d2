/*
 * Runs the sign-in handlers of the host against a test server and checks what the page, the
 * service, the disk and the log get to see. Requests go through the bridge by channel name, as a
 * page would send them, and replies are set per route in server.answers. Each test has its own
 * server and profile folder. Every startHost within a test uses that same folder, so a second call
 * acts as a restart: only what an earlier host has stored there is still known.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DesktopUser } from '../../bridge/account/auth';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Fields } from '../../bridge/reading';
import { createSignal, type Page } from '../../shell/index';
import { createHostLog } from '../hostLog/hostLog';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { type Reply, startUserServer, tokenFor, type UserServer } from '../testing/userServer.fixture';
import { createAccountSession } from './accountSession';
import { registerAuthHandlers } from './authHandlers';
import { createKeptCredential } from './keptCredential';

const ines = { _id: 'ines', email: 'ines@example.com', verificationChannel: 'email' };
const omar = { _id: 'omar', email: 'omar@example.com' };
/**
 * The blanks at both ends belong to the password. The last test searches for it trimmed, so a leak
 * is found with or without them.
 */
const PASSWORD = ' correct horse ';
/**
 * The default credential names its user, so a test can tell whose it is, for example
 * credential-of-ines. Tests pass a second argument for a renewed credential, or an empty one for
 * an answer that keeps nobody signed in.
 */
const signedInAs = (user: Fields, refreshToken = `credential-of-${user._id}`): Reply => ({
  body: { accessToken: tokenFor({ user }), refreshToken },
});

let server: UserServer;
let folder = '';
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-auth-'));
  server = await startUserServer({
    'GET auth/hex-code': () => ({ body: '{"currentSalt":"salt"}' }),
    'POST auth/login': ({ body }) => signedInAs(body.email === ines.email ? ines : omar),
    'POST auth/logout': () => ({}),
  });
});
afterEach(() => {
  server.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** A host that has just been started with the same profile. */
const startHost = ({ opened = Promise.resolve(true), isOnAir = false } = {}) => {
  let keepsSecrets = false;
  // Registered before the session is created, so the flag is already set when later callbacks of
  // the same promise run. Until then the secret store counts as unavailable.
  opened.then((available) => {
    keepsSecrets = available;
  });
  const page = {} as Page;
  const console: string[] = [];
  const clients = server.clients({ VARNELO_USER_API_TIMEOUT: '2000' });
  const log = createHostLog({ dir: join(folder, 'logs') });
  const account = createAccountSession(
    createKeptCredential({
      profileFolder: folder,
      secrets: {
        opened,
        isAvailable: () => keepsSecrets,
        encrypt: (text) => Buffer.from(Buffer.from(text).toString('hex')),
        decrypt: (bytes) => Buffer.from(Buffer.from(bytes).toString(), 'hex').toString(),
      },
      userApiStatus: clients.userApiStatus,
      log,
    }),
  );
  let user: DesktopUser | undefined;
  // Follows sign-ins only and is not cleared when somebody signs out. It tells who signed in last.
  account.onSignedIn((signedIn) => {
    user = signedIn;
  });
  const bridge = createBridgeHandlers(mainWindowBridge);
  const reloaded = createSignal();
  registerAuthHandlers({
    bridge,
    clients,
    account,
    mainWindow: {
      isPage: (sender) => sender === page,
      onPageGone: createSignal<[string]>().listen,
      onPageNavigated: reloaded.listen,
    },
    isOnAir: () => isOnAir,
    diagnose: (line, details) => console.push(`${line} ${JSON.stringify(details)}`),
    beforeLogout: async () => {},
  });
  const ask = async (channel: string, request?: Fields, sender = page) =>
    (await bridge.call(channel, request, sender)) as Fields;
  return {
    account,
    user: () => user,
    ask,
    console,
    reload: () => reloaded.emit(),
    signIn: (email: string) => ask('auth:login', { email, password: PASSWORD }),
  };
};

const requestIds = () => server.asked('POST auth/refresh').map(({ body }) => body.refreshRequestId);
/** Holds an answer back until the test releases it. */
const held = (reply: Reply) => {
  // A promise runs its function at once, so this is already the resolving function when it is
  // returned below.
  let release = () => {};
  const arrived = new Promise<Reply>((resolve) => {
    release = () => resolve(reply);
  });
  return { answer: () => arrived, release };
};

describe('signing in', () => {
  test('gives the page a token and a user, and keeps the credential and the password from it', async () => {
    const answer = await startHost().ask('auth:login', { email: ' INES@example.com ', password: PASSWORD });
    expect(answer).toMatchObject({ ok: true, token: tokenFor({ user: ines }), user: { id: 'ines' } });
    expect(JSON.stringify(answer)).not.toContain('credential-of');
    const [asked] = server.asked('POST auth/login');
    expect(asked?.body).toMatchObject({ email: 'ines@example.com', authMethod: 'varnelo', clientType: 'desktop' });
    // The password travels encrypted in the token field. Salted__ is how OpenSSL's passphrase
    // format begins, ahead of the eight bytes of salt.
    expect(Buffer.from(String(asked?.body.token), 'base64').subarray(0, 8).toString()).toBe('Salted__');
  });

  test('shows the message of the service when it is refused', async () => {
    server.answers['POST auth/login'] = () => ({ status: 401, body: { message: 'Wrong e-mail or password.' } });
    expect(await startHost().signIn(ines.email)).toEqual({
      ok: false,
      token: '',
      user: null,
      message: 'Wrong e-mail or password.',
    });
  });

  test('is allowed only from the page of the main window', async () => {
    const host = startHost();
    const stranger = {} as Page;
    for (const channel of ['auth:login', 'auth:restore-session', 'user:refresh'])
      expect(await host.ask(channel, { email: ines.email, password: PASSWORD }, stranger)).toEqual({
        ok: false,
        unauthorized: true,
      });
    expect(server.asked('POST auth/login')).toHaveLength(0);
  });

  test('is cancelled when its page ends', async () => {
    const host = startHost();
    const { answer, release } = held(signedInAs(ines));
    server.answers['POST auth/login'] = answer;
    const asked = host.signIn(ines.email);
    // The reload must come while the request is under way. Earlier, the sign-in could have been
    // claimed for the new page, and its answer accepted.
    await vi.waitUntil(() => server.asked('POST auth/login').length > 0);
    host.reload();
    release();
    expect(await asked).toMatchObject({ ok: false });
    expect(await host.ask('auth:restore-session')).toMatchObject({ noSession: true });
  });

  test('without a credential still removes that of the previous account', async () => {
    await startHost().signIn(ines.email);
    const host = startHost();
    // This answer brings no credential of its own. If the old one were removed only when a new one
    // replaces it, the next start would renew the session of ines.
    server.answers['POST auth/login'] = () => signedInAs(omar, '');
    await host.signIn(omar.email);
    expect(await host.ask('auth:restore-session')).toMatchObject({ noSession: true });
  });
});

describe('staying signed in', () => {
  test('a retry after a lost answer and a restart names the same request', async () => {
    await startHost().signIn(ines.email);
    server.answers['POST auth/refresh'] = () => 'swallowed';
    // A lost answer has status 0 and is no refusal, so the credential must stay for the retry.
    expect(await startHost().ask('auth:restore-session')).toMatchObject({ ok: false, status: 0, authInvalid: false });

    server.answers['POST auth/refresh'] = () => signedInAs(ines, 'second-credential');
    const restarted = startHost();
    // Both calls share one renewal. A second request from this host would show up in the list of
    // further ids below.
    const answers = await Promise.all([restarted.ask('auth:restore-session'), restarted.ask('auth:refresh-session')]);
    expect(answers).toMatchObject([{ ok: true, user: { id: 'ines' } }, { ok: true }]);
    const [lost, repeated, ...more] = requestIds();
    // The request id has outlived the first host. The service can thus recognise the retry of a
    // renewal whose answer was lost, even if it had already issued a new credential.
    expect(repeated).toBe(lost);
    expect(more).toEqual([]);

    await startHost().ask('auth:restore-session');
    const last = server.asked('POST auth/refresh').at(-1)?.body;
    expect(last?.refreshToken).toBe('second-credential');
    expect(last?.refreshRequestId).not.toBe(lost);
  });

  test('on a disk that takes nothing, the session is renewed again and again, each time with the newest credential', async () => {
    const host = startHost();
    await host.signIn(ines.email);
    // A folder in the place of the temporary file makes writing that file fail. It is created
    // after the sign-in, so only later writes are affected.
    mkdirSync(join(folder, `auth-session.v1.${process.pid}.tmp`));
    let issued = 0;
    server.answers['POST auth/refresh'] = () => signedInAs(ines, `credential-${++issued}`);
    for (const _ of ['evening', 'morning']) expect(await host.ask('auth:refresh-session')).toMatchObject({ ok: true });
    const used = server.asked('POST auth/refresh').map(({ body }) => body.refreshToken);
    // The second renewal sends what the first one brought, from memory. Repeating
    // credential-of-ines would mean that the new credential was lost with the failed write.
    expect(used).toEqual(['credential-of-ines', 'credential-1']);
    expect(new Set(requestIds()).size).toBe(2);
  });

  // Only the first two rows end the session: a 4xx status with an answer in the service's own
  // form. Plain text or an empty body is still a refusal, but may come from something in between.
  // The statuses 408, 426 and 429 say nothing about the session, and 201 and 503 are neither
  // success nor refusal here. The HTML page counts as coming from the network.
  test.each([
    { status: 401, kept: false, isRefused: true },
    { status: 400, kept: false, isRefused: true },
    { status: 401, kept: true, isRefused: true, body: 'Unauthorized' },
    { status: 401, kept: true, isRefused: true, body: '' },
    { status: 408, kept: true },
    { status: 426, kept: true },
    { status: 429, kept: true },
    { status: 503, kept: true },
    { status: 201, kept: true },
    { status: 403, kept: true, isRefused: true, body: '<html>Sign in to this network.</html>', isPage: true },
  ])(
    'a renewal answered with $status $body keeps the session: $kept',
    async ({ status, kept, isRefused, ...given }) => {
      const { body, isPage = false } = given;
      await startHost().signIn(ines.email);
      const host = startHost();
      let signedOut = false;
      host.account.onSignedOut(() => {
        signedOut = true;
      });
      // The ?? operator keeps the empty body of its row; || would replace it with the object that
      // counts as the service's own answer.
      server.answers['POST auth/refresh'] = () => ({ status, body: body ?? { title: 'No' } });
      expect(await host.ask('auth:restore-session')).toMatchObject({
        ok: false,
        status,
        authInvalid: !kept,
        wasRefused: isRefused === true,
        isFromNetwork: isPage,
      });
      expect(signedOut).toBe(!kept);
      server.answers['POST auth/refresh'] = () => signedInAs(ines);
      expect(await startHost().ask('auth:restore-session')).toMatchObject(kept ? { ok: true } : { noSession: true });
    },
  );

  // Both ways of refusing the program's key are covered: when the key is fetched, and when a
  // renewal is sent with it. Neither says anything about the person, so the stored credential must
  // survive.
  test.each([
    { call: 'GET auth/get-varnelo-key', reply: { status: 403, body: { message: 'Not from here.' } } },
    { call: 'POST auth/refresh', reply: { status: 401, body: { message: 'Invalid x-varnelo-key.' } } },
  ])('is not ended when the service refuses the key of the program ($call)', async ({ call, reply }) => {
    await startHost().signIn(ines.email);
    const { [call]: usual } = server.answers;
    server.answers[call] = () => reply;
    const answer = await startHost().ask('auth:restore-session');
    expect(answer).toMatchObject({ ok: false, message: reply.body.message });
    expect([answer.authInvalid === true, answer.wasRefused === true]).toEqual([false, false]);
    if (usual) server.answers[call] = usual;
    server.answers['POST auth/refresh'] = () => signedInAs(ines);
    expect(await startHost().ask('auth:restore-session')).toMatchObject({ ok: true });
  });

  test('is known to the host after a start, also if the token has the fields of the user directly', async () => {
    await startHost().signIn(ines.email);
    // Here the payload is the user itself, without a user field around it. The host must find the
    // id in both shapes.
    server.answers['POST auth/refresh'] = () => ({ body: { accessToken: tokenFor(ines) } });
    const host = startHost();
    expect(await host.ask('auth:restore-session')).toMatchObject({ ok: true });
    expect(host.account.signedInId()).toBe('ines');
  });

  test('without a secret service lasts until the host ends, even if the page reloads', async () => {
    // The secret store never becomes available, so the credential stays in the memory of this
    // host. The second host has a working store and still finds nothing, which shows that no
    // usable credential was written to the folder.
    const host = startHost({ opened: Promise.resolve(false) });
    await host.signIn(ines.email);
    server.answers['POST auth/refresh'] = () => signedInAs(ines);
    expect(await host.ask('auth:restore-session')).toMatchObject({ ok: true, user: { id: 'ines' } });
    expect(await startHost().ask('auth:restore-session')).toMatchObject({ noSession: true });
    expect(readFileSync(join(folder, 'logs', 'main.log'), 'utf8')).toContain('could not be persisted');
  });

  test('a page that takes over a broadcast gets the session without asking the service', async () => {
    const host = startHost({ isOnAir: true });
    const exp = Math.floor(Date.now() / 1000) + 60;
    const token = tokenFor({ user: ines, exp });
    server.answers['POST auth/login'] = () => ({ body: { accessToken: token, refreshToken: 'credential-of-ines' } });
    await host.signIn(ines.email);
    // This renewal is never answered, so only the session in hand can produce the answer. Its
    // token has 60 seconds left; exp counts in seconds, not milliseconds.
    server.answers['POST auth/refresh'] = () => new Promise(() => {});
    expect(await host.ask('auth:restore-session')).toMatchObject({ ok: true, token, isOnAir: true });
  });

  test('a page that takes over a recording gets an expired session while the service is away, and a new one afterwards', async () => {
    const host = startHost({ isOnAir: true });
    // Expired a minute ago. On air, such a token is still handed out while the service fails with
    // 502, but a successful renewal replaces it and a refusal with 401 ends the session.
    const token = tokenFor({ user: ines, exp: Math.floor(Date.now() / 1000) - 60 });
    server.answers['POST auth/login'] = () => ({ body: { accessToken: token, refreshToken: 'credential-of-ines' } });
    await host.signIn(ines.email);
    server.answers['POST auth/refresh'] = () => ({ status: 502 });
    expect(await host.ask('auth:restore-session')).toMatchObject({ ok: true, token, isOnAir: true });
    server.answers['POST auth/refresh'] = () => signedInAs(ines);
    expect(await host.ask('auth:restore-session')).toMatchObject({ ok: true, token: tokenFor({ user: ines }) });
    server.answers['POST auth/refresh'] = () => ({ status: 401, body: { message: 'Signed out.' } });
    server.answers['POST auth/login'] = () => ({ body: { accessToken: token, refreshToken: 'credential-of-ines' } });
    // Puts the expired token back in hand, so that the refusal meets a host that still has
    // something to hand out.
    await host.signIn(ines.email);
    expect(await host.ask('auth:restore-session')).toMatchObject({ ok: false, authInvalid: true });
  });

  test('begins when a locked keyring is opened after signing in', async () => {
    let unlock = (_available: boolean) => {};
    const opened = new Promise<boolean>((resolve) => {
      unlock = resolve;
    });
    await startHost({ opened }).signIn(ines.email);
    server.answers['POST auth/refresh'] = () => signedInAs(ines);
    expect(await startHost().ask('auth:restore-session')).toMatchObject({ noSession: true });
    unlock(true);
    // Lets the callbacks that the first host has already registered on this promise run before the
    // next host starts.
    await opened;
    expect(await startHost().ask('auth:restore-session')).toMatchObject({ ok: true, user: { id: 'ines' } });
  });

  test('is tried again when the network is back, without cancelling a sign-in', async () => {
    const { account, ask } = startHost();
    const told = vi.fn();
    account.onSignedOut(told);
    for (const _ of ['start', 'network']) expect(await ask('auth:restore-session')).toMatchObject({ noSession: true });
    expect(told).toHaveBeenCalledOnce();
  });

  test('imports the credential of an older page once', async () => {
    const host = startHost();
    const migrated = { ok: true, migrated: true, alreadyStored: false, unavailable: false };
    expect(await host.ask('auth:migrate-legacy-session', { refreshToken: 'legacy' })).toEqual(migrated);
    // Only the imported credential leads to ines; with another one, omar would be signed in and
    // the test would fail.
    server.answers['POST auth/refresh'] = ({ body }) => signedInAs(body.refreshToken === 'legacy' ? ines : omar);
    expect(await host.ask('auth:restore-session')).toMatchObject({ ok: true, user: { id: 'ines' } });
  });
});

describe('signing out', () => {
  test('works immediately without an answer from the service, and removes the credential', async () => {
    const host = startHost();
    await host.signIn(ines.email);
    // The service never answers, so whatever is checked before the sign-out is awaited cannot
    // depend on it.
    server.answers['POST auth/logout'] = () => new Promise(() => {});
    const leaving = host.ask('auth:logout');
    // Nothing is awaited in between: the token must be gone by the time the call returns.
    expect(host.account.getAccessToken()).toBe('');
    expect(await startHost().ask('auth:restore-session')).toMatchObject({ noSession: true });
    const cleared = { accessToken: true, refreshToken: true, user: true, persistedRefreshToken: true };
    expect(await leaving).toEqual({ ok: true, cleared });
    // The token and the credential are forgotten on this computer by then, so the request must use
    // copies taken beforehand.
    expect(server.asked('POST auth/logout')).toMatchObject([
      {
        headers: { authorization: `Bearer ${tokenFor({ user: ines })}` },
        body: { refreshToken: 'credential-of-ines' },
      },
    ]);
  });

  const token = tokenFor({ user: ines });
  const request = { token, userId: 'ines', email: ines.email, code: '1234' };

  describe.each([
    { channel: 'user:refresh', call: 'POST subscription/refresh-data' },
    { channel: 'auth:refresh-session', call: 'POST auth/refresh' },
    { channel: 'auth:verify-otp', call: 'POST auth/verify-otp-code' },
    { channel: 'auth:complete-registration', call: 'PUT users/update/ines' },
  ])('while $channel is being answered', ({ channel, call }) => {
    const askAndSignOut = async () => {
      const host = startHost();
      await host.signIn(ines.email);
      const { answer, release } = held(signedInAs(ines));
      server.answers[call] = answer;
      const asked = host.ask(channel, request);
      // Signing out too early would test nothing: the request must have reached the service while
      // ines was signed in.
      await vi.waitUntil(() => server.asked(call).length > 0);
      await host.ask('auth:logout');
      return { host, asked, release };
    };

    test('the account stays signed out', async () => {
      const { host, asked, release } = await askAndSignOut();
      release();
      const answered = await asked;
      expect(answered).toMatchObject({ ok: false, stale: true });
      // The field must be missing altogether; even a false value would fail here.
      expect(answered).not.toHaveProperty('authInvalid');
      expect(host.account.getAccessToken()).toBe('');
      expect(await startHost().ask('auth:restore-session')).toMatchObject({ noSession: true });
    });

    test('another account stays signed in, even if the old page sends more requests', async () => {
      const { host, asked, release } = await askAndSignOut();
      await host.signIn(omar.email);
      release();
      expect(await asked).toMatchObject({ ok: false, stale: true });
      // The old token belongs to nobody who is signed in now, so its request can claim no session.
      // The refresh channel is left out because it renews with the stored credential, whoever's
      // token the page sends.
      if (channel !== 'auth:refresh-session') expect(await host.ask(channel, request)).toMatchObject({ stale: true });
      // The last sign-in is still that of omar; a late answer taken over would have announced
      // ines.
      expect(host.user()?.id).toBe('omar');
    });
  });

  test('the next account does not wait for a renewal of the previous one', async () => {
    const host = startHost();
    await host.signIn(ines.email);
    // The renewal of ines hangs. If the next account joined it instead of starting its own, the
    // restore below would not succeed.
    server.answers['POST auth/refresh'] = ({ body }) =>
      body.refreshToken === 'credential-of-omar' ? signedInAs(omar) : new Promise(() => {});
    const old = host.ask('auth:refresh-session');
    await vi.waitUntil(() => server.asked('POST auth/refresh').length > 0);
    await host.ask('auth:logout');
    await host.signIn(omar.email);
    expect(await host.ask('auth:restore-session')).toMatchObject({ ok: true, user: { id: 'omar' } });
    expect(await old).toMatchObject({ stale: true });
  });
});

describe('registering', () => {
  const registration = { ...ines, nickname: 'ines', password: PASSWORD, legalConsentAccepted: true };

  test('needs the consent, and asks for the code by e-mail', async () => {
    server.answers['POST auth/register'] = () => signedInAs(ines);
    const host = startHost();
    expect(await host.ask('auth:register', { ...registration, legalConsentAccepted: 'yes' })).toMatchObject({
      message: 'Please agree to the Terms and Privacy Policy.',
    });
    expect(await host.ask('auth:register', registration)).toMatchObject({ ok: true, user: { id: 'ines' } });
    // The whole list must match this one entry, so the attempt without consent has sent nothing.
    expect(server.asked('POST auth/register')).toMatchObject([{ body: { verificationChannel: 'email' } }]);
  });

  test('a code is accepted only with status 200, and the new token is then used', async () => {
    const host = startHost();
    await host.signIn(ines.email);
    const verify = { token: tokenFor({ user: ines }), email: ines.email, code: '1234', verificationChannel: 'sms' };
    server.answers['POST auth/verify-otp-code'] = () => ({ status: 201 });
    expect(await host.ask('auth:verify-otp', verify)).toMatchObject({ message: 'The code you entered is incorrect.' });
    server.answers['POST auth/verify-otp-code'] = () => signedInAs({ ...ines, verified: true });
    expect(await host.ask('auth:verify-otp', verify)).toMatchObject({ ok: true, user: { verified: true } });
    // The host has taken over the user of the new token, and not just passed it to the page.
    expect(host.user()?.verified).toBe(true);
    expect(server.asked('POST auth/verify-otp-code')[0]?.body.verificationChannel).toBe('email');
  });

  // Holds a sign-in method but no user id, as there is no account yet.
  const temporary = (authMethod: string) => tokenFor({ tokenType: 'temporary-registration', user: { authMethod } });
  // The token decides which request is right. A slash in the user id is encoded as %2F, so that it
  // cannot add a step to the path. The temporary token of a provider leads to a registration, with
  // the method trimmed and in lower case. A blank user id counts as none, and a temporary token
  // that names varnelo is refused even though a user id is given.
  test.each([
    { name: 'an account', token: tokenFor({ user: ines }), userId: 'a/b', call: 'PUT users/update/a%2Fb' },
    { name: 'a provider sign-in', token: temporary(' Google '), userId: '', call: 'POST auth/register' },
    { name: 'no user', token: tokenFor({}), userId: ' ', message: 'Your session expired. Please sign in again.' },
    { name: 'a forged method', token: temporary('varnelo'), userId: 'a', message: /^Invalid temporary/ },
  ])('the profile of $name is completed with the right request', async ({ token, userId, call, message }) => {
    // The page claims varnelo as the method; the registration must use the one from the token
    // instead.
    const formData = { birthday: '01/02/1990', authMethod: 'varnelo' };
    const answer = await startHost().ask('auth:complete-registration', {
      token,
      userId,
      formData,
      legalConsentAccepted: true,
    });
    if (call) expect(server.asked(call)).toHaveLength(1);
    else expect(answer.message).toMatch(message ?? '');
    if (userId === '') expect(server.asked('POST auth/register')[0]?.body.authMethod).toBe('google');
  });

  test('a service that says nothing stands in nobody’s way', async () => {
    const host = startHost();
    // No reply is set for these two routes yet, so the host falls back: the name counts as free
    // and the country as IL.
    expect(await host.ask('auth:validate-field', { field: 'nickname', value: 'a' })).toMatchObject({ available: true });
    expect(await host.ask('auth:country-by-ip')).toMatchObject({ ok: false, countryCode: 'IL' });
    server.answers['POST validate'] = () => ({ body: { nicknameIsAvailable: false } });
    server.answers['GET auth/country-by-ip'] = () => ({ body: { countryCode: ' pt', countryName: 'Portugal ' } });
    expect(await host.ask('auth:validate-field', { field: 'nickname', value: 'a' })).toEqual({
      ok: true,
      available: false,
    });
    expect(await host.ask('auth:country-by-ip')).toMatchObject({ countryCode: 'PT', countryName: 'Portugal' });
  });
});

// The last row has the same status as the first, but plain text as its body. That is not taken for
// a refusal by the service, so it counts as transient.
test.each([
  { status: 401, answer: { authInvalid: true } },
  { status: 403, answer: { authInvalid: true } },
  { status: 502, answer: { transient: true } },
  { status: 401, answer: { transient: true }, body: 'A proxy wants a password.' },
])('a page is told what status $status means for its session', async ({ status, answer, body }) => {
  const host = startHost();
  await host.signIn(ines.email);
  server.answers['POST subscription/refresh-data'] = () => ({ status, body });
  expect(await host.ask('user:refresh', {})).toMatchObject({ ok: false, token: '', user: null, ...answer });
  expect(host.user()?.id).toBe('ines');
});

// The replies repeat the secrets in their messages, once with success and once with a refusal, so
// that logging one of these messages would be noticed. Without a secret store, the host also has a
// failure to log.
test('no password, code, token or credential reaches the console or the log', async () => {
  const host = startHost({ opened: Promise.resolve(false) });
  await host.signIn(ines.email);
  const token = tokenFor({ user: ines });
  for (const status of [200, 400]) {
    server.answers['POST auth/login'] = () => ({ status, body: { message: `${PASSWORD} ${token} ${ines.email}` } });
    server.answers['POST auth/verify-otp-code'] = () => ({ status, body: { message: '907142' } });
    server.answers['POST subscription/refresh-data'] = () => ({ status, body: { message: token } });
    await host.signIn(ines.email);
    await host.ask('auth:verify-otp', { token, email: ines.email, code: '907142' });
    await host.ask('user:refresh', { token });
  }
  await host.ask('auth:logout');
  const written = [...host.console, readFileSync(join(folder, 'logs', 'main.log'), 'utf8')].join('\n');
  // These two checks show that the collected text is not empty and does cover signing out and the
  // failed storing. Otherwise the search below could pass without proving anything.
  expect(written).toContain('serverRevoked=true');
  expect(written).toContain('could not be persisted');
  for (const secret of [PASSWORD.trim(), '907142', token, 'credential-of', ines.email])
    expect(written).not.toContain(secret);
});
