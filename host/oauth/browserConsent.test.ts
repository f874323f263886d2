/*
 * Runs complete browser sign-ins and platform connections between the host's handlers and a test
 * service, with the test in the role of the operator. A request is sent over the bridge and left
 * pending. The test then waits until the page was opened, answers its form, and passes the
 * returned link to the host. Only after this may the request be awaited, because the link is what
 * completes it. Each test has its own service and profile folder, so accounts do not carry over.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { DesktopUser } from '../../bridge/account/auth';
import { mainWindowBridge } from '../../bridge/mainWindow';
// biome-ignore lint/style/noRestrictedImports: this test connects both sides.
import { startTestService, type TestService } from '../../service/testing/service.fixture';
import { createSignal, type LinkState, type Page } from '../../shell/index';
import { introduceDesktop } from '../api/introduction';
import { createServerClients } from '../api/serverClients';
import { createAccountSession } from '../auth/accountSession';
import { registerAuthHandlers } from '../auth/authHandlers';
import { createKeptCredential } from '../auth/keptCredential';
import { registerSocialSignIn } from '../auth/socialSignIn';
import { resolveUrls } from '../config/serverUrls';
import { createHostLog } from '../hostLog/hostLog';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { registerPlatformHandlers } from '../platforms/platformHandlers';
import { startTestBrowser } from '../testing/browser.fixture';

type Fields = Record<string, unknown>;
type Person = { fullName?: string; email?: string };

const PERSON = { fullName: 'Ada Reed', email: 'ada@example.org' };

let folder = '';
let service: TestService;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-consent-'));
  service = await startTestService();
});
afterEach(async () => {
  await service.end();
  rmSync(folder, { recursive: true, force: true });
});

/** The host's side of the sign-in, with an operator who answers on the service's pages. */
const startHost = ({ relay = service, ...options }: { relay?: TestService; linkState?: LinkState } = {}) => {
  // The user service is given by its port and the relay by its full address. A test can therefore
  // put a second service in the relay's place, while the accounts stay with the first.
  const port = new URL(service.addresses.user).port;
  const env = {
    VARNELO_ENV: 'local',
    VARNELO_LOCAL_USER_PORT: port,
    VARNELO_LOCAL_RELAY_URL: `${relay.addresses.user}/`,
  };
  const urls = resolveUrls({ env, isPackaged: false, applicationDataFolder: '' });
  const clients = createServerClients({ urls, env, introduction: introduceDesktop(urls, 'linux') });
  const operator = startTestBrowser(clients, { ...options, relay: `${relay.addresses.user}/` });
  const bridge = createBridgeHandlers(mainWindowBridge);
  const console: string[] = [];
  // The details are kept as text together with the line, so that a test can search everything that
  // was reported for secrets.
  const diagnose = (line: string, details?: Fields) => console.push(`${line} ${JSON.stringify(details)}`);
  const log = createHostLog({ dir: join(folder, 'logs') });
  const secrets = {
    opened: Promise.resolve(false),
    // Encryption is reported as unavailable, so the tests do not depend on a key store of the
    // system.
    isAvailable: () => false,
    encrypt: () => Buffer.alloc(0),
    decrypt: () => '',
  };
  // The handlers for passwords, for providers and for platforms share this session. A sign-in
  // through one of them is therefore seen by the others.
  const account = createAccountSession(
    createKeptCredential({ profileFolder: folder, secrets, userApiStatus: clients.userApiStatus, log }),
  );
  const { browser } = operator;
  let user: DesktopUser | undefined;
  // The user changes after this function has returned, so the result offers a function that reads
  // the variable, not its present value.
  account.onSignedIn((signedIn) => {
    user = signedIn;
  });
  const mainWindow = {
    isPage: () => true,
    onPageGone: createSignal<[string]>().listen,
    onPageNavigated: createSignal().listen,
  };
  const services = { bridge, clients, account, diagnose, mainWindow };
  registerAuthHandlers({ ...services, isOnAir: () => false, beforeLogout: async () => {} });
  registerSocialSignIn({ ...services, browser });
  registerPlatformHandlers({
    bridge,
    clients,
    account,
    browser,
    diagnose,
    tellPage: (line) => console.push(line),
  });
  const ask = async (channel: string, request: Fields = {}) =>
    (await bridge.call(channel, request, {} as Page)) as Fields;

  /** The link that the latest page returns to the Studio. */
  const answer = async (choice: 'allow' | 'decline', { fullName, email }: Person = PERSON): Promise<string> => {
    const address = operator.opened.at(-1)?.replace('https://', `${relay.addresses.user}/consent/`) ?? '';
    const shown = await fetch(address);
    // Fails here if the address led to some other page, before a form is sent that nobody showed.
    expect(await shown.text()).toMatch(/Allow VarNelo Studio|Connect a practice account/);
    // The state is copied from the address into the form. It ties the operator's choice to the
    // attempt that opened the page.
    const body = new URLSearchParams({
      state: new URL(address).searchParams.get('state') ?? '',
      answer: choice,
      fullName: fullName ?? '',
      email: email ?? '',
      rtmpAddress: 'rtmp://127.0.0.1:1935/live',
    });
    // The form is read at each call, so the second one includes the code that is added below.
    const send = async () => (await fetch(`${relay.addresses.user}/consent`, { method: 'POST', body })).text();
    let page = await send();
    // The service already knows somebody with this address.
    if (page.includes('Enter your code')) {
      // The code would reach the operator by mail. Here the service is asked for it directly.
      body.set('code', String((await relay.steer('next-code', { to: email })).body.code));
      page = await send();
    }
    // In the page's HTML, special characters of the link are written as numbers: "&#38;" stands
    // for "&". They are turned back, so that the host gets the link as a browser would pass it on.
    // A page without a link gives an empty text.
    return (page.match(/href="(varnelo-studio:[^"]+)"/)?.[1] ?? '').replace(/&#(\d+);/g, (_all, code) =>
      String.fromCharCode(Number(code)),
    );
  };
  // Waits for an exact number of lines since the host was started, not for new ones. A test that
  // opens several pages has to count the earlier lines as well.
  const opens = (count = 1) => vi.waitFor(() => expect(operator.told).toHaveLength(count), 5000);
  const signIn = async () => {
    // The service makes up the password, so the account has to be created there before the login.
    const { body } = await service.steer('accounts', { email: 'ines@example.org' });
    const password = String(body.password);
    await ask('auth:login', { email: 'ines@example.org', password });
  };
  // Joins what the handlers reported and what the test browser logged, so one search covers both.
  const said = () => [...console, ...operator.log].join('\n');
  return { ...operator, ask, user: () => user, answer, opens, signIn, said };
};

describe('signing in', () => {
  test.each(['google', 'facebook', 'apple'])('with %s makes an account once, and finds it again', async (provider) => {
    const host = startHost();
    // The same person signs in twice. The first round creates the account, and the second must
    // find it.
    for (const isNewUser of [true, false]) {
      // Emptied for the second round. Otherwise the lines of the first would spoil the count that
      // is waited for.
      host.told.length = 0;
      const answered = host.ask('auth:social-login', { provider });
      await host.opens();
      const link = await host.answer('allow');
      host.follow(link);
      expect(await answered).toMatchObject({ ok: true, isNewUser, user: { email: PERSON.email } });
      // This value arrives in the link, and must not appear in what was reported.
      const handoff = new URL(link).searchParams.get('handoff') ?? '?';
      expect(host.said()).not.toContain(handoff);
    }
    expect(host.user()?.email).toBe(PERSON.email);
  });

  test.each(['google', 'apple'])('with %s ends without a word when the operator declines', async (provider) => {
    const host = startHost();
    const answered = host.ask('auth:social-login', { provider });
    await host.opens();
    // Declining also returns a link, so the request ends at once and without a message.
    host.follow(await host.answer('decline'));
    expect(await answered).toEqual({ ok: false, cancelled: true });
  });

  test('that completes too late does not replace another account', async () => {
    const host = startHost();
    const late = host.ask('auth:social-login', { provider: 'google' });
    await host.opens();
    // The link is fetched before the login with a password, but followed after it. The provider's
    // sign-in is then complete, yet the account that is now in use has to stay.
    const link = await host.answer('allow');
    await host.signIn();
    host.follow(link);
    expect(await late).toEqual({ ok: false, cancelled: true });
    expect(host.user()?.email).toBe('ines@example.org');
  });

  test.each([
    { linkState: 'failed', message: 'could not register' },
    { linkState: 'blocked', message: 'your home folder has a space' },
  ] as const)('is not begun where no link comes back: $linkState', async ({ linkState, message }) => {
    const host = startHost({ linkState });
    expect(await host.ask('auth:social-login', { provider: 'google' })).toMatchObject({
      message: expect.stringContaining(message),
    });
    // The state of the link is checked before the page is opened, so the operator is not sent to a
    // consent that could not come back.
    expect(host.opened).toEqual([]);
    expect(host.said()).toMatch(new RegExp(`social-login failed.*${message}`));
  });

  test('keeps waiting when other links arrive', async () => {
    const host = startHost();
    const answered = host.ask('auth:social-login', { provider: 'google' });
    await host.opens();
    const link = await host.answer('allow');
    // Each of these is wrong in one respect: it is no link, names another provider, has a user
    // name before the host, or carries an unknown state. None of them may end the attempt.
    for (const forged of [
      'nonsense',
      link.replace('/google/', '/facebook/'),
      link.replace('//oauth', '//me@oauth'),
      link.replace(/state=[^&]+/, 'state=studio.other'),
    ])
      host.follow(forged);
    host.follow(link);
    expect(await answered).toMatchObject({ ok: true });
    // The attempt ended with the first use of the link, so the same link is now refused like one
    // with a foreign state.
    host.follow(link);
    expect(host.log.at(-1)).toContain('unknown-state');
  });
});

describe('connecting', () => {
  // The first name is what the page asks for, the second is the platform of the resulting account.
  // They can differ: "google" gives "youtube", and "tik tok" loses its space. The number tells how
  // many consent pages follow each other.
  test.each([
    ['google', 'youtube', 1],
    ['facebook', 'facebook', 1],
    ['twitch', 'twitch', 1],
    ['kick', 'kick', 1],
    ['linkedin', 'linkedin', 2],
    ['instagram', 'instagram', 1],
    ['tik tok', 'tiktok', 1],
  ])('%s gives an account of %s after %i pages, which can be disconnected', async (platform, key, pages) => {
    const host = startHost();
    await host.signIn();
    const answered = host.ask('platforms:connect', { platform });
    for (let page = 0; page < pages; page++) {
      // Each opened page and each returned link adds one line. With two pages, the first is open
      // at 1 line and the second at 3.
      await host.opens(page * 2 + 1);
      host.follow(await host.answer('allow'));
    }
    const { accounts, status } = await answered;
    expect(status).toBe('connected');
    expect(accounts).toMatchObject([{ platform: key, displayName: PERSON.fullName }]);
    expect(host.told.at(-1)).toBe(`returned ${key}`);

    const [{ accountId }] = accounts as [{ accountId: string }];
    // While the service cannot disconnect, the answer must still list the account. The second
    // call, without the flag, ends this state, and the next attempt succeeds.
    await service.steer('stuck-connections', { isStuck: true });
    expect(await host.ask('platforms:logout', { platform, accountId })).toMatchObject({ ok: false, accounts });
    await service.steer('stuck-connections');
    expect(await host.ask('platforms:logout', { platform, accountId })).toMatchObject({ ok: true, accounts: [] });
  });

  test('works through a relay without accounts', async () => {
    // This second service only shows the consent page. The operator is signed in at the first one,
    // where the connected account has to appear.
    const relay = await startTestService();
    onTestFinished(() => relay.end());
    const host = startHost({ relay });
    await host.signIn();
    const answered = host.ask('platforms:connect', { platform: 'kick' });
    await host.opens();
    host.follow(await host.answer('allow'));
    expect(await answered).toMatchObject({
      status: 'connected',
      accounts: [{ platform: 'kick', displayName: PERSON.fullName }],
    });
  });

  test('with another platform cancels the previous attempt', async () => {
    const host = startHost();
    await host.signIn();
    const twitch = host.ask('platforms:connect', { platform: 'twitch' });
    await host.opens();
    // The link is kept until the other attempt is under way. The cancelled attempt has not
    // returned, so its page adds only one line, and the next page makes it two.
    const late = await host.answer('allow');
    const kick = host.ask('platforms:connect', { platform: 'kick' });
    expect(await twitch).toEqual({ ok: false, status: 'cancelled', cancelled: true });
    await host.opens(2);
    // The late link must neither connect its own platform nor complete the attempt that is now
    // waiting.
    host.follow(late);
    host.follow(await host.answer('allow'));
    expect(await kick).toMatchObject({ status: 'connected', accounts: [{ platform: 'kick' }] });
  });

  test('succeeds even if the list cannot be read afterwards', async () => {
    const host = startHost();
    await host.signIn();
    const answered = host.ask('platforms:connect', { platform: 'twitch' });
    await host.opens();
    // Set only after the page was opened, so that it affects the reading of the list and not the
    // start of the attempt.
    await service.steer('faults', { kind: 'refuse', path: 'users/user-accounts', status: 500 });
    host.follow(await host.answer('allow'));
    const answer = await answered;
    // The connection itself was made, so the answer is a success. The accounts are left out,
    // because an empty list would say that there are none.
    expect(answer).toMatchObject({ ok: true, status: 'pending' });
    expect(answer).not.toHaveProperty('accounts');
  });

  test('Telegram needs a code and a password, which are not logged', async () => {
    const host = startHost();
    await host.signIn();
    const phone = '+15551234567';
    // Used for both steps: the test service hands out the code and then the password in the same
    // way, by phone number.
    const codeSent = async () => String((await service.steer('next-code', { to: phone })).body.code);
    const begun = await host.ask('telegram:login-phone', { phone });
    const { attemptId } = begun.step as { attemptId: string };
    const code = await codeSent();
    // A wrong code must leave the attempt open, because the correct one is sent with the same
    // attempt right after this.
    expect(await host.ask('telegram:login-code', { attemptId, code: 'x' })).toMatchObject({
      code: 'PHONE_CODE_INVALID',
      authInvalid: false,
    });
    await host.ask('telegram:login-code', { attemptId, code });
    const password = await codeSent();
    const done = await host.ask('telegram:login-password', { attemptId, password });
    expect(done).toMatchObject({ ok: true, step: { status: 'done' }, accounts: [{ platform: 'telegram' }] });
    // The access token is for the host, and must not reach the page.
    expect(done.step).not.toHaveProperty('accessToken');
    // The phone number and the attempt count as secrets too, not just the code and the password.
    for (const secret of [phone, code, password, attemptId]) expect(host.said()).not.toContain(secret);
    // A completed login is no longer kept as an attempt, so there is nothing left to cancel.
    expect(await host.ask('telegram:login-cancel', { attemptId })).toMatchObject({ code: 'TELEGRAM_LOGIN_NOT_FOUND' });
  });
});
