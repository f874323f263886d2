import type { StatePart } from '../runtime';

export type RecordingState = {
  recordingBytes: number;
  recordingStartedAt: number | null;
  /** The number of stopped recordings whose files are not finished yet. A long one takes minutes. */
  recordingsToSave: number;
  /** The file that was recorded last since Studio was opened. It may still be unfinished. */
  savedRecording: string;
  /** Whether a clip can be saved: of the last seconds, or of the end of the last broadcast. */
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
    savedRecording: '',
    replayAvailable: false,
    isReplayRunning: false,
  }),
};
