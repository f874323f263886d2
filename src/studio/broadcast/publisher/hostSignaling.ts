/*
 * Wraps the host's two calls as a transport whose fetch answers with a standard Response. If the
 * host lacks either call, the transport is empty.
 */
import type { IngestAuthorization } from '../../../../bridge/broadcast/stream';
import type { SignalingTransport } from '../../webrtc';
import type { StreamHost } from '../studioAccess';

const WITHOUT_BODY = [204, 205, 304];
const BAD_GATEWAY = 502;

/** On the desktop, offers go through the host, which sends them to the media server only. */
export const hostSignaling = (host: StreamHost, authorization: IngestAuthorization): SignalingTransport => {
  const { postPublisherOffer, deletePublisherResource } = host;
  if (!postPublisherOffer || !deletePublisherResource) return {};
  return {
    fetch: async (url, { method, body: sdp = '' }) => {
      const answer = await (method === 'POST'
        ? postPublisherOffer({ url, authorization, sdp })
        : deletePublisherResource({ url, authorization }));
      const { location, contentType } = answer;
      const assumed = answer.ok ? 200 : BAD_GATEWAY;
      // Response throws on a status outside 200 to 599, so a status of 0 becomes 200 if the answer
      // is ok, else 502.
      const status = answer.status >= 200 && answer.status <= 599 ? answer.status : assumed;
      // With 204, 205 or 304, Response throws on any body but null, even an empty string.
      return new Response(WITHOUT_BODY.includes(status) ? null : answer.body || answer.message || '', {
        status,
        headers: { ...(location && { location }), ...(contentType && { 'content-type': contentType }) },
      });
    },
  };
};
