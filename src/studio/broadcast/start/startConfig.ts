/*
 * Turns the production in the store into what a start sends and logs. `veroQuality` fixes the
 * quality for a live broadcast, and the request to the service, the encoder probe and the log line
 * build on such a quality. The functions are pure, so the same state and token give the same
 * request.
 */
import type { OwnerIngestRequest } from '../../../../bridge/broadcast/stream';
import type { StudioState } from '../../runtime';
import type { OutputQuality } from '../../scenes';
import { normalizeStreamQuality, presetSize } from '../qualityPresets';
import type { EncoderFormat, EncoderSupport } from './encoderProbe';

const LONGEST_TITLE = 100;

/**
 * The fields after the spread win over the normalized ones. The frame rate is held between 30 and
 * 60: 24 becomes 30, 120 becomes 60, and a value that is no number, or zero, becomes 30.
 */
export const veroQuality = (quality: OutputQuality): OutputQuality => ({
  ...normalizeStreamQuality(quality),
  fps: Math.min(60, Math.max(30, Number(quality.fps) || 30)),
  lowLatency: true,
  outputMode: 'Performance',
  encoder: quality.encoder || 'libx264',
});

/**
 * Quality counts the video bitrate in kbps, while the encoder config wants bits per second: 6000
 * becomes 6,000,000.
 */
export const encoderFormat = ({ resolution, orientation, videoBitrate, fps }: OutputQuality): EncoderFormat => ({
  ...presetSize(resolution, orientation),
  bitrate: videoBitrate * 1000,
  framerate: fps,
});

export const describeEncoder = ({ resolution, videoBitrate, audioBitrate }: OutputQuality, support: EncoderSupport) => {
  const encoderPath = support.supported ? 'webcodecs-h264' : 'ffmpeg-mjpeg-h264';
  const inputMode = support.supported ? 'webcodecs-h264' : 'preview-mjpeg';
  const webCodecs = support.supported ? 'true' : `false (${support.reason})`;
  return `[encoder] resolution=${resolution} videoBitrate=${videoBitrate}kbps audioBitrate=${audioBitrate}kbps webCodecsH264=${webCodecs} encoderPath=${encoderPath} inputMode=${inputMode}`;
};

export type Titled = Pick<StudioState, 'streamTitle' | 'system' | 'remoteProduction'>;
/** Without a title of its own, the broadcast of a scheduled webinar has the webinar's. */
export const sentTitle = ({ streamTitle, system, remoteProduction }: Titled): string => {
  // Both conditions must hold. An unscheduled webinar without a title of its own is sent with an
  // empty one, and a longer title is cut to 100 characters.
  const isScheduled = system === 'varbinar' && Boolean(remoteProduction?.webinar?.scheduledFor);
  return (streamTitle.trim() || (isScheduled && remoteProduction?.title?.trim()) || '').slice(0, LONGEST_TITLE);
};

/** The resolution does not tell: it is the same in both formats. */
export const isLandscape = ({ orientation }: OutputQuality): boolean => orientation !== 'portrait';

/** `state` is the production as it was when the operator pressed GO VERO. */
export const buildOwnerIngestRequest = (
  state: StudioState,
  token: string,
  isRecovery: boolean,
): OwnerIngestRequest => ({
  token,
  isRecovery,
  title: sentTitle(state),
  quality: veroQuality(state.quality),
  isLandscape: isLandscape(state.quality),
  destinations: state.destinations.filter(({ enabled }) => enabled),
  sourceType: state.screenShares.length > 0 ? 'screen' : 'camera',
  studioSystem: state.system === 'varbinar' ? 'varbinar' : 'varnelo',
});
