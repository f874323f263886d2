/**
 * Asks the browser whether it could encode H.264 at a given size, bitrate and frame rate. One
 * format becomes a ladder of full encoder configs, which the probe tries in order until one is
 * supported. The result is either that config or a reason in words, so a caller can log it without
 * handling a missing encoder as an exception.
 */
export type EncoderFormat = { width: number; height: number; bitrate: number; framerate: number };
export type EncoderSupport = { supported: true; config: VideoEncoderConfig } | { supported: false; reason: string };

/**
 * The order is the preference, because the probe stops at the first match. The last entry repeats
 * the first codec without asking for hardware.
 */
const CANDIDATES = [
  { codec: 'avc1.42E01F', hardwareAcceleration: 'prefer-hardware' },
  { codec: 'avc1.42001F', hardwareAcceleration: 'prefer-hardware' },
  { codec: 'avc1.4D401F', hardwareAcceleration: 'prefer-hardware' },
  { codec: 'avc1.42E01F', hardwareAcceleration: 'no-preference' },
] as const;

const h264EncoderConfigLadder = (format: EncoderFormat): VideoEncoderConfig[] =>
  CANDIDATES.map((candidate) => ({
    ...format,
    ...candidate,
    latencyMode: 'realtime',
    bitrateMode: 'constant',
    avc: { format: 'avc' },
  }));

type Encoder = Pick<typeof VideoEncoder, 'isConfigSupported'>;

/** Whether the page could encode this picture itself. The broadcast does not need it; the log has it for support. */
export const probeWebCodecsH264 = async (
  format: EncoderFormat,
  encoder: Encoder | undefined = globalThis.VideoEncoder,
): Promise<EncoderSupport> => {
  if (!encoder?.isConfigSupported)
    return { supported: false, reason: 'WebCodecs VideoEncoder / isConfigSupported unavailable in this build' };
  const ladder = h264EncoderConfigLadder(format);
  for (const candidate of ladder) {
    // A rejected query counts as "not this one", so one config that the browser finds invalid does
    // not end the search.
    const answer = await encoder.isConfigSupported(candidate).catch(() => undefined);
    if (answer?.supported) return { supported: true, config: answer.config ?? candidate };
  }
  const reason = `no supported H.264 config among ${ladder.length} candidates (codec/bitrate-mode/hw variants)`;
  return { supported: false, reason };
};
