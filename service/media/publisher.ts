import type { Track } from 'node-datachannel';
import { narrowOffer, profileOf, withBitrates } from './descriptions';
import { createPacketOrder } from './packetOrder';
import { answerOffer, type Kind, kindOf, newSource, sendOn } from './peers';
import { keyFrameRequest, missingPackets, readControl, receiverReport, type SenderReport } from './rtcp';
import { isControl, type MediaPacket, readPacket, sourceOf } from './rtp';

const REPORT_EVERY_MS = 1000;

type Listeners = {
  /** Packets in their order. */
  onPacket: (kind: Kind, packet: MediaPacket) => void;
  onPictureLost: () => void;
  onReport: (kind: Kind, report: SenderReport) => void;
};

const createLine = (track: Track, { onPacket, onPictureLost, onReport }: Listeners) => {
  const kind = kindOf(track.type());
  const receiver = newSource();
  let source: number | undefined;
  let received = 0;
  let lost = 0;
  let highestSequenceNumber = 0;
  let reported = { received: 0, lost: 0 };

  const say = (write: (source: number) => Buffer) => {
    if (source !== undefined) sendOn(track, write(source));
  };
  const deliver = (packet: MediaPacket) => {
    received += 1;
    highestSequenceNumber = packet.sequenceNumber;
    onPacket(kind, packet);
  };
  const order = createPacketOrder({
    onPacket: deliver,
    onMissing: (missing) => say((from) => missingPackets(receiver, from, missing)),
    onLost: (count) => {
      lost += count;
      onPictureLost();
    },
  });
  track.onMessage((bytes) => {
    if (isControl(bytes)) {
      for (const message of readControl(bytes)) if (message.kind === 'report') onReport(kind, message.report);
      return;
    }
    const packet = readPacket(bytes);
    if (!packet) return;
    source = sourceOf(bytes);
    // Only the picture is sent again when asked for; late sound is of no use.
    if (kind === 'picture') order(packet);
    else deliver(packet);
  });
  return {
    askForKeyFrame: () => {
      if (kind === 'picture') say((from) => keyFrameRequest(receiver, from));
    },
    report: () => {
      const recently = { received: received - reported.received, lost: lost - reported.lost };
      reported = { received, lost };
      say((from) => receiverReport(receiver, from, { highestSequenceNumber, lost, recently }));
    },
  };
};

/** The connection on which a program arrives. */
export const createPublisher = async (given: Listeners & { offer: string; maxBitrateKbps: number }) => {
  const { description, media } = narrowOffer(given.offer, 'sendonly');
  const lines: ReturnType<typeof createLine>[] = [];
  const { peer, answer } = await answerOffer(description, (arriving) => {
    arriving.onTrack((track) => lines.push(createLine(track, given)));
  });
  const reports = setInterval(() => {
    for (const line of lines) line.report();
  }, REPORT_EVERY_MS);
  const picture = media.find(({ kind }) => kind === 'picture');
  return {
    answer: withBitrates(answer, given.maxBitrateKbps),
    hasPicture: picture !== undefined,
    profile: profileOf(picture?.parameters ?? ''),
    askForKeyFrame: () => {
      for (const line of lines) line.askForKeyFrame();
    },
    close: () => {
      clearInterval(reports);
      peer.close();
    },
  };
};
export type Publisher = Awaited<ReturnType<typeof createPublisher>>;
