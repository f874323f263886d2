/*
 * Carries one program from its source to WebRTC viewers and RTMP destinations. Packets of a
 * browser's publisher go to the viewers and, through the intake, to forwarding; an encoder's
 * pieces go straight to forwarding. Both paths update `isLive` and `lastMediaAt`, from which a
 * timer tells when the source is lost. One publisher counts at a time, and a new one replaces it
 * while viewers and destinations stay. After `end`, a peer that was still being set up is closed
 * rather than added.
 */
import type { DestinationState, RtmpDestination } from './destination';
import { createForwarding, SILENCE } from './forwarding';
import { createIntake, type Intake } from './intake';
import type { Kind } from './peers';
import { createPublisher, type Publisher } from './publisher';
import type { SenderReport } from './rtcp';
import type { Piece } from './rtmp/flv';
import type { MediaPacket } from './rtp';
import { createViewer, type Viewer } from './viewer';

export type Forwards = { picture: boolean; sound: boolean | 'silence' };
export type BroadcastVideo = { width: number; height: number; frameRate: number; maxBitrateKbps: number };

/** An encoder that is asked more often sends nothing but key pictures. */
const KEY_FRAME_AT_MOST_EVERY_MS = 400;
const LOST_AFTER_MS = 20_000;

type Given = {
  video: BroadcastVideo;
  onStarted: () => void;
  onLost: () => void;
  onDestination: (destinationId: string, state: DestinationState) => void;
};

/** One program: its publisher, its viewers, and the addresses that it is forwarded to. */
export const createBroadcast = ({ video, onStarted, onLost, onDestination }: Given) => {
  let publisher: Publisher | undefined;
  const viewers = new Set<Viewer>();
  /** They stay connected, and get nothing more. */
  const forgotten = new Set<Viewer>();
  const reports = new Map<Kind, SenderReport>();
  let intake: Intake | undefined;
  let forwards: Forwards = { picture: true, sound: true };
  let isLive = false;
  let hasEnded = false;
  let lastMediaAt = 0;

  let lastAskedAt = Number.NEGATIVE_INFINITY;
  let asking: NodeJS.Timeout | undefined;
  // Joins requests made close together. If the last one went out at 1000 ms, one at 1100 waits 300
  // ms, and others until 1400 share its timer. The publisher is looked up when the timer fires, so
  // a replacement gets the request.
  const askForKeyFrame = () => {
    asking ??= setTimeout(
      () => {
        asking = undefined;
        lastAskedAt = performance.now();
        publisher?.askForKeyFrame();
      },
      Math.max(0, lastAskedAt + KEY_FRAME_AT_MOST_EVERY_MS - performance.now()),
    );
  };

  const forwarding = createForwarding({ video, onNeedsKeyFrame: askForKeyFrame, onState: onDestination });

  const watch = setInterval(() => {
    if (!isLive || performance.now() - lastMediaAt < LOST_AFTER_MS) return;
    // Turned off first, so a loss is reported once, and the next media reports a start again.
    isLive = false;
    onLost();
  }, 500);

  const interruptViewers = () => {
    for (const viewer of viewers) viewer.interrupt();
  };
  /** Closes the peer if the broadcast ended while its offer was answered. */
  const keep = <Peer extends Publisher | Viewer>(peer: Peer): Peer => {
    if (!hasEnded) return peer;
    peer.close();
    throw new Error('This broadcast has ended.');
  };

  const receive = (from: Publisher, kind: Kind, arrived: MediaPacket) => {
    lastMediaAt = performance.now();
    // Sound alone starts the program only when the publisher has no picture.
    if (!isLive && (kind === 'picture' || !from.hasPicture)) {
      isLive = true;
      onStarted();
    }
    // Comes after the time is noted, so media that is switched off still counts as arriving, and
    // the program is not called lost.
    if (!forwards[kind]) return;
    const packet = forwards[kind] === 'silence' ? { ...arrived, payload: SILENCE } : arrived;
    intake?.add(kind, packet);
    for (const viewer of viewers) if (!forgotten.has(viewer)) viewer.send(kind, packet);
  };

  return {
    /** For the stream of an encoder, which cannot be watched over WebRTC. */
    receive: (piece: Piece) => {
      lastMediaAt = performance.now();
      if (!isLive) {
        isLive = true;
        onStarted();
      }
      forwarding.piece(piece);
    },
    publish: async (offer: string, maxBitrateKbps = video.maxBitrateKbps): Promise<Publisher> => {
      const arriving: Publisher = keep(
        await createPublisher({
          offer,
          maxBitrateKbps,
          onPacket: (kind, packet) => {
            // A replaced publisher may still deliver packets, which must not mix with those of its
            // successor.
            if (publisher === arriving) receive(arriving, kind, packet);
          },
          onPictureLost: () => {
            if (publisher === arriving) intake?.losePicture();
          },
          onReport: (kind, report) => {
            if (publisher !== arriving) return;
            reports.set(kind, report);
            intake?.report(kind, report);
            for (const viewer of viewers) viewer.report(kind, report);
          },
        }),
      );
      publisher?.close();
      publisher = arriving;
      intake = createIntake({
        onPicture: forwarding.picture,
        onSound: forwarding.sound,
        onNeedsKeyFrame: askForKeyFrame,
      });
      // Otherwise a viewer who joins before the new publisher's first reports would be given the
      // old one's.
      reports.clear();
      interruptViewers();
      return arriving;
    },
    view: async (offer: string, onGone: () => void): Promise<Viewer> => {
      const { profile } = publisher ?? {};
      const viewer = keep(await createViewer({ offer, profile, onNeedsKeyFrame: askForKeyFrame, onGone }));
      // Reports go to the viewers known when they arrive, so a newcomer is given the latest of
      // each kind.
      for (const [kind, report] of reports) viewer.report(kind, report);
      viewers.add(viewer);
      return viewer;
    },
    setDestinations: (destinations: readonly RtmpDestination[]) => forwarding.setDestinations(destinations),
    setForwarding: (wanted: Forwards) => {
      const changesPicture = wanted.picture !== forwards.picture;
      forwards = wanted;
      interruptViewers();
      if (changesPicture) intake?.losePicture();
    },
    forgetViewers: () => {
      for (const viewer of viewers) forgotten.add(viewer);
    },
    leave: (one: Publisher | Viewer) => {
      // A former publisher that leaves must not remove its successor. Deleting a publisher from
      // the viewers does nothing.
      if (one === publisher) publisher = undefined;
      viewers.delete(one as Viewer);
      forgotten.delete(one as Viewer);
      one.close();
    },
    end: async () => {
      // Set before the first `await`, so that `keep` turns away a peer whose offer is still being
      // answered.
      hasEnded = true;
      clearInterval(watch);
      clearTimeout(asking);
      for (const peer of [publisher, ...viewers]) peer?.close();
      publisher = undefined;
      viewers.clear();
      await forwarding.end();
    },
  };
};
export type Broadcast = ReturnType<typeof createBroadcast>;
