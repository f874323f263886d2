/*
 * Turns the raw statistics of a connection into totals, rates and a line for the log. Outgoing
 * entries are first told apart as picture or sound, then added up. The totals are running
 * counters, so a rate needs two readings, the earlier one first. Nothing is remembered here: the
 * caller keeps the earlier reading.
 */
import type { StatsEntry } from '../../webrtc';

const KINDS = ['video', 'audio'];
/**
 * Readings closer together than this count as this far apart, so a tiny or zero span cannot blow
 * up the rates.
 */
const SHORTEST_SPAN_SECONDS = 0.2;

/**
 * A missing or unreadable counter adds 0, which keeps NaN out of the sums.
 */
const count = (value: number | undefined): number => Number(value) || 0;

/**
 * Takes the first field that holds a known kind. A codec entry may have only its MIME type:
 * "Audio/opus" gives "audio".
 */
const ownKind = (entry: StatsEntry | undefined) =>
  [entry?.kind, entry?.mediaType, entry?.mimeType?.toLowerCase().split('/')[0]].find((kind = '') =>
    KINDS.includes(kind),
  );

/** Not every browser names the kind of an outgoing stream. If not, its codec, source or counters show it. */
const kindOf = (entry: StatsEntry, entries: readonly StatsEntry[]): string | undefined => {
  const kindNamed = (id: string | undefined) => (id ? ownKind(entries.find((other) => other.id === id)) : undefined);
  const told = ownKind(entry) ?? kindNamed(entry.codecId) ?? kindNamed(entry.mediaSourceId);
  if (told) return told;
  // Compared with undefined because a counter of 0 also shows the kind, before the first frame is
  // encoded.
  if ((entry.framesEncoded ?? entry.frameWidth) !== undefined) return 'video';
  // An entry that shows nothing gets no kind, and its bytes are in neither total.
  return (entry.totalSamplesSent ?? entry.audioLevel) !== undefined ? 'audio' : undefined;
};

export const outboundEntries = (entries: readonly StatsEntry[], kind: 'video' | 'audio'): StatsEntry[] =>
  entries.filter((entry) => entry.type === 'outbound-rtp' && kindOf(entry, entries) === kind);

export const summarizeOutboundStats = (entries: readonly StatsEntry[]) => {
  const sum = (values: (number | undefined)[]) => values.reduce<number>((total, value) => total + count(value), 0);
  // With several outgoing pictures, bytes and frames are added up and the highest frame rate
  // counts. Size, encoder and limit each come from the last entry that names one.
  const pictures = outboundEntries(entries, 'video');
  const videoBytesSent = sum(pictures.map(({ bytesSent }) => bytesSent));
  const audioBytesSent = sum(outboundEntries(entries, 'audio').map(({ bytesSent }) => bytesSent));
  return {
    bytesSent: videoBytesSent + audioBytesSent,
    videoBytesSent,
    audioBytesSent,
    /** Grows while anything arrives from the other end. */
    signsOfLife: sum(
      entries
        .filter(({ type }) => type === 'candidate-pair')
        .flatMap((pair) => [pair.bytesReceived, pair.responsesReceived]),
    ),
    framesEncoded: sum(pictures.map(({ framesEncoded }) => framesEncoded)),
    framesPerSecond: Math.max(0, ...pictures.map(({ framesPerSecond }) => count(framesPerSecond))),
    frameWidth: pictures.findLast(({ frameWidth }) => frameWidth)?.frameWidth,
    frameHeight: pictures.findLast(({ frameHeight }) => frameHeight)?.frameHeight,
    encoder: pictures.findLast((entry) => entry.encoderImplementation)?.encoderImplementation,
    qualityLimitationReason: pictures.findLast((entry) => entry.qualityLimitationReason)?.qualityLimitationReason,
  };
};
type OutboundStatsSummary = ReturnType<typeof summarizeOutboundStats>;

export const ratesBetween = (before: OutboundStatsSummary, now: OutboundStatsSummary, spanMs: number) => {
  const seconds = Math.max(SHORTEST_SPAN_SECONDS, spanMs / 1000);
  // A counter that starts again from a lower value gives 0, not a negative rate. For example,
  // 1,200,000 more video bytes in 2000 ms are 9600 kilobits, or 4800 kbps.
  const perSecond = (grown: number) => Math.max(0, Math.round(grown / seconds));
  return {
    fps: now.framesPerSecond || perSecond(now.framesEncoded - before.framesEncoded),
    bitrateKbps: perSecond(((now.videoBytesSent - before.videoBytesSent) * 8) / 1000),
    audioBitrateKbps: perSecond(((now.audioBytesSent - before.audioBytesSent) * 8) / 1000),
  };
};

/** Describes for the log how the picture was sent between two readings. */
export const describeSentPicture = (before: StatsEntry, now: StatsEntry): string | undefined => {
  const grown = (field: 'timestamp' | 'framesEncoded' | 'bytesSent' | 'keyFramesEncoded') =>
    count(now[field]) - count(before[field]);
  const seconds = grown('timestamp') / 1000;
  // Without time between the readings there is nothing to divide by, and so no line.
  if (seconds <= 0) return undefined;
  const { frameHeight = 0, qualityLimitationReason = 'none', encoderImplementation = 'unknown' } = now;
  // The template turns the flag into text, so a browser that leaves it out finds the key
  // "undefined".
  const encoderKind = { true: 'hardware', false: 'software', undefined: 'unknown' }[`${now.powerEfficientEncoder}`];
  return [
    `${Math.round(grown('framesEncoded') / seconds)} fps`,
    `${frameHeight}p`,
    `${Math.round((grown('bytesSent') * 8) / 1000 / seconds)} kbps`,
    `${grown('keyFramesEncoded')} key frames in ${Math.round(seconds)} s`,
    `limited by ${qualityLimitationReason}`,
    `encoder ${encoderImplementation} (${encoderKind})`,
  ].join(', ');
};
