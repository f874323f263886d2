import { maskSensitiveLogLine } from '../../bridge/masking';
import { normalizeAxiosError } from '../api/failures';
import type { HostLog } from '../hostLog/hostLog';
import { createOpenAtService } from '../shutdown/openAtService';
import type { SessionManager } from './sessionManager';
import type { StartLock } from './startLock';

type Given = {
  sessionManager: Pick<SessionManager, 'endOwnedStream' | 'suspendThirdPartyRtmp'>;
  lock: Pick<StartLock, 'releaseLock'>;
  /** The current token. The one with which a long broadcast began has expired. */
  currentToken: () => string;
  log: Pick<HostLog, 'info' | 'warn'>;
};

type Open = { kind: 'broadcast' | 'input'; streamKeys: string[] };

/**
 * Remembers the broadcasts and encoder inputs that this host has opened at the service, and ends them when no page is
 * left to do so.
 */
export const createStreamShutdown = ({ sessionManager, lock, currentToken, log }: Given) => {
  /** Stored with their stream keys, because the service may repeat one when it refuses the end. */
  const open = createOpenAtService<Open>({
    end: async (streamId, { kind, streamKeys }, token) => {
      const isInput = kind === 'input';
      try {
        // The operator's own end comes from the page. This may be a computer that shuts down.
        if (isInput) await sessionManager.suspendThirdPartyRtmp({ token, streamId });
        else await sessionManager.endOwnedStream({ token, streamId, hasFailed: true });
        log.info('shutdown', `[shutdown] ${kind} ${streamId} ended at the service.`);
      } catch (failure) {
        const reason = maskSensitiveLogLine(normalizeAxiosError(failure), streamKeys);
        log.warn('shutdown', `[shutdown] ${kind} ${streamId} could not be ended: ${reason}`);
      }
    },
  });
  let quitPromise: Promise<void> | undefined;

  return {
    /** Remembers the broadcast or input that this request opens. */
    keep: <Session extends { streamId: string }>(
      request: Promise<Session>,
      streamKeysOf: (session: Session) => string[],
      kind: Open['kind'] = 'broadcast',
    ): Promise<Session> =>
      open.keep(
        request,
        ({ streamId }) => streamId,
        (session) => ({ kind, streamKeys: streamKeysOf(session) }),
      ),
    /** For a broadcast that only this host can end. */
    endKept: (streamId: string) => void open.end(streamId, currentToken()),
    keysOf: (streamId: string) => open.find(streamId)?.streamKeys ?? [],
    setKeys: (streamId: string, streamKeys: string[]) => open.change(streamId, { streamKeys }),
    isOpen: (streamId: string) => open.find(streamId) !== undefined,
    forget: open.forget,
    /**
     * While quitting, no broadcast may start. The page would see the end of its broadcast as a failure, and start
     * another.
     */
    isQuitting: () => quitPromise !== undefined,
    shutdownForQuit: () => {
      quitPromise ??= open.endAll(currentToken());
      return quitPromise;
    },
    shutdownForSignOut: open.endForSignOut,
    /** The broadcast stays open, because the service waits a little for a page that returns and goes live again. */
    handleRendererGone: (reason: string) => {
      log.warn('shutdown', `[shutdown] render-process-gone (${reason || 'unknown'}); releasing lock.`);
      lock.releaseLock();
    },
  };
};
export type StreamShutdown = ReturnType<typeof createStreamShutdown>;
