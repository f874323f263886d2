import type { StartRefusalCode } from '../../bridge/broadcast/stream';

const REFUSALS: Record<StartRefusalCode, string> = {
  STREAM_ALREADY_ACTIVE: 'A live stream is already active.',
  STREAM_START_IN_PROGRESS: 'A live stream is already starting.',
};

type Start = { streamId?: string };
type PowerSave = { start: () => void; stop: () => void };

/**
 * Allows one broadcast at a time, whichever page asks, and keeps the computer awake for it. The lock belongs to one
 * start. A late answer or end of an earlier start does not release it.
 */
export const createStartLock = (powerSave: PowerSave) => {
  let holder: Start | undefined;

  const releaseLock = () => {
    holder = undefined;
    powerSave.stop();
  };

  return {
    acquireStart: () => {
      if (holder) {
        const code: StartRefusalCode = holder.streamId ? 'STREAM_ALREADY_ACTIVE' : 'STREAM_START_IN_PROGRESS';
        return { ok: false as const, code, message: REFUSALS[code] };
      }
      const start: Start = {};
      holder = start;
      return {
        ok: true as const,
        markActive: (streamId: string) => {
          start.streamId = streamId;
          if (holder === start) powerSave.start();
        },
        release: () => {
          if (holder === start) releaseLock();
        },
      };
    },
    releaseLock,
    releaseFor: (streamId: string) => {
      if (holder?.streamId === streamId) releaseLock();
    },
  };
};
export type StartLock = ReturnType<typeof createStartLock>;
