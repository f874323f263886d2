/*
 * Caps what a WebRTC sender may use and narrows a codec list to one H.264 profile. The two
 * functions share no state. The first reads the sender's parameters, spreads the same limits over
 * each encoding and writes them back; the second returns the given list itself when no H.264 entry
 * qualifies.
 */
import { isPositive } from './stats';

const LOWEST_BITRATES = { audio: 32_000, video: 150_000 };

type EncodingLimits = {
  maxBitrateKbps?: number;
  maxFramerate?: number;
  degradationPreference?: RTCDegradationPreference;
  disableDtx?: boolean;
};

export const applySenderEncodingLimits = async (sender: RTCRtpSender, limits: EncodingLimits): Promise<void> => {
  if (!sender.track) return;
  const { maxBitrateKbps, maxFramerate, disableDtx, degradationPreference = 'maintain-framerate' } = limits;
  const isVideo = sender.track.kind === 'video';
  // A limit that is not given adds no key, so the encoding keeps its own value. For video, 100
  // kbps becomes 100,000 and is raised to 150,000.
  const limited = {
    ...(isPositive(maxBitrateKbps) && {
      maxBitrate: Math.max(LOWEST_BITRATES[isVideo ? 'video' : 'audio'], Math.round(maxBitrateKbps * 1000)),
    }),
    ...(isVideo && maxFramerate && { maxFramerate: Math.min(60, Math.max(1, maxFramerate)) }),
    ...(!isVideo && disableDtx && { dtx: 'disabled' }),
  };
  // `setParameters` accepts only what the latest `getParameters` returned, so read just before
  // writing.
  const parameters = sender.getParameters();
  const encodings = parameters.encodings?.length ? parameters.encodings : [{ active: true }];
  await sender.setParameters({
    ...parameters,
    encodings: encodings.map((encoding) => ({ ...encoding, ...limited })),
    ...(isVideo && { degradationPreference }),
  });
};

/** Puts the H.264 profile that every hardware encoder supports first, and leaves out the other profiles. */
export const preferBaselineH264Codecs = (codecs: RTCRtpCodec[]): RTCRtpCodec[] => {
  const isH264 = ({ mimeType }: RTCRtpCodec) => /h264/i.test(mimeType);
  const preferred = codecs
    .filter(isH264)
    .filter(({ sdpFmtpLine = '' }) => /profile-level-id=42001f/i.test(sdpFmtpLine))
    .filter(({ sdpFmtpLine = '' }) => /packetization-mode=1/i.test(sdpFmtpLine));
  return preferred.length > 0 ? [...preferred, ...codecs.filter((codec) => !isH264(codec))] : codecs;
};
