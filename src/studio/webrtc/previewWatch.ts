import { entriesOf, type StatsEntry, sumReceived } from './stats';

export type StallReason = 'connection-failed' | 'track-ended' | 'frames-stalled' | 'sound-stalled';

export type PreviewExpectations = {
  expectVideo?: () => boolean;
  /** Whether a picture should arrive even though there is no video track yet. */
  expectPictureToStart?: () => boolean;
  /**
   * The last connection was replaced because its picture stood still. On a weak line that helps nobody, and each new
   * connection interrupts the voice, so this one gives the picture more time.
   */
  hasStoodStill?: boolean;
  /** Without this, the sound is not watched. */
  expectSound?: () => boolean;
  /**
   * The last connection was replaced because it brought no sound. The sender may have none, so as long as this one brings
   * a picture, sound is expected only after it has begun.
   */
  hasBeenSilent?: boolean;
  /** The sender may be changing to a new connection, after which this one can stay without picture and sound. */
  isSentAnew?: () => boolean;
  /** Called once, when the first expected sound has arrived. */
  onHeard?: () => void;
  onVideoFlow?: (isFlowing: boolean) => void;
};

const FRAMES = { everyMs: 1000, stalledAfterMs: 8000, stalledAgainAfterMs: 60_000, leftAfterMs: 3000 };
const SOUND = { everyMs: 1000, stalledAfterMs: 3000, stalledAgainAfterMs: 10_000 };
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

/**
 * Reads the counters of a connection, because it stays up even if nothing arrives. Returns a function that stops this.
 */
export const watchPreview = ({ peer, videoTrack, onStall, ...expected }: Given): (() => void) => {
  const timers: ReturnType<typeof setInterval>[] = [];
  let isStopped = false;

  /** Skips a round while the previous read is still running. */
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

  const stalledAfterMs = videoTrack && expected.hasStoodStill ? FRAMES.stalledAgainAfterMs : FRAMES.stalledAfterMs;
  let frames = { count: 0, changedAt: performance.now() };
  every(FRAMES.everyMs, videoTrack, (entries) => {
    const progress = pickVideoFrameProgress(entries);
    const isOwed = videoTrack
      ? (expected.expectVideo?.() ?? progress !== undefined)
      : expected.expectPictureToStart?.();
    // While no picture is expected, restart the time, so that a camera that is turned on again gets all of it.
    if (!isOwed) frames.changedAt = performance.now();
    // The count also falls, when the server starts a new stream.
    if ((progress ?? 0) !== frames.count) frames = { count: progress ?? 0, changedAt: performance.now() };
    const mayBeLeft = videoTrack && expected.isSentAnew?.();
    if (performance.now() - frames.changedAt >= (mayBeLeft ? FRAMES.leftAfterMs : stalledAfterMs))
      onStall('frames-stalled');
  });

  const { expectSound, onHeard, onVideoFlow } = expected;
  if (expectSound) {
    let wasHeard = false;
    let received = { count: -1, changedAt: performance.now() };
    every(SOUND.everyMs, undefined, (entries) => {
      const sound = sumReceived(entries, 'audio', 'packetsReceived');
      if (sound && !wasHeard) onHeard?.();
      wasHeard ||= Boolean(sound);
      const mayHaveNone = expected.hasBeenSilent && !wasHeard && !expected.isSentAnew?.();
      // Then a picture that arrives shows that the connection works.
      const count = (mayHaveNone ? sumReceived(entries, 'video', 'packetsReceived') : sound) ?? received.count;
      if (!expectSound() || count !== received.count) received = { count, changedAt: performance.now() };
      const stalledAfterMs = mayHaveNone ? SOUND.stalledAgainAfterMs : SOUND.stalledAfterMs;
      if (performance.now() - received.changedAt >= stalledAfterMs) onStall('sound-stalled');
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
