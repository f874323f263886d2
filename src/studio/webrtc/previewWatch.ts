import { entriesOf, type StatsEntry, sumReceived } from './stats';

export type StallReason = 'connection-failed' | 'track-ended' | 'frames-stalled' | 'sound-stalled';

export type PreviewExpectations = {
  expectVideo?: () => boolean;
  /** A picture is owed although no track has brought one. */
  expectPictureToStart?: () => boolean;
  /** Without it the sound is not watched. */
  expectSound?: () => boolean;
  /** Called once, when the first of the expected sound has arrived. */
  onHeard?: () => void;
  onVideoFlow?: (isFlowing: boolean) => void;
};

const FRAMES = { everyMs: 2000, stalledAfterMs: 8000 };
const SOUND = { everyMs: 1000, stalledAfterMs: 3000 };
const FLOW = { everyMs: 250, stoppedAfterMs: 900 };

const pickVideoFrameProgress = (entries: readonly StatsEntry[]): number | undefined =>
  sumReceived(entries, 'video', 'framesDecoded') ??
  sumReceived(entries, 'video', 'framesReceived') ??
  sumReceived(entries, 'video', 'bytesReceived');

type Given = PreviewExpectations & {
  peer: Pick<RTCPeerConnection, 'getStats'>;
  videoTrack: MediaStreamTrack | undefined;
  onStall: (reason: StallReason) => void;
};

/** A connection stays up while nothing arrives on it: only its counters tell. Gives the function that ends the watch. */
export const watchPreview = ({ peer, videoTrack, onStall, ...expected }: Given): (() => void) => {
  const timers: ReturnType<typeof setInterval>[] = [];
  let isStopped = false;

  /** A slow read makes rounds fall out, not pile up. */
  const every = (everyMs: number, track: MediaStreamTrack | undefined, check: (entries: StatsEntry[]) => void) => {
    let isReading = false;
    const round = async () => {
      if (isReading) return;
      isReading = true;
      const report = await peer.getStats(track).catch(() => undefined);
      isReading = false;
      if (report && !isStopped) check(entriesOf(report));
    };
    timers.push(setInterval(round, everyMs));
  };

  let frames = { count: 0, changedAt: performance.now() };
  every(FRAMES.everyMs, videoTrack, (entries) => {
    const progress = pickVideoFrameProgress(entries);
    const isOwed = videoTrack
      ? (expected.expectVideo?.() ?? progress !== undefined)
      : expected.expectPictureToStart?.();
    // A camera that is turned on again has as long for its next picture as a new one for its first.
    if (!isOwed) frames.changedAt = performance.now();
    // A count that falls is a new stream at the server.
    if ((progress ?? 0) !== frames.count) frames = { count: progress ?? 0, changedAt: performance.now() };
    if (performance.now() - frames.changedAt >= FRAMES.stalledAfterMs) onStall('frames-stalled');
  });

  const { expectSound, onHeard, onVideoFlow } = expected;
  if (expectSound) {
    let packets: number | undefined;
    let heardAt = performance.now();
    every(SOUND.everyMs, undefined, (entries) => {
      const count = sumReceived(entries, 'audio', 'packetsReceived');
      if (count && !packets) onHeard?.();
      if (!expectSound() || (count !== undefined && count > (packets ?? -1))) heardAt = performance.now();
      packets = count ?? packets;
      if (performance.now() - heardAt >= SOUND.stalledAfterMs) onStall('sound-stalled');
    });
  }

  if (onVideoFlow) {
    let known: number | undefined;
    let changedAt = Number.NEGATIVE_INFINITY;
    let wasFlowing: boolean | undefined;
    every(FLOW.everyMs, videoTrack, (entries) => {
      const before = known;
      known = pickVideoFrameProgress(entries) ?? known;
      if (before === undefined) return;
      if (known !== before) changedAt = performance.now();
      const isFlowing = performance.now() - changedAt < FLOW.stoppedAfterMs;
      if (isFlowing !== wasFlowing) onVideoFlow(isFlowing);
      wasFlowing = isFlowing;
    });
  }

  return () => {
    isStopped = true;
    for (const timer of timers) clearInterval(timer);
  };
};
