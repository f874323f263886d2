export { createRecording } from './createRecording';
export { REPLAY_LENGTHS, readReplaySeconds, writeReplaySeconds } from './fragments';
export { useRecordingMenuEntries } from './menuEntries';
export { RecordButton } from './RecordButton';
export { Clips, Recording } from './surfaces/RecordingSurfaces';
