import type { DestinationState, RtmpDestination } from './destination';
import { createForwarding } from './forwarding';
import { createIntake } from './intake';
import type { Kind } from './peers';
import { createPublisher, type Publisher } from './publisher';
import type { SenderReport } from './rtcp';
import type { MediaPacket } from './rtp';
import { createViewer, type Viewer } from './viewer';

export type BroadcastVideo = { width: number; height: number; frameRate: number; maxBitrateKbps: number };

/** An encoder that is asked more often makes nothing but key pictures. */
const KEY_FRAME_AT_MOST_EVERY_MS = 400;
const LOST_AFTER_MS = 20_000;

type Given = {
  video: BroadcastVideo;
  onStarted: () => void;
  onLost: () => void;
  onDestination: (destinationId: string, state: DestinationState) => void;
};

/** One program: who sends it, who watches it, and where it is forwarded to. */
export const createBroadcast = ({ video, onStarted, onLost, onDestination }: Given) => {
  let publisher: Publisher | undefined;
  const viewers = new Set<Viewer>();
  let forwards = { picture: true, sound: true };
  let lastMediaAt: number | undefined;
  let reports = new Map<Kind, SenderReport>();

  let lastAskedAt = 0;
  let asking: NodeJS.Timeout | undefined;
  const askForKeyFrame = () => {
    asking ??= setTimeout(
      () => {
        asking = undefined;
        lastAskedAt = Date.now();
        publisher?.askForKeyFrame();
      },
      Math.max(0, lastAskedAt + KEY_FRAME_AT_MOST_EVERY_MS - Date.now()),
    );
  };

  const forwarding = createForwarding({ video, onNeedsKeyFrame: askForKeyFrame, onState: onDestination });

  const watch = setInterval(() => {
    if (lastMediaAt === undefined || Date.now() - lastMediaAt < LOST_AFTER_MS) return;
    lastMediaAt = undefined;
    onLost();
  }, 500);

  const interruptViewers = () => {
    for (const viewer of viewers) viewer.interrupt();
  };

  return {
    publish: async (offer: string): Promise<Publisher> => {
      const intake = createIntake({
        onPicture: forwarding.picture,
        onSound: forwarding.sound,
        onNeedsKeyFrame: askForKeyFrame,
      });
      const onPacket = (kind: Kind, packet: MediaPacket) => {
        if (publisher !== arriving) return;
        if (lastMediaAt === undefined) onStarted();
        lastMediaAt = Date.now();
        if (!forwards[kind]) return;
        intake.add(kind, packet);
        for (const viewer of viewers) viewer.send(kind, packet);
      };
      const onReport = (kind: Kind, report: SenderReport) => {
        if (publisher !== arriving) return;
        reports.set(kind, report);
        intake.report(kind, report);
        for (const viewer of viewers) viewer.report(kind, report);
      };
      const arriving = await createPublisher({
        offer,
        maxBitrateKbps: video.maxBitrateKbps,
        onPacket,
        onReport,
        onPictureLost: intake.losePicture,
      });
      const replaced = publisher;
      publisher = arriving;
      reports = new Map();
      interruptViewers();
      replaced?.close();
      return arriving;
    },
    view: async (offer: string, onGone: () => void): Promise<Viewer> => {
      const viewer: Viewer = await createViewer({
        offer,
        profile: publisher?.profile,
        onNeedsKeyFrame: askForKeyFrame,
        onGone,
      });
      for (const [kind, report] of reports) viewer.report(kind, report);
      viewers.add(viewer);
      return viewer;
    },
    setDestinations: (destinations: readonly RtmpDestination[]) => forwarding.setDestinations(destinations),
    setForwarding: (wanted: { picture: boolean; sound: boolean }) => {
      forwards = wanted;
      interruptViewers();
      askForKeyFrame();
    },
    leave: (one: Publisher | Viewer) => {
      if (one === publisher) publisher = undefined;
      viewers.delete(one as Viewer);
      one.close();
    },
    end: async () => {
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
