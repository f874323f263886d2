import type { Page } from '../../shell/index';
import { normalizeAxiosError } from '../api/failures';
import type { HostLog } from '../hostLog/hostLog';
import type { Shared } from '../shared';
import type { FfmpegStreaming } from './ffmpegStreaming';
import type { OnAirMemory } from './onAirMemory';
import type { PublisherSignaling } from './publisherSignaling';
import { answeredWith, createRefusals } from './refusals';
import { INGEST_NOT_STARTED } from './sessionAnswers';
import type { SessionManager } from './sessionManager';
import { streamIdOf, streamKeysOf } from './sessionRequests';
import type { StartLock } from './startLock';
import type { StreamShutdown } from './streamShutdown';

type Given = Pick<Shared, 'bridge'> & {
  sessionManager: SessionManager;
  publisherSignaling: PublisherSignaling;
  lock: StartLock;
  shutdown: StreamShutdown;
  onAir: OnAirMemory;
  ffmpeg: Pick<FfmpegStreaming, 'stop'>;
  /** True only for the page of the main window. */
  isOwnPage: (sender: Page) => boolean;
  tokenFromPayload: (payload: unknown) => string;
  log: Pick<HostLog, 'error'>;
};

export const registerStreamHandlers = (given: Given): void => {
  const { bridge, sessionManager, publisherSignaling, lock, shutdown, onAir, isOwnPage } = given;
  const refuse = createRefusals(given.log);

  bridge.answer('stream', 'createWebrtcOwnerIngest', async (request) => {
    if (shutdown.isQuitting()) return { ok: false as const, message: 'Studio is closing.' };
    // A destination accepts only one sender at a time, so the broadcast replaces a stream by FFmpeg.
    const streamEnded = given.ffmpeg.stop();
    const start = lock.acquireStart();
    if (!start.ok) return start;
    try {
      await streamEnded;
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

  bridge.answer('stream', 'updateDestinations', (request) => {
    const streamId = streamIdOf(request);
    // The service may repeat any key of this broadcast later, also one that was corrected or taken out.
    const streamKeys = [...new Set([...shutdown.keysOf(streamId), ...streamKeysOf(request)])];
    shutdown.setKeys(streamId, streamKeys);
    return sessionManager
      .updateDestinations(request)
      .catch((failure) =>
        refuse('update-destinations', failure, 'Unable to update live destinations. Please try again.', streamKeys),
      );
  });

  bridge.answer('stream', 'getActiveVero', (request) =>
    sessionManager.getActiveVero(request).catch((failure) => ({
      ok: false as const,
      isVero: false as const,
      ...answeredWith(failure),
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
  bridge.receive('stream', 'sleepHandled', (_request, sender) => {
    if (isOwnPage(sender)) onAir.sleepHandled();
  });
  bridge.answer('stream', 'interruptedVero', async (_request, sender) =>
    isOwnPage(sender) ? onAir.interrupted() : null,
  );

  bridge.answer('stream', 'stop', () => {
    lock.releaseLock();
    return given.ffmpeg.stop();
  });
};
