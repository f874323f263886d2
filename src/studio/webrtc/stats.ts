/** One entry of a connection's statistics. Not every browser fills every field. */
export type StatsEntry = {
  id?: string;
  type?: string;
  timestamp?: number;
  kind?: string;
  mediaType?: string;
  mimeType?: string;
  codecId?: string;
  mediaSourceId?: string;
  channels?: number;
  clockRate?: number;
  sdpFmtpLine?: string;
  bytesSent?: number;
  packetsSent?: number;
  packetsLost?: number;
  /** In seconds, as the other end measures it. */
  roundTripTime?: number;
  /** For a candidate pair. */
  state?: string;
  nominated?: boolean;
  currentRoundTripTime?: number;
  bytesReceived?: number;
  packetsReceived?: number;
  /** Answers to the checks by which a connection verifies that the other end is there. */
  responsesReceived?: number;
  totalSamplesSent?: number;
  audioLevel?: number;
  /** For a media source: the frames that it has delivered. */
  frames?: number;
  framesEncoded?: number;
  keyFramesEncoded?: number;
  framesDecoded?: number;
  framesReceived?: number;
  framesPerSecond?: number;
  frameWidth?: number;
  frameHeight?: number;
  /** What the encoder may send now, in bits per second. The browser lowers it on a slow line. */
  targetBitrate?: number;
  qualityLimitationReason?: string;
  encoderImplementation?: string;
  powerEfficientEncoder?: boolean;
};

export const entriesOf = (report: RTCStatsReport): StatsEntry[] => [...report.values()];

export const isPositive = (value: number | undefined): value is number => Number.isFinite(value) && Number(value) > 0;

/** Sums a field over the received streams of this kind; `undefined` if none reports it. */
export const sumReceived = (
  entries: readonly StatsEntry[],
  kind: 'video' | 'audio',
  field: 'framesDecoded' | 'framesReceived' | 'bytesReceived' | 'packetsReceived',
): number | undefined => {
  const values = entries.flatMap((entry) =>
    entry.type === 'inbound-rtp' && (entry.kind ?? entry.mediaType) === kind ? (entry[field] ?? []) : [],
  );
  return values.length > 0 ? values.reduce((sum, value) => sum + value) : undefined;
};
