import { setTimeout as sleep } from 'node:timers/promises';
import { maskSensitiveLogLine } from '../../bridge/masking';
import { normalizeAxiosError } from '../api/failures';
import type { ProductionLog } from '../logging/productionLog';
import type { SessionManager } from './sessionManager';
import type { StartLock } from './startLock';

const SIGN_OUT_WITHIN_MS = 3000;

type Given = {
  sessionManager: Pick<SessionManager, 'endOwnedStream' | 'suspendThirdPartyRtmp'>;
  lock: Pick<StartLock, 'releaseLock'>;
  /** Of whoever is signed in now: the token that began a long broadcast has run out. */
  currentToken: () => string;
  log: Pick<ProductionLog, 'info' | 'warn'>;
};

type Open = { kind: 'broadcast' | 'input'; streamKeys: string[] };

/**
 * Knows which broadcasts and which inputs for encoders this host has opened at the service, and ends them when no page
 * is left to do so.
 */
export const createStreamShutdown = ({ sessionManager, lock, currentToken, log }: Given) => {
  const opening = new Set<Promise<unknown>>();
  /** With their stream keys: the service may repeat one when it refuses an end. */
  const open = new Map<string, Open>();
  let quitPromise: Promise<void> | undefined;

  const end = async (streamId: string, { kind, streamKeys }: Open, token: string) => {
    open.delete(streamId);
    const isInput = kind === 'input';
    try {
      await sessionManager[isInput ? 'suspendThirdPartyRtmp' : 'endOwnedStream']({ token, streamId });
      log.info('shutdown', `[shutdown] ${kind} ${streamId} ended at the service.`);
    } catch (failure) {
      const reason = maskSensitiveLogLine(normalizeAxiosError(failure), streamKeys);
      log.warn('shutdown', `[shutdown] ${kind} ${streamId} could not be ended: ${reason}`);
    }
  };
  const endOpen = (token: string) => Promise.all([...open].map(([streamId, one]) => end(streamId, one, token)));
  const endAll = async (token: string) => {
    // What is open does not wait for a start that the service may never answer.
    await Promise.all([endOpen(token), Promise.allSettled(opening).then(() => endOpen(token))]);
  };

  return {
    /** Remembers what this request opens. */
    keep: <Session extends { streamId: string }>(
      request: Promise<Session>,
      streamKeysOf: (session: Session) => string[],
      kind: Open['kind'] = 'broadcast',
    ): Promise<Session> => {
      const kept = request
        .then((session) => {
          open.set(session.streamId, { kind, streamKeys: streamKeysOf(session) });
          return session;
        })
        .finally(() => opening.delete(kept));
      opening.add(kept);
      return kept;
    },
    /** For a broadcast that nobody but this host can end. */
    endKept: (streamId: string) => {
      const kept = open.get(streamId);
      if (kept) end(streamId, kept, currentToken());
    },
    keysOf: (streamId: string) => open.get(streamId)?.streamKeys ?? [],
    setKeys: (streamId: string, streamKeys: string[]) => {
      const known = open.get(streamId);
      if (known) open.set(streamId, { ...known, streamKeys });
    },
    isOpen: (streamId: string) => open.has(streamId),
    forget: (streamId: string) => open.delete(streamId),
    /** The page would take the end of its broadcast for a failure, and start another. */
    isQuitting: () => quitPromise !== undefined,
    shutdownForQuit: () => {
      quitPromise ??= endAll(currentToken());
      return quitPromise;
    },
    shutdownForSignOut: (token: string) => Promise.race([endAll(token), sleep(SIGN_OUT_WITHIN_MS, 0, { ref: false })]),
    /** The broadcast stays open: the service waits a little for a page that comes back and goes live again. */
    handleRendererGone: (reason: string) => {
      log.warn('shutdown', `[shutdown] render-process-gone (${reason || 'unknown'}); releasing lock.`);
      lock.releaseLock();
    },
  };
};
export type StreamShutdown = ReturnType<typeof createStreamShutdown>;
