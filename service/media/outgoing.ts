import { Audio, type PeerConnection, RtcpNackResponder, type Track, Video } from 'node-datachannel';
import type { OfferedMedia } from './descriptions';
import { newSource, sendOn, TICKS_PER_SECOND } from './peers';
import { createRenumbering } from './renumbering';
import { readControl, type SenderReport, senderReport } from './rtcp';
import { type MediaPacket, writePacket } from './rtp';

/** Both lines share one name, because a browser only syncs sound and picture of the same stream. */
const STREAM = 'program';

/** One outgoing stream of a connection. */
export const createOutgoingLine = (peer: PeerConnection, offered: OfferedMedia, onNeedsKeyFrame: () => void) => {
  const { mid, kind, payloadType, parameters } = offered;
  const numbers = createRenumbering(TICKS_PER_SECOND[kind]);
  const source = newSource();
  const sent = { packets: 0, bytes: 0 };
  let lastReport: SenderReport | undefined;
  let heardAt = performance.now();

  const description = kind === 'picture' ? new Video(mid, 'SendOnly') : new Audio(mid, 'SendOnly');
  if (description instanceof Video) description.addH264Codec(payloadType, parameters);
  else description.addOpusCodec(payloadType, parameters);
  description.addSSRC(source, STREAM, STREAM, kind);
  const track: Track = peer.addTrack(description);
  // Resends packets that the viewer has missed.
  track.setMediaHandler(new RtcpNackResponder());
  track.onMessage((bytes) => {
    heardAt = performance.now();
    if (readControl(bytes).some((message) => message.kind === 'key-frame-wanted')) onNeedsKeyFrame();
  });

  const report = (stated: SenderReport) => {
    lastReport = stated;
    const own = { ...stated, rtpTimestamp: numbers.timestampOf(stated.rtpTimestamp) };
    sendOn(track, senderReport(source, own, sent));
  };
  return {
    kind,
    /** When the other side last sent anything. */
    heardAt: () => heardAt,
    interrupt: () => {
      lastReport = undefined;
      numbers.interrupt();
    },
    report,
    send: (packet: MediaPacket) => {
      if (!sendOn(track, writePacket({ source, payloadType }, numbers.next(packet)))) return;
      sent.packets += 1;
      sent.bytes += packet.payload.length;
      // The publisher reports the time of its sound only every few seconds.
      if (sent.packets === 1 && lastReport) report(lastReport);
    },
  };
};
export type OutgoingLine = ReturnType<typeof createOutgoingLine>;
