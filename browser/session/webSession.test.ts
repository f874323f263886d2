/*
 * Drives the browser's session through the sign-in handlers against a test service, and checks
 * what the browser keeps, what the service accepts and what the page is told. Each load() builds a
 * page with its own clients and account, while the stored record in `kept` passes from one to the
 * next, so a second load() acts as a reload. Every test starts with a new service, a new password
 * and an empty store. The request bodies noted in `sent` let a test replay or alter what a page
 * has signed.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Fields } from '../../bridge/reading';
import { clientMetadata } from '../../host/api/introduction';
import { createServerClients } from '../../host/api/serverClients';
import { createAccountSession } from '../../host/auth/accountSession';
import { registerAuthHandlers } from '../../host/auth/authHandlers';
import { serverAddresses } from '../../host/config/serverAddresses';
import { createBridgeHandlers } from '../../host/ipc/bridgeHandlers';
import { startUserServer } from '../../host/testing/userServer.fixture';
// biome-ignore lint/style/noRestrictedImports: the two sides of the session meet here.
import { startTestService, type TestService } from '../../service/testing/service.fixture';
import type { Page } from '../../shell/index';
import { createSignal } from '../../shell/signal';
import { type BrowserSessionRecord, createWebSession } from './webSession';

const EMAIL = 'ines@example.org';

let service: TestService;
let password = '';
/** The data that the browser keeps over a reload. */
let kept: Map<IDBValidKey, BrowserSessionRecord>;
beforeEach(async () => {
  service = await startTestService();
  password = String((await service.steer('accounts', { email: EMAIL })).body.password);
  kept = new Map();
});
afterEach(() => service.end());

/** A page that has just been loaded. */
const load = (env: Record<string, string> = {}) => {
  // The caller's env is spread last, so a test can replace the port and send the page to another
  // server.
  const urls = serverAddresses({
    environment: 'local',
    env: { VARNELO_LOCAL_USER_PORT: new URL(service.addresses.user).port, ...env },
  });
  const introduction = { metadata: clientMetadata({ kind: 'web', urls, os: 'web' }), headersFor: () => ({}) };
  const clients = createServerClients({ urls, env, introduction });
  const sent = new Map<string, object>();
  // Notes the body before passing the call on, so a test can see a request that is still
  // unanswered. A later call to the same path replaces the earlier body.
  const userAxios: typeof clients.userAxios = (path, options) => {
    sent.set(path, options?.body as object);
    return clients.userAxios(path, options);
  };
  const account = createAccountSession(
    createWebSession({
      clients: { ...clients, userAxios },
      table: {
        get: async (id) => kept.get(id),
        put: async (record) => void kept.set(record.id, record),
        take: async (id) => {
          const record = kept.get(id);
          kept.delete(id);
          return record;
        },
      },
      // Runs the work at once instead of queuing it, so turns between tabs play no part in these
      // tests.
      inTurn: (work) => work(),
    }),
  );
  const bridge = createBridgeHandlers(mainWindowBridge);
  registerAuthHandlers({
    bridge,
    clients,
    account,
    diagnose: () => {},
    mainWindow: {
      isPage: () => true,
      onPageGone: createSignal<[string]>().listen,
      onPageNavigated: createSignal().listen,
    },
    isOnAir: () => false,
    beforeLogout: async () => {},
  });
  const ask = async (channel: string, request?: Fields) => (await bridge.call(channel, request, {} as Page)) as Fields;
  return { ask, sent, signIn: () => ask('auth:login', { email: EMAIL, password }) };
};
const fail = (fault: object) => service.steer('faults', fault);

test('a sign-in outlives its page, and the refresh token does not', async () => {
  const page = load();
  expect(await page.signIn()).toMatchObject({ ok: true, user: { email: EMAIL } });
  // The token appears in the exchange request and nowhere in the record, so the test has to take
  // it from there.
  const { refreshToken } = page.sent.get('auth/web-session/exchange') as { refreshToken: string };
  // The exchange has used up the token, so the ordinary refresh must refuse it from now on.
  expect((await service.user('POST', 'auth/refresh', { refreshToken })).status).toBe(401);
  const [record] = kept.values();
  // A key that is not extractable can sign, but exportKey rejects it.
  expect(record?.privateKey.extractable).toBe(false);
  expect(JSON.stringify(record)).not.toContain(refreshToken);
});

test('a signature of the page works once, and for nobody else', async () => {
  await load().signIn();
  const page = load();
  expect(await page.ask('auth:restore-session')).toMatchObject({ ok: true, user: { email: EMAIL } });
  const signed = page.sent.get('auth/web-session/refresh') as Fields;
  const send = (body: object) => service.user('POST', 'auth/web-session/refresh', body);
  // The page has already spent this nonce in its own renewal. The session code counts 409 among
  // the answers worth another try, since a new challenge brings a new nonce.
  expect((await send(signed)).status).toBe(409);

  const { sessionHandle } = signed;
  const { body } = await service.user('POST', 'auth/web-session/challenge', { sessionHandle, action: 'refresh' });
  // The nonce is fresh, but the signature was made over the old one. It covers the action, handle,
  // nonce and request id together, so changing one of them makes it invalid.
  expect((await send({ ...signed, nonce: body.nonce })).status).toBe(401);
  // The made-up handle has 43 characters, the length that the session code expects of a real one,
  // so it is not refused for its length.
  expect((await send({ ...signed, sessionHandle: 'a'.repeat(43) })).status).toBe(401);
});

// A renewal makes at most two attempts. One 503 is therefore overcome by the second attempt, while
// two use up both. A 426 is not among the answers worth another try, so a single one ends the
// renewal.
test.each([
  { name: 'the service is about to be back', fault: { kind: 'refuse', status: 503, times: 1 }, answer: { ok: true } },
  { name: 'the service stays away', fault: { kind: 'refuse', status: 503, times: 2 }, answer: { ok: false } },
  { name: 'the service is silent', fault: { kind: 'hang', times: 2 }, answer: { ok: false } },
  { name: 'it wants another version', fault: { kind: 'refuse', status: 426, times: 1 }, answer: { ok: false } },
])('a session is kept when $name', async ({ fault, answer }) => {
  await load().signIn();
  await fail({ path: 'auth/web-session/challenge', ...fault });
  const answered = await load({ VARNELO_USER_API_TIMEOUT: '2000' }).ask('auth:restore-session');
  expect(answered).toMatchObject(answer);
  expect(answered.authInvalid).toBeFalsy();
  // The faults are used up by now, so this restore succeeds only if the failed one left the record
  // in place.
  expect(await load().ask('auth:restore-session')).toMatchObject({ ok: true });
});

test('a session is kept when it is refused without a reason, and the page learns of the refusal', async () => {
  await load().signIn();
  const refusal = { status: 401, body: 'Unauthorized' };
  // Answers 401 with plain text in place of the service's own reason. Such a refusal must not end
  // the session, although a 401 from the service itself does.
  const gateway = await startUserServer({ 'POST auth/web-session/challenge': () => refusal });
  onTestFinished(() => gateway.stop());
  const answered = await load({ VARNELO_LOCAL_USER_PORT: gateway.port }).ask('auth:restore-session');
  expect(answered).toMatchObject({ ok: false, authInvalid: false, wasRefused: true });
  // Without the changed port, this page reaches the real test service again and can still use the
  // kept record.
  expect(await load().ask('auth:restore-session')).toMatchObject({ ok: true });
});

test('a session that the service has ended is forgotten', async () => {
  const { token } = await load().signIn();
  // Ends the session directly at the service, so the browser still holds its record and learns of
  // the end only when it tries to renew.
  await service.user('POST', 'auth/logout', {}, String(token));
  expect(await load().ask('auth:restore-session')).toMatchObject({ ok: false, authInvalid: true });
  // The restore before this one dropped the record. Now there is nothing to renew, which is
  // reported as no session and not as an invalid one.
  expect(await load().ask('auth:restore-session')).toMatchObject({ noSession: true });
});

test('signing out forgets first, and then tells the service', async () => {
  const page = load({ VARNELO_USER_API_TIMEOUT: '2000' });
  await page.signIn();
  // Has to be read before the logout, which removes the record.
  const handle = [...kept.values()][0]?.sessionHandle;
  await fail({ path: 'auth/logout', kind: 'hang' });
  const leaving = page.ask('auth:logout');
  // The service is still hanging on auth/logout here, so an empty store proves that forgetting
  // does not wait for its answer.
  await vi.waitFor(() => expect(kept.size).toBe(0));
  await leaving;
  const challenge = { sessionHandle: handle, action: 'refresh' };
  // The session was ended by its own signed logout, which runs beside the hanging call and does
  // not depend on it.
  expect((await service.user('POST', 'auth/web-session/challenge', challenge)).status).toBe(401);
});

test('a sign-out during the exchange is final', async () => {
  const page = load();
  await fail({ path: 'auth/web-session/exchange', kind: 'delay', delayMs: 200 });
  const late = page.signIn();
  // Waits until the exchange is under way. A logout before that would not test the gap in which
  // the answer is still to come.
  await vi.waitFor(() => expect(page.sent.has('auth/web-session/exchange')).toBe(true));
  await page.ask('auth:logout');
  expect(await late).toMatchObject({ ok: false });
  // The answer arrives after the logout. The exchange asks isWanted just before it writes, so the
  // late session is not stored.
  expect(kept.size).toBe(0);
});

test('a sign-in fails if its session cannot be kept', async () => {
  await fail({ path: 'auth/web-session/exchange', kind: 'refuse', status: 503, message: 'Later.' });
  expect(await load().signIn()).toMatchObject({ ok: false, message: 'Later.' });
});
