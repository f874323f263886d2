/*
 * Exchanges WebRTC session descriptions for senders (WHIP) and viewers (WHEP), with the same
 * handlers for both directions. Each call first resolves a name and a bearer token to a line, from
 * the broadcasts or else from the productions. Opening hands the offer to that line and answers
 * with the address of the new connection; a DELETE to that address closes it.
 */
import { Refusal } from '../http/refusal';
import { type Call, type Handler, Reply, type Routes } from '../http/routes';
import type { Direction, Line } from '../productions/streams';
import type { MediaServices } from './services';

const PATHS: Record<Direction, string> = { publish: 'webrtc/whip', view: 'webrtc/whep' };

export const signallingRoutes = ({ broadcasts, productions }: MediaServices): Routes => {
  const findBroadcast = (direction: Direction, name: string, bearer: string): Line | undefined => {
    const broadcast = broadcasts.find(name);
    const token = direction === 'publish' ? broadcast?.publishToken : broadcast?.viewToken;
    // A wrong token looks like an unknown name, so the search goes on among the productions and
    // ends in the same 401.
    if (!broadcast || bearer !== token) return undefined;
    const { id, endReason } = broadcast;
    return { name, isOver: endReason !== undefined, connect: (offer) => broadcasts.media[direction](id, offer) };
  };
  /** Finds ended streams, too, so that their connections can be closed properly. */
  const find = ({ params, query, bearer }: Call, direction: Direction): Line => {
    // The query counts only for one app: "?app=vero&stream=abc" gives "abc", another app gives an
    // empty name.
    const name = params.stream ?? (query.get('app') === 'vero' ? query.get('stream') : undefined) ?? '';
    const line = findBroadcast(direction, name, bearer) ?? productions.streams.findLine(direction, name, bearer);
    if (!line) throw new Refusal(401, 'This stream does not accept the connection.', { code: 'INGEST_UNAUTHORIZED' });
    return line;
  };

  const open =
    (direction: Direction): Handler =>
    async (call) => {
      const { name, isOver, connect } = find(call, direction);
      // Checked after the token, so only somebody with the right token learns that the stream has
      // ended.
      if (isOver) throw new Refusal(410, 'This stream has ended.', { code: 'STREAM_ENDED' });
      // A session description starts with its version line, "v=0".
      if (!call.text.startsWith('v=')) throw new Refusal(400, 'The offer is not a session description.');
      const { answer, resourceId } = await connect(call.text).catch((error) => {
        console.error(error);
        throw new Refusal(400, 'The media server cannot use this offer.', { code: 'OFFER_NOT_USABLE' });
      });
      // The id is encoded because it has to fit into one segment of the path that the DELETE route
      // takes apart.
      const location = `${call.calledAt}/${PATHS[direction]}/${name}/${encodeURIComponent(resourceId)}`;
      return new Reply(201, answer, { 'content-type': 'application/sdp', location });
    };

  const close =
    (direction: Direction): Handler =>
    async (call) => {
      // Called only for its refusal: without the right token, nothing gets closed.
      find(call, direction);
      const isKnown = await broadcasts.media.closeResource(call.params.resourceId ?? '');
      if (!isKnown) throw new Refusal(404, 'This connection has already ended.');
      return {};
    };

  return Object.fromEntries(
    (['publish', 'view'] as const).flatMap((direction) => [
      [`POST ${PATHS[direction]}/:stream`, open(direction)],
      // Streams of guests are named in the query.
      [`POST ${PATHS[direction]}/`, open(direction)],
      [`DELETE ${PATHS[direction]}/:stream/:resourceId`, close(direction)],
    ]),
  );
};
