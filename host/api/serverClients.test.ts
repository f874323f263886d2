/*
 * Exercises the server clients against a server that runs for the length of one test.
 * `server.answers` maps a method and path to the function that answers it, and a test replaces
 * entries there before it makes its calls. `server.clients()` gives the clients under test, and
 * `server.asked` returns the requests that arrived for a route, so a test can check both what the
 * caller got and what was sent. The key route belongs to the same server, because `userAxios`
 * fetches a key before its first ordinary call. The last tests replace `fetch` or decode a token,
 * and need no answer from the server.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { startUserServer, type UserServer } from '../testing/userServer.fixture';
import { ApiFailure, isMissingOrInvalidVarNeloKey, normalizeAxiosError } from './failures';
import { decodeJwtPayload } from './tokenPayload';

let server: UserServer;
beforeEach(async () => {
  server = await startUserServer({ 'GET things': () => ({ body: { things: 3 } }) });
});
afterEach(() => server.stop());

// The three calls are awaited one after the other, so the recorded requests stand in the order
// user, media, relay. Running them together would make the destructuring below unreliable.
test('each server gets only its own headers', async () => {
  const { userAxios, mediaAxios, oauthRelayApiStatus } = server.clients();
  await userAxios('things');
  await mediaAxios('/things', { token: 'abc' });
  await oauthRelayApiStatus('things');
  const [user, media, relay] = server.asked('GET things').map(({ headers }) => headers);
  expect(user).toMatchObject({ 'x-varnelo-key': 'key-1', 'x-app-version': '3.0.0', 'x-environment': 'local' });
  expect(user).not.toHaveProperty('authorization');
  expect(media).toMatchObject({ authorization: 'Bearer abc' });
  expect(media).not.toHaveProperty('x-varnelo-key');
  expect(relay).toMatchObject({ 'x-varnelo-key': 'key-1', 'x-environment': 'development' });
});

// The key may be the whole answer, or stand under `key`, `data` or `data.key`. In the last row
// `data` is an object and not a text, so the search goes on to the `key` inside it.
test.each(['key-2', { key: 'key-2' }, { data: 'key-2' }, { data: { key: 'key-2' } }])(
  'the server key is found in %o',
  async (body) => {
    server.answers['GET auth/get-varnelo-key'] = () => ({ body });
    await server.clients().userAxios('things');
    expect(server.asked('GET things')[0]?.headers['x-varnelo-key']).toBe('key-2');
  },
);

// Neither call finds a cached key, but the second finds the promise of the first one's request and
// waits for that.
test('concurrent calls share one request for the server key', async () => {
  const { userAxios } = server.clients();
  await Promise.all([userAxios('things'), userAxios('things')]);
  expect(server.asked('GET auth/get-varnelo-key')).toHaveLength(1);
});

describe('a key that the server refuses', () => {
  // Accepts one key and refuses others with 511, while the key route issues key-1, key-2 and so
  // on. The number in `key` therefore says how many fetches are needed before a call succeeds.
  const knows = (key: string) => {
    let issued = 0;
    server.answers['GET auth/get-varnelo-key'] = () => ({ body: `key-${++issued}` });
    server.answers['POST things'] = ({ headers, body }) =>
      headers['x-varnelo-key'] === key ? { body } : { status: 511, body: { message: 'Missing API key' } };
  };
  const post = { method: 'POST', body: { name: 'a' } };

  // key-1 is refused, the forced fetch brings key-2, and the second attempt succeeds. The server
  // echoes the body, so the result also shows that the repeated call still carries it.
  test('is fetched again, and the call is repeated', async () => {
    knows('key-2');
    expect(await server.clients().userAxios('things', post)).toEqual({ status: 200, data: { name: 'a' } });
  });

  test('is fetched again only once, and never for a call without a key', async () => {
    // key-1 and key-2 are both refused, which makes two requests. The second refusal reaches the
    // caller, since the repeated call is outside the `try` of `userAxios`.
    knows('key-3');
    const { userApiStatus } = server.clients();
    expect(await userApiStatus('things', post)).toMatchObject({ status: 511 });
    expect(server.asked('POST things')).toHaveLength(2);
    // Without a key the call returns before the retry logic, so a 511 adds one request, from 2 to
    // 3, and not two.
    expect(await userApiStatus('things', { ...post, skipVarNeloKey: true })).toMatchObject({ status: 511 });
    expect(server.asked('POST things')).toHaveLength(3);
  });
});

test('a server that does not respond gives a clear message and status 0', async () => {
  // This promise never settles, so the first call can end only by its timeout of 50 ms and the
  // second only by the abort after 20 ms. The key is cached by the first call, so the later
  // failures concern `things` itself and not the key.
  server.answers['GET things'] = () => new Promise(() => {});
  const { userAxios, userApiStatus } = server.clients();
  await expect(userAxios('things', { timeoutMs: 50 })).rejects.toThrow('did not answer in time');
  const cancelled = new AbortController();
  setTimeout(() => cancelled.abort(), 20);
  await expect(userAxios('things', { signal: cancelled.signal })).rejects.toThrow('cancelled');
  server.stop();
  expect(await userApiStatus('things')).toMatchObject({
    status: 0,
    data: { message: expect.stringContaining('cannot be reached') },
  });
  await expect(userAxios('things')).rejects.toThrow('cannot be reached');
});

// The rows fix the order in which a message is chosen: a text answer as it is, then `message`
// before `error`, then the failure's own message if the answer is blank or absent. Status 511
// counts as a refused key even without a text. Rows without a status use 400, so there the wording
// decides.
test.each([
  { data: ' Wrong password ', shown: ' Wrong password ', keyRefused: false },
  { data: { message: 'Missing the API Key', error: 'b' }, shown: 'Missing the API Key', keyRefused: true },
  { data: { error: 'key missing' }, shown: 'key missing', keyRefused: false },
  { data: '  ', shown: 'refused', keyRefused: false },
  { data: undefined, status: 511, shown: 'refused', keyRefused: true },
])('$data is shown as "$shown"', ({ data, status, shown, keyRefused }) => {
  const failure = new ApiFailure('refused', { status: status ?? 400, data });
  expect(normalizeAxiosError(failure)).toBe(shown);
  expect(isMissingOrInvalidVarNeloKey(failure)).toBe(keyRefused);
});

test('the error page of a proxy is not shown as a message', async () => {
  server.answers['GET things'] = () => ({ status: 502, body: '<!DOCTYPE html><html>nginx</html>' });
  const failure = await server
    .clients()
    .userAxios('things')
    .catch((error) => error);
  expect(normalizeAxiosError(failure)).toBe('The VarNelo server refused the request (status 502).');
});

// A 307 redirect keeps the method, so the portal route must answer POST. The status is passed on,
// but the text is dropped because it came from a different address than the one asked.
test('a text from another address is not taken for an answer of the service', async () => {
  server.answers['POST things'] = () => ({ status: 307, location: '/portal' });
  server.answers['POST portal'] = () => ({ status: 405, body: 'Method Not Allowed' });
  expect(await server.clients().userApiStatus('things', { method: 'POST' })).toEqual({ status: 405, data: undefined });
});

// The counterpart of the test above: a redirected text is kept when the answer is a success, or a
// moved key route would yield no key.
test('the service may send a key as a text, also after a redirect', async () => {
  server.answers['GET auth/get-varnelo-key'] = () => ({ status: 307, location: '/key' });
  server.answers['GET key'] = () => ({ body: 'the-key' });
  expect(await server.clients().getAndCacheVarNeloKey()).toBe('the-key');
});

test('an incomplete answer counts as unreadable, whatever its status', async () => {
  server.answers['GET things'] = () => ({ body: { things: [1, 2, 3] }, cutOff: true });
  const { userApiStatus } = server.clients();
  expect(await userApiStatus('things')).toMatchObject({
    status: 0,
    data: { message: expect.stringContaining('could not be read') },
  });
  // A refusal keeps its status although its body is cut off. Only the text is lost, so `data` is
  // empty instead of holding "Later."
  server.answers['GET things'] = () => ({ status: 503, body: { message: 'Later.' }, cutOff: true });
  expect(await userApiStatus('things')).toEqual({ status: 503, data: '' });
});

test.each([{ status: 200 }, { status: 511 }])(
  'a portal that answers with $status asks to sign in to the network',
  async ({ status }) => {
    // The portal intercepts the request for the key, not the one for `things`. That failure is
    // rethrown without its status, so even the 511 arrives as status 0 and is not mistaken for a
    // refusal of `things`.
    server.answers['GET auth/get-varnelo-key'] = () => ({ status, body: '<html>Welcome on board</html>' });
    const { userApiStatus } = server.clients();
    expect(await userApiStatus('things')).toMatchObject({
      status: 0,
      data: { message: expect.stringContaining('This network wants you to sign in first') },
    });
  },
);

// The error code is in the `cause` of the error that `fetch` throws. Two certificate errors
// suggest a sign-in page, but an expired certificate does not. For a refused connection the advice
// depends on the environment: the terminal for a local server, the internet connection for
// production.
test.each([
  { code: 'DEPTH_ZERO_SELF_SIGNED_CERT', shown: 'could not prove who it is. If this network has a sign-in page' },
  { code: 'ERR_TLS_CERT_ALTNAME_INVALID', shown: 'could not prove who it is. If this network has a sign-in page' },
  { code: 'CERT_HAS_EXPIRED', shown: 'cannot be reached' },
  { code: 'ECONNREFUSED', shown: 'look for the reason in the terminal' },
  { code: 'ECONNREFUSED', shown: 'in the terminal', env: { VARNELO_ENV: 'local', VARNELO_LOCAL_HOST: '192.168.1.20' } },
  { code: 'ECONNREFUSED', shown: 'Check your internet connection', env: { VARNELO_ENV: 'production' } },
])('a connection that fails with $code says "$shown"', async ({ code, shown, env }) => {
  const fetching = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('fetch failed', { cause: { code } }));
  // Restores `fetch` even when the expectation fails. Otherwise the following tests would get the
  // rejected one.
  onTestFinished(() => fetching.mockRestore());
  await expect(server.clients(env).userAxios('things')).rejects.toThrow(shown);
});

// A token without dots has no second part, and parsing the empty text fails, which gives
// undefined. The encoded form of the last name contains `_`, which must become `/` before `atob`
// accepts it, and its letters take two bytes each, so the bytes must be read as UTF-8.
test.each([
  ['no dots', undefined],
  ['a.bm9uc2Vuc2U.c', undefined],
  [`a.${Buffer.from('{"name":"Zoë ÿ?"}').toString('base64url')}.c`, { name: 'Zoë ÿ?' }],
])('the payload of %s', (token, payload) => {
  expect(decodeJwtPayload(token)).toEqual(payload);
});
