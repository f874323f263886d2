/*
 * Answers two requests of the page: whether the service can be reached, and whether an RTMP server
 * accepts a connection. The first looks at the network interfaces before it sends anything, and
 * turns a failed question into an offline answer with a reason. The second passes the probe's
 * result on unchanged and logs a failure.
 */
import { networkInterfaces } from 'node:os';
import type { NetworkHealthAnswer } from '../../bridge/app/network';
import type { ServerUrls } from '../config/serverUrls';
import type { HostLog } from '../hostLog/hostLog';
import type { Shared } from '../shared';
import { askTwice } from './askTwice';
import { connectionFailureText } from './connectionFailure';
import { probeRtmpEndpoint } from './rtmpProbe';

const PROBE_TIMEOUT_MS = 4000;
/** Tells the page that the host made this measurement. */
const SOURCE = 'host';

type Given = Pick<Shared, 'bridge' | 'env'> & {
  urls: Pick<ServerUrls, 'serverUrlUser'>;
  log: Pick<HostLog, 'warn'>;
  interfaces?: typeof networkInterfaces;
};

/** Checks whether this computer is online, and whether it can reach an RTMP server. */
export const registerNetworkDiagnosticsHandlers = (given: Given): void => {
  const { bridge, urls, env, log, interfaces = networkInterfaces } = given;
  const healthAddress = () => env.VARNELO_HEALTHCHECK_URL || new URL('healthz', urls.serverUrlUser).href;
  const hasNetwork = () =>
    Object.values(interfaces())
      .flat()
      // Every interface has a local IPv6 address, which leads nowhere.
      .some((entry) => entry && !entry.internal && !entry.address.startsWith('fe80:'));

  bridge.answer('network', 'health', async (): Promise<NetworkHealthAnswer> => {
    const startedAt = Date.now();
    const answer = (fields: Pick<NetworkHealthAnswer, 'online' | 'latencyMs' | 'error'>) => ({
      ...fields,
      checkedAt: Date.now(),
      source: SOURCE,
    });
    if (!hasNetwork()) return answer({ online: false, latencyMs: null, error: 'No active network interface' });
    try {
      // The status is not looked at, because `fetch` rejects only if no answer arrives. A 503
      // therefore counts as online. Each of the two questions gets its own time limit.
      await askTwice((withinMs) =>
        fetch(healthAddress(), {
          method: 'HEAD',
          headers: { 'cache-control': 'no-store' },
          signal: AbortSignal.timeout(withinMs),
        }),
      );
      // Measured from before the first question. If only the repeated one is answered, the 1.5
      // seconds of waiting are included.
      return answer({ online: true, latencyMs: Date.now() - startedAt });
    } catch (failure) {
      return answer({
        online: false,
        latencyMs: null,
        error: connectionFailureText(failure) || 'Network check failed',
      });
    }
  });

  bridge.answer('network', 'testRtmp', async ({ serverUrl }) => {
    const result = await probeRtmpEndpoint(serverUrl, { timeoutMs: PROBE_TIMEOUT_MS });
    if (!result.ok) {
      // An address that could not be parsed comes back with a message only. "my server" is logged
      // with host=invalid and port=invalid, and the entered text is left out, since it may contain
      // a stream key.
      const { host = 'invalid', port = 'invalid', secure = false, message = 'unknown' } = result;
      log.warn('network', `RTMP endpoint probe failed host=${host} port=${port} secure=${secure} message=${message}`);
    }
    return result;
  });
};
