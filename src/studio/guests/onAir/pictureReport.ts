/*
 * Turns two readings of WebRTC statistics into one set of figures for the video being sent.
 * Counters are reported as growth between the readings, while frame rate, size, target bitrate,
 * loss and round trip come from the later reading alone. Without an outgoing video entry in both,
 * or if no time has passed, there is no report.
 */
import { outboundEntries } from '../../broadcast';
import type { StatsEntry } from '../../webrtc';

/** The counters start with the connection. */
type Sent = StatsEntry & {
  pliCount?: number;
  nackCount?: number;
  retransmittedBytesSent?: number;
  targetBitrate?: number;
};
type Heard = StatsEntry & { fractionLost?: number; roundTripTime?: number };

/** Figures for the service: how the audience's picture was sent since the previous reading. */
export const pictureReport = (before: readonly StatsEntry[], entries: readonly StatsEntry[]) => {
  const earlier: Sent | undefined = outboundEntries(before, 'video')[0];
  const now: Sent | undefined = outboundEntries(entries, 'video')[0];
  const heard = entries.find(({ type, kind }) => type === 'remote-inbound-rtp' && kind === 'video') as
    | Heard
    | undefined;
  const seconds = ((now?.timestamp ?? 0) - (earlier?.timestamp ?? 0)) / 1000;
  if (!earlier || !now || seconds <= 0) return undefined;
  // A counter that restarted with a new connection would give a negative difference, so growth
  // stops at 0.
  const grown = (field: 'bytesSent' | 'keyFramesEncoded' | 'pliCount' | 'nackCount' | 'retransmittedBytesSent') =>
    Math.max(0, (now[field] ?? 0) - (earlier[field] ?? 0));
  // Divides by the unrounded seconds: 250,000 bytes over 2 s give 1000 kbps.
  const kbps = (bytes: number) => Math.round((bytes * 8) / 1000 / seconds);
  return {
    seconds: Math.round(seconds),
    fps: Math.round(now.framesPerSecond ?? 0),
    width: now.frameWidth ?? 0,
    height: now.frameHeight ?? 0,
    kbps: kbps(grown('bytesSent')),
    targetKbps: Math.round((now.targetBitrate ?? 0) / 1000),
    keyFrames: grown('keyFramesEncoded'),
    plis: grown('pliCount'),
    nacks: grown('nackCount'),
    retransmittedKbps: kbps(grown('retransmittedBytesSent')),
    lossPct: Math.round((heard?.fractionLost ?? 0) * 1000) / 10,
    rttMs: heard?.roundTripTime === undefined ? null : Math.round(heard.roundTripTime * 1000),
    qualityLimitation: now.qualityLimitationReason ?? null,
    encoder: now.encoderImplementation ?? null,
    hardware: now.powerEfficientEncoder ?? null,
  };
};
