/*
 * Publishes media to a media server, or receives it, over a WebRTC peer for each connection.
 * `connect` posts the offer as SDP, hands the answer back to `makeOffer` and remembers the
 * `location` header, which `close` needs for its DELETE. `publishTo` and `receiveFrom` differ in
 * how they prepare the peer with the formats in `OFFERED`: one adds lines to send on, the other
 * tracks that only receive.
 */
import { Audio, type PeerConnection, Video } from 'node-datachannel';
import { OWN_PROGRAM } from '../http/origins';
import type { OfferedMedia } from '../media/descriptions';
import { createIncoming, type Listeners } from '../media/incoming';
import { createOutgoingLine, type OutgoingLine } from '../media/outgoing';
import { type Kind, makeOffer } from '../media/peers';

export type Address = { url: string; token: string };

/**
 * The order counts: `publishTo` keeps it, so `lines[0]` is the picture and `lines[1]` the sound.
 */
const OFFERED: OfferedMedia[] = [
  {
    kind: 'picture',
    mid: '0',
    payloadType: 102,
    parameters: 'profile-level-id=42e01f;packetization-mode=1;level-asymmetry-allowed=1',
  },
  { kind: 'sound', mid: '1', payloadType: 111, parameters: 'minptime=10;stereo=1;useinbandfec=1' },
];

const call = async (method: string, { url, token }: Address, body?: string): Promise<Response> => {
  const response = await fetch(url, {
    method,
    headers: {
      ...OWN_PROGRAM,
      'x-app-version': '3.0.0',
      authorization: `Bearer ${token}`,
      'content-type': 'application/sdp',
    },
    ...(body && { body }),
  });
  // A refusal gives its reason as JSON, although the request and a good answer to an offer are
  // SDP.
  if (!response.ok) throw new Error(((await response.json()) as { message: string }).message);
  return response;
};

const connect = async (address: Address, prepare: (peer: PeerConnection) => void) => {
  let resource = '';
  const peer = await makeOffer(prepare, async (offer) => {
    const response = await call('POST', address, offer);
    resource = response.headers.get('location') ?? '';
    return response.text();
  });
  /** Ends without telling the server, like a broken network. */
  const breakOff = () => peer.close();
  return {
    breakOff,
    /** Ends, and tells the media server. */
    close: async () => {
      breakOff();
      // The peer is closed by now, so a server that does not answer must not make closing fail.
      await call('DELETE', { ...address, url: resource }).catch(() => {});
    },
  };
};
export type Connection = Awaited<ReturnType<typeof connect>>;

export const publishTo = async (address: Address) => {
  let lines: OutgoingLine[] = [];
  const connection = await connect(address, (peer) => {
    lines = OFFERED.map((offered) => createOutgoingLine(peer, offered, () => {}));
  });
  return { ...connection, lines };
};

export const receiveFrom = async (
  address: Address,
  listeners: Listeners,
  kinds: readonly Kind[] = ['picture', 'sound'],
): Promise<Connection> => {
  // Created before connecting, because the tracks are added to it while the peer is prepared. From
  // here on each way out has to end it, a failed connection included.
  const incoming = createIncoming(listeners);
  try {
    const connection = await connect(address, (peer) => {
      // A kind that is not wanted gets no track: `['sound']` adds just the Opus one.
      for (const { kind, mid, payloadType, parameters } of OFFERED.filter((offered) => kinds.includes(offered.kind))) {
        const description = kind === 'picture' ? new Video(mid, 'RecvOnly') : new Audio(mid, 'RecvOnly');
        if (description instanceof Video) description.addH264Codec(payloadType, parameters);
        else description.addOpusCodec(payloadType, parameters);
        incoming.add(peer.addTrack(description));
      }
    });
    return {
      // Both ways to end wrap those of the connection, which knows nothing of `incoming`.
      close: () => {
        incoming.end();
        return connection.close();
      },
      breakOff: () => {
        incoming.end();
        connection.breakOff();
      },
    };
  } catch (error) {
    incoming.end();
    throw error;
  }
};
