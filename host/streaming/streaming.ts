import type { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import type { ServerClients } from '../api/serverClients';
import type { BridgeHandlers } from '../ipc/bridgeHandlers';
import type { ProductionLog } from '../logging/productionLog';
import { createOnAirMemory } from './onAirMemory';
import { createPublisherSignaling } from './publisherSignaling';
import { createSessionManager } from './sessionManager';
import { createStartLock } from './startLock';
import { registerStreamHandlers } from './streamHandlers';
import { createStreamShutdown } from './streamShutdown';

type Given = {
  bridge: Pick<BridgeHandlers<typeof mainWindowBridge>, 'answer' | 'receive'>;
  clients: ServerClients;
  /** The version of the contract with the servers. */
  appVersion: string;
  /** The token of a request, else that of the host's own session. */
  tokenFromPayload: (payload: unknown) => string;
  /** The id of the account that is signed in. */
  signedInId: () => string | undefined;
  /** True for the page of the main window and for no other. */
  isOwnPage: (sender: Page) => boolean;
  powerSave: { start: () => void; stop: () => void };
  log: Pick<ProductionLog, 'info' | 'warn' | 'error'>;
};

/** The host's half of a broadcast: the page sends the media, the host says everything that is said to the service. */
export const createStreaming = ({ clients, appVersion, signedInId, powerSave, ...given }: Given) => {
  const { tokenFromPayload, log } = given;
  const sessionManager = createSessionManager({ clients, log });
  const publisherSignaling = createPublisherSignaling({
    fetchImpl: fetch,
    getMediaApiBaseUrl: clients.mediaApiBaseUrl,
    appVersion,
  });
  const lock = createStartLock(powerSave);
  const shutdown = createStreamShutdown({ sessionManager, lock, currentToken: () => tokenFromPayload({}), log });
  const onAir = createOnAirMemory({ signedInId });
  registerStreamHandlers({ ...given, sessionManager, publisherSignaling, lock, shutdown, onAir });
  const { shutdownForQuit, shutdownForSignOut, handleRendererGone } = shutdown;
  return {
    shutdownForQuit,
    shutdownForSignOut,
    handleRendererGone: (reason: string) => {
      onAir.pageGone();
      handleRendererGone(reason);
    },
    /** Whether a page that loads now takes over a broadcast. */
    isOnAir: onAir.isHeld,
  };
};
