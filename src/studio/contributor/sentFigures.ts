/*
 * Works out the size and rates at which Studio sends to a production, and afterwards turns the
 * publisher's samples into figures for the session. The numbers that the media server asks for go
 * through `positive`, so that a missing or unusable one gives way to a default. Nothing is stored
 * here: the results depend on the arguments alone.
 */
import type { WhipIngest } from '../../../bridge/broadcast/stream';
import type { PublisherSample, SentSettings } from '../broadcast';
import type { ContributorMetrics } from '../runtime';
import type { OutputQuality } from '../scenes';
import type { StatsEntry } from '../webrtc';

const USUAL_KBPS = 4000;
const USUAL_SIZE = { width: 1280, height: 720 };
const SMALLEST = { width: 320, height: 180 };

/**
 * Zero, negative numbers, NaN and infinity count as not given, so that `??` can supply the default
 * after it.
 */
const positive = (value: number | undefined): number | undefined =>
  Number.isFinite(value) && Number(value) > 0 ? value : undefined;

/** The size and rates for sending to a production, as its media server asks for them. */
export const contributionSettings = (
  { video, audio }: Pick<WhipIngest, 'video' | 'audio'>,
  quality: Pick<OutputQuality, 'orientation' | 'fps'>,
): SentSettings => {
  // The server's sides are sorted by length and then laid out for the canvas. If it asks for 1080
  // by 1920 and the canvas is landscape, the result is 1920 by 1080.
  const sides = [
    Math.max(SMALLEST.width, positive(video?.width) ?? USUAL_SIZE.width),
    Math.max(SMALLEST.height, positive(video?.height) ?? USUAL_SIZE.height),
  ];
  const long = Math.max(...sides);
  const short = Math.min(...sides);
  const [width, height] = quality.orientation === 'portrait' ? [short, long] : [long, short];
  const allowed = positive(video?.maxBitrateKbps);
  // Up to 1280 by 720, the server's limit can only lower the usual rate: 2500 stays 2500, but 6000
  // becomes 4000. At 1920 by 1080, 6000 is used in full.
  const isLarge = width * height > USUAL_SIZE.width * USUAL_SIZE.height;
  return {
    width,
    height,
    fps: Math.min(60, Math.max(15, positive(video?.frameRate) ?? quality.fps ?? 30)),
    videoBitrate: Math.round(isLarge && allowed ? allowed : Math.min(allowed ?? USUAL_KBPS, USUAL_KBPS)),
    audioBitrate: positive(audio?.bitrateKbps) ?? 128,
    sampleRate: positive(audio?.sampleRate) ?? 48_000,
    channels: positive(audio?.channels) ?? 2,
    limitations: [],
  };
};

const count = (value: number | undefined): number => positive(value) ?? 0;
const sum = (entries: readonly StatsEntry[], field: 'packetsSent' | 'packetsLost'): number =>
  entries.reduce((total, entry) => total + count(entry[field]), 0);

/** The figures of the connection to the media server. */
export const linkFigures = (
  entries: readonly StatsEntry[],
): Pick<ContributorMetrics, 'rttMs' | 'packetLossPct' | 'audioLevel'> => {
  const of = (type: string, kind?: string) =>
    entries.filter((entry) => entry.type === type && (!kind || (entry.kind ?? entry.mediaType) === kind));
  const reports = of('remote-inbound-rtp', 'video');
  const ways = of('candidate-pair').filter(({ state }) => state === 'succeeded');
  const way = ways.find(({ nominated }) => nominated) ?? ways[0];
  // The connection in use comes first; the server's last video report is the substitute. Both are
  // in seconds, so 0.045 becomes 45 ms.
  const roundTrip = way?.currentRoundTripTime ?? reports.at(-1)?.roundTripTime;
  const sent = sum(of('outbound-rtp', 'video'), 'packetsSent');
  const lost = sum(reports, 'packetsLost');
  const level = of('media-source', 'audio')[0]?.audioLevel;
  // A figure that cannot be measured is left out, so that it is not mistaken for a real zero.
  return {
    ...(roundTrip !== undefined && { rttMs: Math.round(Math.max(0, roundTrip) * 1000) }),
    ...(sent + lost > 0 && { packetLossPct: (lost / (sent + lost)) * 100 }),
    ...(level !== undefined && { audioLevel: Math.min(1, Math.max(0, level)) }),
  };
};

export const contributorMetrics = ({ metrics, entries }: PublisherSample): ContributorMetrics => ({
  bitrateKbps: count(metrics.bitrateKbps) + count(metrics.audioBitrateKbps),
  fps: count(metrics.fps),
  width: count(metrics.frameWidth),
  height: count(metrics.frameHeight),
  ...linkFigures(entries),
});
