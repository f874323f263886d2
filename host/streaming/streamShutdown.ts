import { maskSensitiveLogLine } from '../../bridge/masking';
import { normalizeAxiosError } from '../api/failures';
import type { ProductionLog } from '../logging/productionLog';
import { createOpenAtService } from '../shutdown/openAtService';
import type { SessionManager } from './sessionManager';
import type { StartLock } from './startLock';

type Given = {
  sessionManager: Pick<SessionManager, 'endOwnedStream'>;
  lock: Pick<StartLock, 'releaseLock'>;
  /** Of whoever is signed in now: the token that began a long broadcast has run out. */
  currentToken: () => string;
  log: Pick<ProductionLog, 'info' | 'warn'>;
};

/** Knows which broadcasts this host has opened at the service, and ends them when no page is left to do so. */
export const createStreamShutdown = ({ sessionManager, lock, currentToken, log }: Given) => {
  /** With their stream keys: the service may repeat one when it refuses an end. */
  const open = createOpenAtService<string[]>({
    end: async (streamId, streamKeys, token) => {
      try {
        await sessionManager.endOwnedStream({ token, streamId });
        log.info('shutdown', `[shutdown] broadcast ${streamId} ended at the service.`);
      } catch (failure) {
        const reason = maskSensitiveLogLine(normalizeAxiosError(failure), streamKeys);
        log.warn('shutdown', `[shutdown] broadcast ${streamId} could not be ended: ${reason}`);
      }
    },
  });
  let quitPromise: Promise<void> | undefined;

  return {
    /** Remembers the broadcast that this request opens. */
    keep: <Session extends { streamId: string }>(request: Promise<Session>, streamKeys: string[]): Promise<Session> =>
      open.keep(request, ({ streamId }) => streamId, streamKeys),
    keysOf: (streamId: string) => open.find(streamId) ?? [],
    forget: open.forget,
    /** The page would take the end of its broadcast for a failure, and start another. */
    isQuitting: () => quitPromise !== undefined,
    shutdownForQuit: () => {
      quitPromise ??= open.endAll(currentToken());
      return quitPromise;
    },
    shutdownForSignOut: open.endForSignOut,
    /** The broadcast stays open: the service waits a little for a page that comes back and goes live again. */
    handleRendererGone: (reason: string) => {
      log.warn('shutdown', `[shutdown] render-process-gone (${reason || 'unknown'}); releasing lock.`);
      lock.releaseLock();
    },
  };
};
export type StreamShutdown = ReturnType<typeof createStreamShutdown>;
