import { PeerConnection, type Track } from 'node-datachannel';

export type Kind = 'picture' | 'sound';
export const TICKS_PER_SECOND: Record<Kind, number> = { picture: 90_000, sound: 48_000 };
export const kindOf = (mediaKind: string): Kind => (mediaKind === 'video' ? 'picture' : 'sound');

/** Identifies a sender or receiver within its connection. */
export const newSource = (): number => 1 + Math.floor(Math.random() * 0xffff_fffe);

export const sendOn = (track: Track, bytes: Buffer): boolean => {
  try {
    return track.isOpen() && track.sendMessageBinary(bytes);
  } catch {
    // The other side has just left: the library closes tracks in a thread of its own.
    return false;
  }
};

/** Listens on the loopback interface only, so no other computer can reach the media server. */
const createPeer = (): PeerConnection =>
  new PeerConnection('media', { iceServers: [], bindAddress: '127.0.0.1', disableAutoNegotiation: true });

/** Waits until the peer knows its own addresses, then returns its description. */
const describe = async (peer: PeerConnection, type: 'offer' | 'answer'): Promise<string> => {
  const gathered = new Promise<void>((resolve) => {
    peer.onGatheringStateChange((state) => state === 'complete' && resolve());
  });
  peer.setLocalDescription(type);
  await gathered;
  const description = peer.localDescription()?.sdp;
  if (!description) throw new Error(`There is no ${type}.`);
  return description;
};

export const answerOffer = async (offer: string, prepare: (peer: PeerConnection) => void) => {
  const peer = createPeer();
  try {
    prepare(peer);
    peer.setRemoteDescription(offer, 'offer');
    return { peer, answer: await describe(peer, 'answer') };
  } catch (error) {
    peer.close();
    throw error;
  }
};

/** For the other side: `ask` sends the offer to a media server and returns its answer. */
export const makeOffer = async (prepare: (peer: PeerConnection) => void, ask: (offer: string) => Promise<string>) => {
  const peer = createPeer();
  try {
    prepare(peer);
    peer.setRemoteDescription(await ask(await describe(peer, 'offer')), 'answer');
    return peer;
  } catch (error) {
    peer.close();
    throw error;
  }
};
