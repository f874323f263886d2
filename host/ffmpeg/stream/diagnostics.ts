/*
 * Keeps the figures of the latest start and formats them as log lines. `begin` clears them and
 * sets the zero point, from which `reached` measures its times; `firstPicture` adds the encoder
 * found in the log. The counts of starts and fallbacks survive `begin`. A change replaces the
 * whole record, so one that `read` has returned stays as it was.
 */
import type { StreamDiagnostics } from '../../../bridge/broadcast/ffmpegStream';
import { isHardwareEncoder } from './encoderArguments';

const OF_ONE_START = {
  requestedEncoder: '',
  selectedEncoder: '',
  activeEncoder: '',
  encoderMode: '' as const,
  hardware: false,
  spawnDurationMs: 0,
  timeToFirstInputMs: 0,
  timeToFirstEncodedFrameMs: 0,
  lastStartupFailureReason: '',
};

const modeOf = (encoder: string) => {
  // Without its own case, a copied picture would count as software.
  if (encoder === 'copy') return 'copy';
  return isHardwareEncoder(encoder) ? 'hardware' : 'software';
};

/** Finds the encoder in FFmpeg's list of streams, or in the encoder's own messages. */
const activeEncoderIn = (lines: readonly string[]): string => {
  const text = lines.join('\n');
  // For example, `(rawvideo (native) -> h264 (h264_nvenc))` gives `h264_nvenc`.
  const [, mapped] = /->\s*h264\s*\((\w+)\)/i.exec(text) ?? [];
  const [, speaking] = /\[(h264_nvenc|h264_qsv|h264_amf|libx264)\s*@/i.exec(text) ?? [];
  // The list of streams has priority. The encoder's messages serve when that list names none.
  return mapped ?? speaking ?? '';
};

export const firstPictureLines = (known: StreamDiagnostics): string[] => {
  const { selectedEncoder, activeEncoder, encoderMode, hardware, encoderFallbackCount } = known;
  // For a copied picture there is no encoder in the log.
  const active = activeEncoder || selectedEncoder;
  return [
    `[ffmpeg:diag] encoder=${selectedEncoder} mode=${encoderMode} spawnMs=${known.spawnDurationMs} ` +
      `firstInputMs=${known.timeToFirstInputMs} firstFrameMs=${known.timeToFirstEncodedFrameMs} ` +
      `spawns=${known.totalSpawns} encFallbacks=${encoderFallbackCount}`,
    `[ffmpeg:encoder-diag] selected=${selectedEncoder} active=${active} ` +
      `activeMatchesSelected=${active === selectedEncoder} hardware=${hardware} fallbackCount=${encoderFallbackCount}`,
  ];
};

type Moment = 'spawnDurationMs' | 'timeToFirstInputMs' | 'timeToFirstEncodedFrameMs';

/** Records how the latest start went, and how many starts there were. */
export const createDiagnostics = (now: () => number) => {
  let beganAt = 0;
  let known: StreamDiagnostics = { ...OF_ONE_START, totalSpawns: 0, encoderFallbackCount: 0 };
  return {
    read: () => known,
    begin: (requestedEncoder: string, selectedEncoder: string) => {
      beganAt = now();
      const encoderMode = modeOf(selectedEncoder);
      // The order matters: the second spread clears the last start, while the two counts, which it
      // does not contain, come through from the first.
      known = {
        ...known,
        ...OF_ONE_START,
        requestedEncoder,
        selectedEncoder,
        encoderMode,
        hardware: encoderMode === 'hardware',
        totalSpawns: known.totalSpawns + 1,
      };
    },
    firstPicture: (lines: readonly string[]) => {
      known = { ...known, activeEncoder: activeEncoderIn(lines) };
    },
    reached: (moment: Moment) => {
      // With `begin` at 1000.2 and now at 1250.9, this records 251.
      known = { ...known, [moment]: Math.round(now() - beganAt) };
    },
    failed: (lastStartupFailureReason: string) => {
      // Stays until the next `begin` clears it.
      known = { ...known, lastStartupFailureReason };
    },
    fellBack: () => {
      known = { ...known, encoderFallbackCount: known.encoderFallbackCount + 1 };
    },
  };
};
export type Diagnostics = ReturnType<typeof createDiagnostics>;
