import { Refusal } from '../http/refusal';
import { type Call, type Handler, Reply, type Routes } from '../http/routes';
import type { Broadcast } from './broadcasts';
import type { MediaServices } from './services';

type Protocol = { path: string; token: (broadcast: Broadcast) => string; exchange: 'publish' | 'view' };

const WHIP: Protocol = { path: 'webrtc/whip', token: ({ publishToken }) => publishToken, exchange: 'publish' };
const WHEP: Protocol = { path: 'webrtc/whep', token: ({ viewToken }) => viewToken, exchange: 'view' };

export const signallingRoutes = ({ broadcasts }: Pick<MediaServices, 'broadcasts'>): Routes => {
  /** Ended broadcasts too: their connections are still closed properly. */
  const find = ({ params, bearer }: Call, { token }: Protocol): Broadcast => {
    const broadcast = broadcasts.find(params.streamId ?? '');
    if (!broadcast || bearer !== token(broadcast))
      throw new Refusal(401, 'This broadcast does not accept the connection.', { code: 'INGEST_UNAUTHORIZED' });
    return broadcast;
  };

  const open =
    (protocol: Protocol): Handler =>
    async (call) => {
      const { id, endReason } = find(call, protocol);
      if (endReason) throw new Refusal(410, 'This broadcast has ended.', { code: 'STREAM_ENDED' });
      if (!call.text.startsWith('v=')) throw new Refusal(400, 'The offer is not a session description.');
      const { answer, resourceId } = await broadcasts.media[protocol.exchange](id, call.text).catch((error) => {
        console.error(error);
        throw new Refusal(400, 'The media server cannot use this offer.', { code: 'OFFER_NOT_USABLE' });
      });
      const location = `${call.calledAt}/${protocol.path}/${id}/${encodeURIComponent(resourceId)}`;
      return new Reply(201, answer, { 'content-type': 'application/sdp', location });
    };

  const close =
    (protocol: Protocol): Handler =>
    async (call) => {
      find(call, protocol);
      const isKnown = await broadcasts.media.closeResource(call.params.resourceId ?? '');
      if (!isKnown) throw new Refusal(404, 'This connection has already ended.');
      return {};
    };

  return Object.fromEntries(
    [WHIP, WHEP].flatMap((protocol) => [
      [`POST ${protocol.path}/:streamId`, open(protocol)],
      [`DELETE ${protocol.path}/:streamId/:resourceId`, close(protocol)],
    ]),
  );
};
