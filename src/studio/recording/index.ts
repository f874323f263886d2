export { createRecording } from './createRecording';
export { useRecordingMenuEntries } from './menuEntries';
export { RecordButton } from './RecordButton';
export { Clips, Recording } from './surfaces/RecordingSurfaces';
