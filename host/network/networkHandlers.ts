import type { networkInterfaces } from 'node:os';
import type { mainWindowBridge } from '../../bridge/mainWindow';
import type { NetworkHealthAnswer } from '../../bridge/network';
import type { BridgeHandlers } from '../ipc/bridgeHandlers';
import type { ProductionLog } from '../logging/productionLog';
import { connectionFailureText } from './connectionFailure';
import type { probeRtmpEndpoint } from './rtmpProbe';

const HEALTH_TIMEOUT_MS = 3000;
const PROBE_TIMEOUT_MS = 4000;
/** Tells the page that the host has measured. */
const SOURCE = 'host';

type Given = {
  bridge: Pick<BridgeHandlers<typeof mainWindowBridge>, 'answer'>;
  os: { networkInterfaces: typeof networkInterfaces };
  urls: { serverUrlUser: string };
  env: NodeJS.ProcessEnv;
  probeRtmpEndpoint: typeof probeRtmpEndpoint;
  logger: Pick<ProductionLog, 'warn'>;
};

/** Whether this computer has a network, and whether it reaches what the operator wants to reach. */
export const registerNetworkDiagnosticsHandlers = ({ bridge, os, urls, env, logger, ...given }: Given): void => {
  const healthAddress = () => env.VARNELO_HEALTHCHECK_URL || new URL('healthz', urls.serverUrlUser).href;
  const hasNetwork = () =>
    Object.values(os.networkInterfaces())
      .flat()
      .some((entry) => entry && !entry.internal && entry.family === 'IPv4');

  bridge.answer('network', 'health', async (): Promise<NetworkHealthAnswer> => {
    const startedAt = Date.now();
    const answer = (fields: Pick<NetworkHealthAnswer, 'online' | 'latencyMs' | 'error'>) => ({
      ...fields,
      checkedAt: Date.now(),
      source: SOURCE,
    });
    if (!hasNetwork()) return answer({ online: false, latencyMs: null, error: 'No active network interface' });
    try {
      await fetch(healthAddress(), {
        method: 'HEAD',
        headers: { 'cache-control': 'no-store' },
        signal: AbortSignal.timeout(HEALTH_TIMEOUT_MS),
      });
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
    const result = await given.probeRtmpEndpoint(serverUrl, { timeoutMs: PROBE_TIMEOUT_MS });
    if (!result.ok) {
      const { host = 'invalid', port = 'invalid', secure = false, message = 'unknown' } = result;
      logger.warn(
        'network',
        `RTMP endpoint probe failed host=${host} port=${port} secure=${secure} message=${message}`,
      );
    }
    return result;
  });
};
