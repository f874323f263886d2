/*
 * Asks for the account list through the real bridge handlers, with a local test server in place of
 * the service. The cases settle which route is used, when an older one may step in, and which
 * failures mean that the session was rejected. `ask` sets the answers, registers the handlers anew
 * and returns the answer with the lines told to the page.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { startTestBrowser } from '../testing/browser.fixture';
import { type Reply, startUserServer, type UserServer } from '../testing/userServer.fixture';
import { registerPlatformHandlers } from './platformHandlers';

/**
 * Each test gets its own server, so `asked` counts only the requests of that test.
 */
let server: UserServer;
beforeEach(async () => {
  server = await startUserServer();
});
afterEach(() => server.stop());

/**
 * Without arguments this is a valid answer with an empty list, which is not the same as an answer
 * without a list.
 */
const accounts = (...platforms: string[]): Reply => ({
  body: { accounts: platforms.map((platform) => ({ platform, accountId: platform })) },
});

const ask = async (answers: Record<string, Reply>, request = {}) => {
  // Answers stay on the server until the test ends. A second `ask` in the same test therefore
  // still sees earlier routes unless it replaces them.
  for (const [path, reply] of Object.entries(answers)) server.answers[`GET ${path}`] = () => reply;
  const bridge = createBridgeHandlers(mainWindowBridge);
  const lines: string[] = [];
  const clients = server.clients();
  const { browser } = startTestBrowser(clients);
  registerPlatformHandlers({
    bridge,
    clients,
    account: { tokenFromPayload: (payload) => (payload as { token?: string }).token ?? 'own' },
    browser,
    // Keeps the lines meant for the page, so that a test can look for the route and status of a
    // failure.
    tellPage: (line) => lines.push(line),
    diagnose: () => {},
  });
  const answer = (await bridge.call('platforms:get-accounts', request, {} as Page)) as {
    ok: boolean;
    accounts: { platform: string }[];
  };
  return { answer, platforms: answer.accounts.map(({ platform }) => platform), log: lines.join('\n') };
};

test('one request is enough, even if its list is empty', async () => {
  // The query is part of the route under which the test server finds its answer.
  const path = 'users/user-accounts?refreshCredentials=true';
  const { answer } = await ask({ [path]: accounts() }, { refreshCredentials: true });
  expect(answer).toEqual({ ok: true, accounts: [] });
  // The request carries no token, so the session's own one has to be used.
  expect(server.asked(`GET ${path}`)[0]?.headers.authorization).toBe('Bearer own');
  expect(server.asked('GET users/platform-accounts')).toEqual([]);
});

test('an unrelated answer does not count as an empty list', async () => {
  // The answer succeeds but contains no list. Reading it as "no accounts" would make connected
  // accounts disappear from the page.
  const { answer } = await ask({ 'users/user-accounts': { body: { status: 'ok', user: { name: 'guest' } } } });
  expect(answer).toMatchObject({ ok: false, authInvalid: false });
});

test('older routes are used only if the service does not have the current one', async () => {
  // `users/user-accounts` has no answer here, so the older routes are tried in turn. An empty list
  // from the first of them doesn't end the search, but the accounts from the second do, and
  // `users/me` is never asked.
  const older = { 'users/platform-accounts': accounts(), 'users/accounts': accounts('kick', 'twitch') };
  expect((await ask(older)).platforms).toEqual(['kick', 'twitch']);
  expect(server.asked('GET users/me')).toEqual([]);
  // A status of 500 means that the current route exists but fails. Accounts from the older routes
  // must not cover that up.
  const broken = await ask({ ...older, 'users/user-accounts': { status: 500 } });
  expect(broken.answer).toMatchObject({ ok: false, authInvalid: false, accounts: [] });
  expect(broken.log).toContain('users/user-accounts:error:500');
});

test('a rejected session is distinguished from an outage', async () => {
  expect((await ask({ 'users/user-accounts': { status: 401 } })).answer).toMatchObject({ authInvalid: true });
  // A 403 with plain text or a 511 can come from a network's own sign-in page instead of the
  // service. Treating these as a rejected session would sign the user out for no reason.
  for (const reply of [
    'swallowed',
    { status: 403, body: 'Sign in to this network.' },
    { status: 511, body: '' },
  ] as const)
    expect((await ask({ 'users/user-accounts': reply })).answer).toMatchObject({ authInvalid: false });
});
