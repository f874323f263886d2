import type { StatePart } from '../runtime';

export type RecordingState = {
  recordingBytes: number;
  recordingStartedAt: number | null;
  /** Stopped, and not finished yet: a long one takes minutes. */
  recordingsToSave: number;
  /** There is something to save: the last seconds, or once the buffer has stopped, what it held then. */
  replayAvailable: boolean;
  isReplayRunning: boolean;
};

declare module '../runtime/state' {
  interface StudioState extends RecordingState {}
}

export const recordingPart: StatePart<RecordingState> = {
  initial: () => ({
    recordingBytes: 0,
    recordingStartedAt: null,
    recordingsToSave: 0,
    replayAvailable: false,
    isReplayRunning: false,
  }),
};
