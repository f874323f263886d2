import type { StatePart } from '../runtime';

export type RecordingState = {
  recordingBytes: number;
  recordingStartedAt: number | null;
  replayAvailable: boolean;
};

declare module '../runtime/state' {
  interface StudioState extends RecordingState {}
}

export const recordingPart: StatePart<RecordingState> = {
  initial: () => ({ recordingBytes: 0, recordingStartedAt: null, replayAvailable: false }),
};
