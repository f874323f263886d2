/*
 * Turns a plug-in's one-line request into a refresh token of its own, or into a refusal code. The
 * line is parsed, the versions are compared, the signed-in user is looked up, and only then is the
 * service asked, with one more try after a renewed session. A count of sign-outs, shared by the
 * requests of one `createPairing`, tells after each wait whether the sign-in that the request
 * began with still holds.
 */
import { fieldsOf, firstText, textOf } from '../../bridge/reading';
import { isSuccess } from '../api/http';
import type { ServerClients } from '../api/serverClients';
import type { AccountSession } from '../auth/accountSession';
import type { PairedDevices } from './pairedDevices';

const MOST_CHARACTERS = 200;

type Refusal = { ok: false; code: string; desktopCompatVersion?: string };
export type PairAnswer = Refusal | { ok: true; refreshToken: string; user: { id: string; name: string } };

const FAILED: Refusal = { ok: false, code: 'SERVER_ERROR' };
const NOBODY: Refusal = { ok: false, code: 'NOT_LOGGED_IN' };

const parse = (line: string): unknown => {
  try {
    return JSON.parse(line);
  } catch {
    return undefined;
  }
};

/**
 * Missing fields become empty text and long ones are cut, so only the type and the device can make
 * a request unreadable. The id is put in lower case before the check, so that one device is not
 * listed twice.
 */
const readRequest = (line: string) => {
  const given = fieldsOf(parse(line));
  const read = (name: string) => String(given[name] ?? '').slice(0, MOST_CHARACTERS);
  const deviceId = read('deviceId').toLowerCase();
  if (given.type !== 'pair' || !/^[0-9a-f]{64}$/.test(deviceId)) return undefined;
  const pluginVersion = read('pluginVersion');
  const compatVersion = read('compatVersion');
  const hostApp = read('hostApp');
  return { deviceId, pluginVersion, compatVersion, hostApp };
};

const versionOf = (text: string): number[] | undefined =>
  /^(\d+)\.(\d+)\.(\d+)(?:[-+].*)?$/.exec(text.trim())?.slice(1).map(Number);

/** Which side must be updated before they can work together; `undefined` when both are compatible. */
const outdated = (plugin: string, desktop: string): 'PLUGIN' | 'DESKTOP' | undefined => {
  const theirs = versionOf(plugin);
  const ours = versionOf(desktop);
  // Without a readable version of our own there is nothing to compare, so nobody is refused. An
  // unreadable one from the plug-in counts as too old.
  if (!ours) return undefined;
  if (!theirs) return 'PLUGIN';
  // The first differing part decides, as a number: 2.10.9 against 3.0.0 gives `PLUGIN`, 10.0.0
  // gives `DESKTOP`. A suffix is ignored, so 3.0.0-beta equals 3.0.0.
  const differs = ours.findIndex((part, index) => part !== theirs[index]);
  if (differs < 0) return undefined;
  return Number(theirs[differs]) < Number(ours[differs]) ? 'PLUGIN' : 'DESKTOP';
};

type Given = {
  clients: Pick<ServerClients, 'userApiStatus'>;
  account: Pick<AccountSession, 'getUser' | 'getAccessToken' | 'refreshDesktopAuthSession' | 'onSignedOut'>;
  devices: PairedDevices;
  /** The version of the contract with servers and plug-ins. */
  contractVersion: string;
  paired: (hostApp: string) => void;
};

/** Signs a plug-in in with the Studio's account. Its token is passed on, but neither stored nor logged. */
export const createPairing = ({ clients, account, devices, contractVersion, paired }: Given) => {
  let signOuts = 0;
  account.onSignedOut(() => {
    signOuts += 1;
  });

  return async (line: string): Promise<PairAnswer> => {
    const request = readRequest(line);
    if (!request) return FAILED;
    const { compatVersion, ...body } = request;
    const whose = outdated(compatVersion, contractVersion);
    if (whose) return { ok: false, code: `${whose}_UPDATE_REQUIRED`, desktopCompatVersion: contractVersion };
    const user = account.getUser();
    if (!user) return NOBODY;

    const signOutsBefore = signOuts;
    // The id alone would not do: the same user may sign out and in again during a wait, and only
    // the count shows that.
    const isStillSignedIn = () => signOuts === signOutsBefore && account.getUser()?.id === user.id;
    // Reads the token at each call, so the second try carries the renewed one.
    const ask = () => clients.userApiStatus('plugin/pair', { method: 'POST', token: account.getAccessToken(), body });
    // Stored before the answer arrives. The answer may get lost, but the plug-in is signed in all the same.
    devices.add(user.id, request.deviceId);
    let answer = await ask();
    if (
      answer.status === 401 &&
      isStillSignedIn() &&
      (await account.refreshDesktopAuthSession()).ok &&
      isStillSignedIn()
    )
      answer = await ask();

    const given = fieldsOf(answer.data);
    const refreshToken = textOf(given.refreshToken);
    if (!isStillSignedIn()) {
      // The token belongs to a sign-in that has ended, so it is ended too instead of being handed
      // out.
      if (refreshToken) await clients.userApiStatus('auth/logout', { method: 'POST', body: { refreshToken } });
      return NOBODY;
    }
    if (!isSuccess(answer.status) || !refreshToken) return FAILED;
    const { id, name } = fieldsOf(given.user);
    paired(request.hostApp);
    return { ok: true, refreshToken, user: { id: firstText(id, user.id), name: firstText(name, user.name) } };
  };
};
