import type { mainWindowBridge } from '../../bridge/mainWindow';
import type { ServerClients } from '../api/serverClients';
import type { BridgeHandlers } from '../ipc/bridgeHandlers';
import type { ProductionLog } from '../logging/productionLog';
import { createPublisherSignaling } from './publisherSignaling';
import { createSessionManager } from './sessionManager';
import { createStartLock } from './startLock';
import { registerStreamHandlers } from './streamHandlers';
import { createStreamShutdown } from './streamShutdown';

type Given = {
  bridge: Pick<BridgeHandlers<typeof mainWindowBridge>, 'answer'>;
  clients: ServerClients;
  /** The version of the contract with the servers. */
  appVersion: string;
  /** The token of a request, else that of the host's own session. */
  tokenFromPayload: (payload: unknown) => string;
  powerSave: { start: () => void; stop: () => void };
  log: Pick<ProductionLog, 'info' | 'warn' | 'error'>;
};

/** The host's half of a broadcast: the page sends the media, the host says everything that is said to the service. */
export const createStreaming = ({ bridge, clients, appVersion, tokenFromPayload, powerSave, log }: Given) => {
  const sessionManager = createSessionManager({ clients, log });
  const publisherSignaling = createPublisherSignaling({
    fetchImpl: fetch,
    getMediaApiBaseUrl: clients.mediaApiBaseUrl,
    appVersion,
  });
  const lock = createStartLock(powerSave);
  const shutdown = createStreamShutdown({ sessionManager, lock, currentToken: () => tokenFromPayload({}), log });
  registerStreamHandlers({ bridge, sessionManager, publisherSignaling, lock, shutdown, tokenFromPayload, log });
  const { shutdownForQuit, shutdownForSignOut, handleRendererGone } = shutdown;
  return { shutdownForQuit, shutdownForSignOut, handleRendererGone };
};
