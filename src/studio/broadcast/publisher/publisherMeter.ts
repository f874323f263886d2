import { messageOf } from '../../../../bridge/reading';
import { formatElapsed } from '../../../ui';
import type { StreamMetrics } from '../../program';
import {
  describeAudioNegotiation,
  entriesOf,
  readOpusAnswerParams,
  readOutboundAudioCodec,
  type StatsEntry,
  type WhipPublication,
} from '../../webrtc';
import type { SentSettings } from './ingestSettings';
import { describeSentPicture, outboundEntries, ratesBetween, summarizeOutboundStats } from './outboundStats';
import { isLineSlow } from './slowLine';

const READ_EVERY_MS = 1000;
const READS_PER_SAMPLE = 2;
const READS_PER_LOG_LINE = 60;
/** A new limit of the quality is logged after ten reads: it may change every second. */
const READS_PER_LOOK = 10;

export type PublisherSample = {
  metrics: StreamMetrics;
  /** All statistics of the connection. */
  entries: readonly StatsEntry[];
  /** Grows only while frames really leave this computer. */
  framesOut: number;
  /**
   * Whether the server has answered since the last sample. The connection itself notices a lost server after six
   * seconds or more.
   */
  isAnswered: boolean;
  isFlowing: boolean;
};

type Given = {
  publication: Pick<WhipPublication, 'peer' | 'getStats'>;
  settings: SentSettings;
  onPictureSent: (entry: StatsEntry) => void;
  onSample: (sample: PublisherSample) => void;
  addLog: (line: string) => void;
};

/** Measures what a publication sends. Returns the function that stops it. */
export const startPublisherMeter = ({ publication, settings, onPictureSent, onSample, addLog }: Given) => {
  const { peer } = publication;
  const startedAt = performance.now();
  let previous = { at: startedAt, summary: summarizeOutboundStats([]) };
  let loggedPicture: StatsEntry | undefined;
  /** Frames from before the connection was ready do not count as dropped. */
  let unsentAtStart: number | undefined;
  let framesOut = 0;
  let drop = 0;
  /** At the time when frames were last dropped. */
  let isLineTooSlow = false;
  let reads = 0;
  let isStopped = false;

  const sample = (entries: StatsEntry[]) => {
    const now = performance.now();
    const summary = summarizeOutboundStats(entries);
    const rates = ratesBetween(previous.summary, summary, now - previous.at);
    // A browser also counts frames for a server that no longer answers.
    const isConnected = peer.connectionState === 'connected';
    const pictureLeft = isConnected && summary.videoBytesSent > previous.summary.videoBytesSent;
    if (pictureLeft) framesOut += summary.framesEncoded - previous.summary.framesEncoded;
    const isAnswered = summary.signsOfLife !== previous.summary.signsOfLife;
    previous = { at: now, summary };

    // What should have left by the clock: a busy computer does not even offer all frames.
    const unsent = Math.floor(((now - startedAt) * settings.fps) / 1000) - framesOut;
    if (pictureLeft) unsentAtStart ??= unsent;
    // Usually one frame is inside the encoder at this moment, and is not dropped.
    const dropNow = Math.max(drop, unsent - (unsentAtStart ?? unsent) - 1);
    if (dropNow > drop)
      isLineTooSlow = outboundEntries(entries, 'video').some((sent) => isLineSlow(sent, settings.videoBitrate));
    drop = dropNow;
    const metrics: StreamMetrics = {
      ...(isConnected ? rates : { fps: 0, bitrateKbps: 0, audioBitrateKbps: 0 }),
      targetVideoBitrateKbps: settings.videoBitrate,
      targetAudioBitrateKbps: settings.audioBitrate,
      targetFps: settings.fps,
      frameWidth: summary.frameWidth ?? settings.width,
      frameHeight: summary.frameHeight ?? settings.height,
      qualityLimitationReason: summary.qualityLimitationReason,
      effectiveQualityLimitations: settings.limitations,
      encoder: summary.encoder,
      time: formatElapsed(now - startedAt),
      updatedAt: Date.now(),
      frame: framesOut + drop,
      drop,
      isLineTooSlow,
      sizeKiB: Math.round(summary.bytesSent / 1024),
    };
    onSample({
      metrics,
      entries,
      framesOut,
      isAnswered,
      isFlowing: isConnected && rates.bitrateKbps + rates.audioBitrateKbps > 0,
    });
  };

  const logSound = (entries: StatsEntry[]) => {
    const answer = readOpusAnswerParams(peer.remoteDescription?.sdp ?? '');
    const negotiation = describeAudioNegotiation(answer, readOutboundAudioCodec(entries));
    addLog(`[publisher] audio: ${negotiation} (setting ${settings.audioBitrate} kbps)`);
  };
  const logPicture = (picture: StatsEntry) => {
    const line = loggedPicture && describeSentPicture(loggedPicture, picture);
    if (line) addLog(`[webrtc] live sent: ${line}`);
    loggedPicture = picture;
  };

  const read = async () => {
    const entries = entriesOf(await publication.getStats());
    if (isStopped) return;
    reads += 1;
    const [picture] = outboundEntries(entries, 'video');
    if (picture) onPictureSent(picture);
    const isHeldOtherwise = picture?.qualityLimitationReason !== loggedPicture?.qualityLimitationReason;
    if (picture && reads % (isHeldOtherwise ? READS_PER_LOOK : READS_PER_LOG_LINE) === 1) logPicture(picture);
    if (reads === READS_PER_SAMPLE) logSound(entries);
    if (reads % READS_PER_SAMPLE === 0) sample(entries);
  };
  const timer = setInterval(
    () => read().catch((failure) => addLog(`[webrtc] stats read failed: ${messageOf(failure)}`)),
    READ_EVERY_MS,
  );
  return () => {
    isStopped = true;
    clearInterval(timer);
  };
};
