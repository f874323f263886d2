import { rmSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { messageOf } from '../../bridge/reading';
import { takeName } from '../../shell/index';
import { isSuccess } from '../api/http';
import { accountOfToken } from '../auth/userRecord';
import type { Shared } from '../shared';
import { createDesktopStatus, type PluginAccount } from './desktopStatus';
import { createPairedDevices } from './pairedDevices';
import { createPairing, type PairAnswer } from './pairing';

const REQUEST_WITHIN_MS = 5000;
const LONGEST_REQUEST = 8 * 1024;
const SIGN_OUT_WITHIN_MS = 3000;
const TAKES_OVER_AFTER_MS = 2000;

/** Reads one line from a plug-in, and sends one line back. */
const serve = (socket: Socket, pair: (line: string) => Promise<PairAnswer>) => {
  let text = '';
  const timer = setTimeout(() => socket.destroy(), REQUEST_WITHIN_MS);
  const read = (part: string) => {
    text += part;
    const end = text.indexOf('\n');
    if (text.length > LONGEST_REQUEST) socket.destroy();
    if (end < 0) return;
    clearTimeout(timer);
    socket.off('data', read);
    pair(text.slice(0, end))
      .catch((): PairAnswer => ({ ok: false, code: 'SERVER_ERROR' }))
      .then((answer) => socket.end(`${JSON.stringify(answer)}\n`));
  };
  socket.setEncoding('utf8').on('data', read);
  socket.on('error', () => {});
  socket.on('close', () => clearTimeout(timer));
};

type Given = Pick<Shared, 'account' | 'clients' | 'profileFolder' | 'log' | 'tellPage'> & {
  urls: Pick<Shared['urls'], 'SERVER_COMPAT_APP_VERSION'>;
  folder: string;
};

/** Signs plug-ins in DAWs in and out with the Studio. They have no sign-in of their own. */
export const createPluginBridge = ({ account, clients, urls, profileFolder, log, tellPage, folder }: Given) => {
  const warn = (line: string) => log.warn('vero', line);
  const status = createDesktopStatus(folder, warn);
  const devices = createPairedDevices(join(profileFolder, 'paired-plugins.json'));
  /**
   * `undefined` until it is known. Otherwise every start would sign the plug-ins out, and a start without a network
   * would never sign them in again.
   */
  let known: PluginAccount | null | undefined;
  let isServing = false;

  const publish = () => {
    if (isServing && known !== undefined) status.write(known);
  };
  account.onSignedIn(({ id, name }) => {
    known = { uid: id, name };
    publish();
  });
  account.onSignedOut(() => {
    known = null;
    publish();
  });

  const pair = createPairing({
    clients,
    account,
    devices,
    contractVersion: urls.SERVER_COMPAT_APP_VERSION,
    paired: (hostApp) => {
      const line = `[live-bridge] VarNelo Vero paired (${hostApp || 'DAW'})`;
      log.info('vero', line);
      tellPage(line);
    },
  });

  /** Another Studio of this user may be serving the plug-ins. This one takes over when that has ended. */
  const start = async () => {
    while (!(await takeName(folder))) await sleep(TAKES_OVER_AFTER_MS, 0, { ref: false });
    const path = join(folder, 'pairing');
    rmSync(path, { force: true });
    const server = createServer((socket) => serve(socket, pair));
    server.on('error', (error) => warn(`[live-bridge] pairing pipe unavailable: ${messageOf(error)}`));
    server.listen(path).unref();
    isServing = true;
    publish();
  };
  void start();

  const signOutDevices = async (token: string) => {
    const { id } = accountOfToken(token);
    await Promise.all(
      devices.of(id).map(async (deviceId) => {
        const given = { method: 'POST', token, body: { deviceId } } as const;
        const { status: answered } = await clients.userApiStatus('plugin/logout-device', given);
        if (isSuccess(answered)) devices.remove(id, deviceId);
      }),
    );
  };

  return {
    /** Never rejects: a full disk must not keep the operator signed in. */
    beforeLogout: (token: string) =>
      Promise.race([signOutDevices(token).catch(() => {}), sleep(SIGN_OUT_WITHIN_MS, undefined, { ref: false })]),
    releases: { pluginBridge: status.close },
  };
};
