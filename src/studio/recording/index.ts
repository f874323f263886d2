export { createRecording } from './createRecording';
export { useRecordingMenuEntries } from './menuEntries';
export { RecordButton } from './RecordButton';
export { RecordingSurfaces } from './surfaces/RecordingSurfaces';
