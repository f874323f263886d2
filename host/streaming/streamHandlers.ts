import { maskSensitiveLogLine } from '../../bridge/masking';
import { fieldsOf, firstText } from '../../bridge/reading';
import type { OwnerIngestRefusal } from '../../bridge/stream';
import type { Page } from '../../shell/index';
import { ApiFailure, normalizeAxiosError, ownStatusOf, statusOf } from '../api/failures';
import type { ProductionLog } from '../logging/productionLog';
import type { Shared } from '../shared';
import type { OnAirMemory } from './onAirMemory';
import type { PublisherSignaling } from './publisherSignaling';
import { INGEST_NOT_STARTED } from './sessionAnswers';
import type { SessionManager } from './sessionManager';
import { streamIdOf, streamKeysOf } from './sessionRequests';
import type { StartLock } from './startLock';
import type { StreamShutdown } from './streamShutdown';

const LOCK_REFUSALS = {
  STREAM_ALREADY_ACTIVE: 'A live stream is already active.',
  STREAM_START_IN_PROGRESS: 'A live stream is already starting.',
};

/** The service may repeat what it was sent, so its words are read only without the keys, and its body never. */
const refusalOf = (failure: unknown, fallback: string, streamKeys: string[]): OwnerIngestRefusal => {
  const answer = failure instanceof ApiFailure ? failure : undefined;
  const body = fieldsOf(answer?.data);
  const code = String(body.code || answer?.headers?.get('x-error-code') || '');
  const title = maskSensitiveLogLine(firstText(body.title), streamKeys);
  return {
    ok: false,
    ...(answer && { status: ownStatusOf(answer) }),
    ...(code && { code }),
    ...(title && { title }),
    message: maskSensitiveLogLine(normalizeAxiosError(failure, fallback), streamKeys),
  };
};

type Given = Pick<Shared, 'bridge'> & {
  sessionManager: SessionManager;
  publisherSignaling: PublisherSignaling;
  lock: StartLock;
  shutdown: StreamShutdown;
  onAir: OnAirMemory;
  /** True for the page of the main window and for no other. */
  isOwnPage: (sender: Page) => boolean;
  tokenFromPayload: (payload: unknown) => string;
  log: Pick<ProductionLog, 'error'>;
};

export const registerStreamHandlers = (given: Given): void => {
  const { bridge, sessionManager, publisherSignaling, lock, shutdown, onAir, isOwnPage, log } = given;

  const refuse = (channel: string, failure: unknown, fallback: string, streamKeys: string[]) => {
    const refusal = refusalOf(failure, fallback, streamKeys);
    const told = { status: statusOf(failure), code: refusal.code, message: refusal.message };
    log.error('stream', `[VarNelo Desktop] stream:${channel} failed ${JSON.stringify(told)}`);
    return refusal;
  };

  bridge.answer('stream', 'createWebrtcOwnerIngest', async (request) => {
    if (shutdown.isQuitting()) return { ok: false as const, message: 'The Studio is closing.' };
    const start = lock.acquireStart();
    if (!start.ok) return { ...start, message: LOCK_REFUSALS[start.code] };
    try {
      const token = given.tokenFromPayload(request);
      const session = await shutdown.keep(
        sessionManager.createWebrtcOwnerIngestSession({ ...request, token, userToken: token }),
        () => streamKeysOf(request),
      );
      start.markActive(session.streamId);
      return session;
    } catch (failure) {
      start.release();
      return refuse('create-webrtc-owner-ingest', failure, INGEST_NOT_STARTED, streamKeysOf(request));
    }
  });

  bridge.answer('stream', 'postPublisherOffer', publisherSignaling.postOffer);
  bridge.answer('stream', 'deletePublisherResource', publisherSignaling.deleteResource);

  bridge.answer('stream', 'updateDestinations', (request) =>
    sessionManager
      .updateDestinations(request)
      .catch((failure) =>
        refuse(
          'update-destinations',
          failure,
          'Unable to update live destinations. Please try again.',
          streamKeysOf(request),
        ),
      ),
  );

  bridge.answer('stream', 'getActiveVero', (request) =>
    sessionManager.getActiveVero(request).catch((failure) => ({
      ok: false as const,
      isVero: false as const,
      ...(failure instanceof ApiFailure && { status: ownStatusOf(failure) }),
      message: normalizeAxiosError(failure, 'Unable to check active live stream.'),
    })),
  );

  bridge.answer('stream', 'endOwnedStream', async (request) => {
    const streamId = streamIdOf(request);
    const streamKeys = shutdown.keysOf(streamId);
    try {
      const result = await sessionManager.endOwnedStream(request);
      shutdown.forget(streamId);
      lock.releaseFor(streamId);
      return result;
    } catch (failure) {
      return refuse('end-owned', failure, 'Unable to end the broadcast. It may still be live.', streamKeys);
    }
  });

  bridge.receive('stream', 'rememberVero', (memory, sender) => {
    if (isOwnPage(sender)) onAir.remember(memory);
  });
  bridge.answer('stream', 'interruptedVero', async (_request, sender) =>
    isOwnPage(sender) ? onAir.interrupted() : null,
  );

  bridge.answer('stream', 'stop', () => {
    lock.releaseLock();
    return { ok: true, message: 'No FFmpeg manager is active.' };
  });
};
