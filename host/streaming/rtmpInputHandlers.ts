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
 * Inputs for outside encoders. One lasts until the Studio ends or its operator signs out: a page that dies leaves it to
 * the next one, and the encoder notices nothing.
 */
export const registerRtmpInputHandlers = ({ bridge, sessionManager, shutdown, ...given }: Given): void => {
  /** In memory only: it holds the stream key. */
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
      // A new key may be known from here only: the answer that brought it can be lost. Not every answer names it.
      if (relay.streamKey) shutdown.setKeys(relay.streamId, [relay.streamKey]);
      return { ok: true as const, relay };
    } catch (failure) {
      // The service may repeat the key.
      const message = maskSensitiveLogLine(normalizeAxiosError(failure, fallback), streamKeys);
      return { ok: false as const, ...(failure instanceof ApiFailure && { status: ownStatusOf(failure) }), message };
    }
  };

  bridge.answer('media', 'createObsRtmpRelay', async (request) => {
    if (shutdown.isQuitting()) return { ok: false as const, message: 'The Studio is closing.' };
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
