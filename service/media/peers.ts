import { PeerConnection, type Track } from 'node-datachannel';

export type Kind = 'picture' | 'sound';
export const TICKS_PER_SECOND: Record<Kind, number> = { picture: 90_000, sound: 48_000 };
export const kindOf = (mediaKind: string): Kind => (mediaKind === 'video' ? 'picture' : 'sound');

/** Names a sender or receiver inside its connection. */
export const newSource = (): number => 1 + Math.floor(Math.random() * 0xffff_fffe);

export const sendOn = (track: Track, bytes: Buffer): boolean => {
  try {
    return track.isOpen() && track.sendMessageBinary(bytes);
  } catch {
    // The other side has left in this moment; the library closes tracks in a thread of its own.
    return false;
  }
};

/** Answers an offer on the loopback interface: only this computer can reach the media server. */
export const answerOffer = async (offer: string, prepare: (peer: PeerConnection) => void) => {
  const peer = new PeerConnection('media', {
    iceServers: [],
    bindAddress: '127.0.0.1',
    disableAutoNegotiation: true,
  });
  try {
    prepare(peer);
    const gathered = new Promise<void>((resolve) => {
      peer.onGatheringStateChange((state) => state === 'complete' && resolve());
    });
    peer.setRemoteDescription(offer, 'offer');
    peer.setLocalDescription('answer');
    await gathered;
    const answer = peer.localDescription()?.sdp;
    if (!answer) throw new Error('The offer could not be answered.');
    return { peer, answer };
  } catch (error) {
    peer.close();
    throw error;
  }
};
