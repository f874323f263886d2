import type { StreamDiagnostics } from '../../../bridge/ffmpegStream';
import { isHardwareEncoder } from './encoderArguments';

const OF_ONE_START = {
  ...{ requestedEncoder: '', selectedEncoder: '', encoderMode: '' as const, hardware: false },
  ...{ spawnDurationMs: 0, timeToFirstInputMs: 0, timeToFirstEncodedFrameMs: 0, lastStartupFailureReason: '' },
};

const modeOf = (encoder: string) => {
  if (encoder === 'copy') return 'copy';
  return isHardwareEncoder(encoder) ? 'hardware' : 'software';
};

type Moment = 'spawnDurationMs' | 'timeToFirstInputMs' | 'timeToFirstEncodedFrameMs';

/** How the newest start went, and how many there were. */
export const createDiagnostics = (now: () => number) => {
  let beganAt = 0;
  let known: StreamDiagnostics = { ...OF_ONE_START, totalSpawns: 0, encoderFallbackCount: 0 };
  return {
    read: () => known,
    begin: (requestedEncoder: string, selectedEncoder: string) => {
      beganAt = now();
      const encoderMode = modeOf(selectedEncoder);
      known = {
        ...{ ...known, ...OF_ONE_START, requestedEncoder, selectedEncoder, encoderMode },
        ...{ hardware: encoderMode === 'hardware', totalSpawns: known.totalSpawns + 1 },
      };
    },
    reached: (moment: Moment) => {
      known = { ...known, [moment]: Math.round(now() - beganAt) };
    },
    failed: (lastStartupFailureReason: string) => {
      known = { ...known, lastStartupFailureReason };
    },
    fellBack: () => {
      known = { ...known, encoderFallbackCount: known.encoderFallbackCount + 1 };
    },
  };
};
export type Diagnostics = ReturnType<typeof createDiagnostics>;
