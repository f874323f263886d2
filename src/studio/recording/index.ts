export { createRecording, useRecording } from './createRecording';
export { REPLAY_LENGTHS, readReplaySeconds, writeReplaySeconds } from './fragments';
export { useRecordingMenuEntries } from './menuEntries';
export { phaseOf, RecordButton } from './RecordButton';
export { recordingPart } from './state';
export { Clips, Recording } from './surfaces/RecordingSurfaces';
