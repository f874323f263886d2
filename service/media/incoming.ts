/*
 * Receives the media tracks of a connection, passes their packets to the listeners and answers the
 * sender with control messages on the same track. Picture packets go through the packet order,
 * which asks for missing ones again, while sound is delivered as it arrives. Delivery and loss
 * update running totals, from which a shared timer builds the receiver reports.
 */
import type { Track } from 'node-datachannel';
import { createPacketOrder } from './packetOrder';
import { type Kind, kindOf, newSource, sendOn } from './peers';
import { keyFrameRequest, missingPackets, readControl, receiverReport, type SenderReport } from './rtcp';
import { isControl, type MediaPacket, readPacket, sourceOf } from './rtp';

const REPORT_EVERY_MS = 1000;

export type Listeners = {
  /** Packets arrive in order. */
  onPacket: (kind: Kind, packet: MediaPacket) => void;
  onPictureLost: () => void;
  onReport: (kind: Kind, report: SenderReport) => void;
};

/** One incoming stream, with its packets in order. */
const createIncomingLine = (track: Track, { onPacket, onPictureLost, onReport }: Listeners) => {
  const kind = kindOf(track.type());
  const receiver = newSource();
  // Stays undefined until the first readable media packet. Until then say sends nothing, because
  // each control message must name the stream it is about.
  let source: number | undefined;
  let received = 0;
  let lost = 0;
  let highestSequenceNumber = 0;
  let reported = { received: 0, lost: 0 };

  const say = (write: (source: number) => Buffer) => {
    if (source !== undefined) sendOn(track, write(source));
  };
  // Counts at delivery, not at arrival, so a picture packet held back behind a gap is not yet part
  // of the report.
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
      // A lost packet can damage later pictures too, since they build on earlier ones.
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
    // Only the picture waits for packets to be sent again. Late sound is useless.
    if (kind === 'picture') order(packet);
    else deliver(packet);
  });
  return {
    askForKeyFrame: () => {
      if (kind === 'picture') say((from) => keyFrameRequest(receiver, from));
    },
    report: () => {
      // The totals keep growing, so the last reported ones are subtracted: with 950 received and 2
      // lost before, 1000 and 3 now give 50 and 1.
      const recently = { received: received - reported.received, lost: lost - reported.lost };
      reported = { received, lost };
      say((from) => receiverReport(receiver, from, { highestSequenceNumber, lost, recently }));
    },
  };
};

/** The incoming streams of one connection. Their sender gets a report every second. */
export const createIncoming = (listeners: Listeners) => {
  const lines: ReturnType<typeof createIncomingLine>[] = [];
  const reports = setInterval(() => {
    for (const line of lines) line.report();
  }, REPORT_EVERY_MS);
  return {
    add: (track: Track) => {
      lines.push(createIncomingLine(track, listeners));
    },
    askForKeyFrame: () => {
      for (const line of lines) line.askForKeyFrame();
    },
    // Stops the reports only; the tracks are not closed here.
    end: () => clearInterval(reports),
  };
};
