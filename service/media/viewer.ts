import { Audio, type PeerConnection, RtcpNackResponder, type Track, Video } from 'node-datachannel';
import { narrowOffer, type OfferedMedia } from './descriptions';
import { answerOffer, type Kind, newSource, sendOn, TICKS_PER_SECOND } from './peers';
import { createRenumbering } from './renumbering';
import { readControl, type SenderReport, senderReport } from './rtcp';
import { type MediaPacket, writePacket } from './rtp';

/** One name for both lines: a browser keeps only sound and picture of the same stream in step. */
const STREAM = 'program';

const createLine = (peer: PeerConnection, offered: OfferedMedia, onNeedsKeyFrame: () => void) => {
  const { mid, kind, payloadType, parameters } = offered;
  const numbers = createRenumbering(TICKS_PER_SECOND[kind]);
  const source = newSource();
  const sent = { packets: 0, bytes: 0 };
  let lastReport: SenderReport | undefined;

  const description = kind === 'picture' ? new Video(mid, 'SendOnly') : new Audio(mid, 'SendOnly');
  if (description instanceof Video) description.addH264Codec(payloadType, parameters);
  else description.addOpusCodec(payloadType, parameters);
  description.addSSRC(source, STREAM, STREAM, kind);
  const track: Track = peer.addTrack(description);
  // Sends again what the viewer has missed.
  track.setMediaHandler(new RtcpNackResponder());
  track.onMessage((bytes) => {
    if (readControl(bytes).some((message) => message.kind === 'key-frame-wanted')) onNeedsKeyFrame();
  });

  const report = (stated: SenderReport) => {
    lastReport = stated;
    const own = { ...stated, rtpTimestamp: numbers.timestampOf(stated.rtpTimestamp) };
    sendOn(track, senderReport(source, own, sent));
  };
  return {
    kind,
    interrupt: () => {
      lastReport = undefined;
      numbers.interrupt();
    },
    report,
    send: (packet: MediaPacket) => {
      if (!sendOn(track, writePacket({ source, payloadType }, numbers.next(packet)))) return;
      sent.packets += 1;
      sent.bytes += packet.payload.length;
      // The publisher states the time of its sound every few seconds only.
      if (sent.packets === 1 && lastReport) report(lastReport);
    },
  };
};

type Given = {
  offer: string;
  /** The H.264 profile in which the picture arrives. */
  profile: string | undefined;
  onNeedsKeyFrame: () => void;
  onGone: () => void;
};

/** The connection of one viewer. It gets the publisher's packets, and the publisher's clock with them. */
export const createViewer = async ({ offer, profile, onNeedsKeyFrame, onGone }: Given) => {
  const { description, media } = narrowOffer(offer, 'recvonly', profile);
  let lines: ReturnType<typeof createLine>[] = [];
  const { peer, answer } = await answerOffer(description, (leaving) => {
    lines = media.map((offered) => createLine(leaving, offered, onNeedsKeyFrame));
    leaving.onStateChange((state) => {
      if (state === 'connected') onNeedsKeyFrame();
      if (state === 'failed' || state === 'closed') onGone();
    });
  });
  return {
    answer,
    send: (kind: Kind, packet: MediaPacket) => {
      for (const line of lines) if (line.kind === kind) line.send(packet);
    },
    report: (kind: Kind, report: SenderReport) => {
      for (const line of lines) if (line.kind === kind) line.report(report);
    },
    interrupt: () => {
      for (const line of lines) line.interrupt();
    },
    close: () => peer.close(),
  };
};
export type Viewer = Awaited<ReturnType<typeof createViewer>>;
