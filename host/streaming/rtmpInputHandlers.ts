import { maskSensitiveLogLine } from '../../bridge/masking';
import type { KeptRtmpInput, RtmpInput } from '../../bridge/media/media';
import type { Page } from '../../shell/index';
import { ApiFailure, normalizeAxiosError, ownStatusOf } from '../api/failures';
import type { Shared } from '../shared';
import type { SessionManager } from './sessionManager';
import { streamIdOf, streamKeysOf } from './sessionRequests';
import type { StreamShutdown } from './streamShutdown';

type Given = Pick<Shared, 'bridge'> & {
  sessionManager: SessionManager;
  shutdown: StreamShutdown;
  signedInId: () => string | undefined;
  isOwnPage: (sender: Page) => boolean;
  tokenFromPayload: (payload: unknown) => string;
};

/**
 * Handles inputs for outside encoders. An input exists until the Studio ends or the operator signs out. When a page
 * dies, the next one takes it over, without an interruption for the encoder.
 */
export const registerRtmpInputHandlers = ({ bridge, sessionManager, shutdown, ...given }: Given): void => {
  /** In memory only, because it contains the stream key. */
  let kept: KeptRtmpInput | undefined;

  const signed = <Request extends object>(request: Request) => {
    const token = given.tokenFromPayload(request);
    return { ...request, token, userToken: token };
  };
  const keep = (request: Promise<RtmpInput>) => shutdown.keep(request, ({ streamKey }) => [streamKey], 'input');
  const answer = async (request: Promise<RtmpInput>, streamId: string, fallback: string, sent: string[] = []) => {
    const streamKeys = [...shutdown.keysOf(streamId), ...sent];
    try {
      const relay = await request;
      // The answer with a new key may have been lost, so the key may arrive here first. Not every answer contains it.
      if (relay.streamKey) shutdown.setKeys(relay.streamId, [relay.streamKey]);
      return { ok: true as const, relay };
    } catch (failure) {
      // The service may repeat the stream key in its message.
      const message = maskSensitiveLogLine(normalizeAxiosError(failure, fallback), streamKeys);
      return { ok: false as const, ...(failure instanceof ApiFailure && { status: ownStatusOf(failure) }), message };
    }
  };

  bridge.answer('media', 'createObsRtmpRelay', async (request) => {
    if (shutdown.isQuitting()) return { ok: false as const, message: 'Studio is closing.' };
    const fallback = 'Could not create RTMP credentials on the media server.';
    return answer(keep(sessionManager.createThirdPartyRtmpSession(signed(request))), '', fallback);
  });
  bridge.answer('media', 'getThirdPartyRtmpStatus', (request) =>
    answer(
      sessionManager.getThirdPartyRtmpStatus(signed(request)),
      streamIdOf(request),
      'Unable to check third-party RTMP input status.',
    ),
  );
  bridge.answer('media', 'regenerateObsRtmpRelayKey', (request) =>
    answer(
      keep(sessionManager.regenerateThirdPartyRtmpKey(signed(request))),
      streamIdOf(request),
      'Unable to regenerate the RTMP stream key.',
    ),
  );

  bridge.answer('media', 'activateObsRtmpRelay', (request) =>
    answer(
      sessionManager.activateThirdPartyRtmp(signed(request)),
      streamIdOf(request),
      'Unable to activate the third-party RTMP broadcast.',
      streamKeysOf(request),
    ),
  );

  bridge.receive('media', 'rememberRtmpInput', (input, sender) => {
    if (given.isOwnPage(sender)) kept = input ?? undefined;
  });
  bridge.answer('media', 'keptRtmpInput', async (_request, sender) => {
    const isTheirs = kept !== undefined && kept.userId === given.signedInId() && shutdown.isOpen(kept.streamId);
    return isTheirs && given.isOwnPage(sender) ? (kept ?? null) : null;
  });
};
