/*
 * Runs the plug-in bridge with real sockets and files in a temporary home, against a local user
 * server. `startStudio` wires up one Studio and returns helpers that act as a plug-in would:
 * `send` and `pair` talk through the `pairing` socket, and `status` reads the `desktop-status`
 * block. Studios of one test share the home, and with it the list of paired devices, so a second
 * one can play the part of a restart. Tests wait for `ready` before they use the socket.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Fields } from '../../bridge/reading';
import { createAccountSession } from '../auth/accountSession';
import { createKeptCredential } from '../auth/keptCredential';
import { createHostLog } from '../hostLog/hostLog';
import { startUserServer, tokenFor, type UserServer } from '../testing/userServer.fixture';
import { createDesktopStatus, encodeDesktopStatus } from './desktopStatus';
import { createPluginBridge } from './pluginBridge';

/**
 * 64 hexadecimal digits, the exact length that pairing accepts.
 */
const DEVICE = 'a0'.repeat(32);
const ines = { _id: 'ines', fullName: 'Ines Moreau' };
const omar = { _id: 'omar', fullName: 'Omar Said' };

let server: UserServer;
let home = '';
beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), 'varnelo-plugins-'));
  server = await startUserServer({
    'POST plugin/pair': () => ({ body: { refreshToken: 'of the plug-in' } }),
    'POST plugin/logout-device': () => ({}),
    'POST auth/logout': () => ({}),
  });
});
afterEach(() => {
  server.stop();
  rmSync(home, { recursive: true, force: true });
});

/** Starts a Studio on this computer. Each one has its own folder for plug-ins. */
let starts = 0;
/**
 * Two Studios with the same folder would compete for its name, and the second would not serve
 * until the first had ended.
 */
const startStudio = ({ folder = join(home, `meeting-${++starts}`) } = {}) => {
  mkdirSync(folder, { recursive: true });
  const clients = server.clients({ VARNELO_USER_API_TIMEOUT: '2000' });
  const log = createHostLog({ dir: join(home, 'logs') });
  const secrets = {
    opened: Promise.resolve(false),
    isAvailable: () => false,
    encrypt: (text: string) => Buffer.from(text),
    decrypt: String,
  };
  const kept = createKeptCredential({
    profileFolder: home,
    secrets,
    log,
    userApiStatus: clients.userApiStatus,
  });
  const account = createAccountSession(kept);
  // The version that the plug-ins' `compatVersion` is compared with in all tests here.
  const urls = { SERVER_COMPAT_APP_VERSION: '3.0.0' };
  const bridge = createPluginBridge({
    account,
    clients,
    urls,
    log,
    folder,
    profileFolder: home,
    tellPage: () => {},
  });
  // Puts a user in place directly, without a login request, so the server's record holds only what
  // the bridge and the session ask for.
  const signIn = (user: Fields) => {
    const token = tokenFor({ user });
    void kept.keep({ token, refreshToken: `credential of ${user._id}` }, () => true);
    account.rememberAuthSession(account.claimSignIn(), {
      token,
      user: { ...user, id: String(user._id), name: String(user.fullName) } as never,
    });
  };
  const status = () => {
    const block = readFileSync(join(folder, 'desktop-status'));
    // The id takes bytes 16 to 55 and the name bytes 56 to 119. Both are padded with zeros, which
    // are stripped here.
    const [uid, name] = [block.toString('utf8', 16, 56), block.toString('utf8', 56, 120)].map((text) =>
      text.replace(/\0+$/, ''),
    );
    return { seq: block.readUInt32LE(8), state: block.readUInt32LE(12), uid, name };
  };
  // Opens a new connection for each line, because the bridge closes it after one answer. A failed
  // connection rejects, which lets `ready` try again; its empty line is no JSON, so it is refused
  // before the service is asked.
  const send = (line: string) =>
    new Promise<Fields>((resolve, reject) => {
      const socket = connect(join(folder, 'pairing'), () => socket.write(`${line}\n`));
      socket.on('data', (answer) => resolve(JSON.parse(String(answer))));
      socket.on('error', reject);
    });
  // Fields in `given` replace the valid defaults, so a test names only what differs.
  const pair = (given: Fields = {}) =>
    send(JSON.stringify({ type: 'pair', deviceId: DEVICE, compatVersion: '3.0.0', hostApp: 'Little DAW', ...given }));
  return { account, bridge, folder, signIn, status, send, pair };
};
/** Waits for the pairing socket, which opens a moment after the start. */
const ready = (studio: ReturnType<typeof startStudio>) => vi.waitFor(() => studio.send(''));

test('the status is written when the account is known, and its number changes only with its content', async () => {
  const studio = startStudio();
  await ready(studio);
  // Nothing is known about the account yet, so there is no file and reading it throws.
  expect(studio.status).toThrow();
  await studio.account.refreshDesktopAuthSession();
  expect(studio.status()).toEqual({ seq: 1, state: 1, uid: '', name: '' });
  studio.signIn(ines);
  // The second sign-in repeats the same content, so the number must stay at 2.
  studio.signIn(ines);
  expect(studio.status()).toEqual({ seq: 2, state: 2, uid: 'ines', name: 'Ines Moreau' });
});

test('no run reuses a number of the previous one, even after a crash', () => {
  // `false` plays the crash: that status is never closed, and the next run must still go on from 2
  // to 3.
  const numbers = [true, false, true].map((isClosed) => {
    const status = createDesktopStatus(home, () => {});
    status.write(null);
    const number = readFileSync(join(home, 'desktop-status')).readUInt32LE(8);
    if (isClosed) status.close();
    return number;
  });
  expect(numbers).toEqual([1, 2, 3]);
});

test.each([
  ['a'.repeat(63), 63],
  ['a'.repeat(64), 63],
  ['€'.repeat(40), 63],
  [`${'a'.repeat(62)}é`, 62],
])('a long name is cut between two characters, and ends with zeros', (name, bytes) => {
  // Each field keeps a zero at its end, so 40 bytes hold 39 of the id and 64 hold 63 of the name.
  // 21 euro signs of 3 bytes fill those 63 exactly. After 62 letters, the 2 bytes of `é` would
  // make 64, so it is dropped whole.
  const block = encodeDesktopStatus({ seq: 1, account: { uid: 'u'.repeat(80), name } });
  expect([block.length, block.indexOf(0, 16) - 16, block.indexOf(0, 56) - 56]).toEqual([140, 39, bytes]);
  expect(block.toString('utf8', 56, 56 + bytes)).not.toContain('\ufffd');
});

// Nobody is signed in in any of these cases, so the update codes also show that versions are
// compared before the account is looked at. The beta version passes that comparison and therefore
// gets as far as `NOT_LOGGED_IN`.
test.each([
  ['no JSON', {}, 'SERVER_ERROR', '{'],
  ['another request', { type: 'hello' }, 'SERVER_ERROR'],
  ['a device that is none', { deviceId: DEVICE.slice(1) }, 'SERVER_ERROR'],
  ['an older plug-in', { compatVersion: '2.10.9' }, 'PLUGIN_UPDATE_REQUIRED'],
  ['a version that is none', { compatVersion: '3' }, 'PLUGIN_UPDATE_REQUIRED'],
  ['a newer plug-in', { compatVersion: '10.0.0' }, 'DESKTOP_UPDATE_REQUIRED'],
  ['nobody signed in', { compatVersion: '3.0.0-beta' }, 'NOT_LOGGED_IN'],
])('%s is refused without asking the service', async (_what, given, code, line?: string) => {
  const studio = startStudio();
  await ready(studio);
  // A `line` is sent as it stands, since `pair` could only produce valid JSON.
  expect(await (line ? studio.send(line) : studio.pair(given))).toMatchObject({ ok: false, code });
  expect(server.asked('POST plugin/pair')).toEqual([]);
});

test('a plug-in gets its own sign-in, which ends when the Studio signs out, even after a restart', async () => {
  const before = startStudio();
  await ready(before);
  before.signIn(ines);
  // Sent in capitals here, but signed out in lower case at the end of the test.
  expect(await before.pair({ deviceId: DEVICE.toUpperCase() })).toEqual({
    ok: true,
    refreshToken: 'of the plug-in',
    user: { id: 'ines', name: 'Ines Moreau' },
  });
  // Has a memory of its own and knows the device only from the list in the shared home.
  const studio = startStudio();
  studio.signIn(omar);
  await studio.bridge.beforeLogout(studio.account.getAccessToken());
  // The device was paired by Ines, so Omar's sign-out must leave it alone.
  expect(server.asked('POST plugin/logout-device')).toEqual([]);
  studio.signIn(ines);
  // Makes writing impossible. That must not keep anybody signed in.
  mkdirSync(join(home, `paired-plugins.json.${process.pid}.tmp`));
  await studio.bridge.beforeLogout(studio.account.getAccessToken());
  expect(server.asked('POST plugin/logout-device').map(({ body }) => body)).toEqual([{ deviceId: DEVICE }]);
});

test('a sign-in that arrives after the operator has signed out is ended, and not passed on', async () => {
  const studio = startStudio();
  await ready(studio);
  studio.signIn(ines);
  // Changing the user inside the server's answer places the sign-out exactly between request and
  // reply. Omar is signed in by then, so a check for just any user would let the token through.
  server.answers['POST plugin/pair'] = () => {
    studio.account.leave();
    studio.signIn(omar);
    return { body: { refreshToken: 'too late' } };
  };
  expect(await studio.pair()).toEqual({ ok: false, code: 'NOT_LOGGED_IN' });
  expect(server.asked('POST auth/logout').map(({ body }) => body)).toEqual([{ refreshToken: 'too late' }]);
});

test('an expired token is renewed once', async () => {
  const studio = startStudio();
  await ready(studio);
  studio.signIn(ines);
  const renewed = tokenFor({ user: ines, renewed: true });
  server.answers['POST auth/refresh'] = () => ({ body: { accessToken: renewed, refreshToken: 'next' } });
  // Refuses the first token and accepts the renewed one, so this pairing takes two requests.
  server.answers['POST plugin/pair'] = ({ headers }) =>
    headers.authorization === `Bearer ${renewed}` ? { body: { refreshToken: 'fresh' } } : { status: 401 };
  expect(await studio.pair()).toMatchObject({ ok: true, refreshToken: 'fresh' });
  server.answers['POST plugin/pair'] = () => ({ status: 401 });
  expect(await studio.pair()).toEqual({ ok: false, code: 'SERVER_ERROR' });
  // Two requests for the pairing that succeeded and two for the one that was refused again. A
  // fifth would mean that renewing is repeated.
  expect(server.asked('POST plugin/pair')).toHaveLength(4);
});
