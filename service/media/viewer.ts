/*
 * Connects one viewer and passes the publisher's packets and clock reports on to it. The offer is
 * narrowed, then answered; on the way an outgoing line is made for each medium, and later calls
 * reach the lines of their kind.
 */
import { narrowOffer } from './descriptions';
import { createOutgoingLine, type OutgoingLine } from './outgoing';
import { answerOffer, type Kind } from './peers';
import type { SenderReport } from './rtcp';
import type { MediaPacket } from './rtp';

type Given = {
  offer: string;
  /** The H.264 profile of the arriving picture. */
  profile: string | undefined;
  onNeedsKeyFrame: () => void;
  onGone: () => void;
};

/** The connection of one viewer. It gets the publisher's packets, and the publisher's clock with them. */
export const createViewer = async ({ offer, profile, onNeedsKeyFrame, onGone }: Given) => {
  const { description, media } = narrowOffer(offer, 'recvonly', profile);
  // Until the callback below fills this, packets and reports are dropped without an error.
  let lines: OutgoingLine[] = [];
  const { peer, answer } = await answerOffer(description, (leaving) => {
    lines = media.map((offered) => createOutgoingLine(leaving, offered, onNeedsKeyFrame));
    leaving.onStateChange((state) => {
      // A viewer who joins midway cannot decode pictures that build on earlier ones, so a key
      // frame is requested.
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
