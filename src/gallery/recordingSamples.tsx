/*
 * Shows the recording page in the middle of a recording and the clips page with three replays.
 * Both take everything as props, so they need no runtime, only the floating window.
 */
import '../studio/recording/recording.css';
import { ClipsPage } from '../studio/recording/surfaces/ClipsPage';
import { RecordingPage } from '../studio/recording/surfaces/RecordingPage';
import { defaultQuality } from '../studio/scenes';
import { SurfaceFloat } from '../studio/workspace/surfaces/SurfaceFloat';

const nothing = () => {};

export const Recording = () => (
  <SurfaceFloat title="Recording" onClose={nothing}>
    <RecordingPage
      isSaving={false}
      quality={defaultQuality}
      folder="Videos/Harbour Nights"
      space={{ totalBytes: 500e9, freeBytes: 182e9 }}
      recordLocally
      isRecording
      isStarting={false}
      recordingBytes={464_000_000}
      onShowFile={nothing}
      onChangeFolder={nothing}
      onRecordLocally={nothing}
      onToggle={nothing}
    />
  </SurfaceFloat>
);

/**
 * The sizes shrink by 4.6 MB a row: 19, 14.4 and 9.8 MB. The clips run from newest to oldest.
 */
const clips = ['20:55:04', '20:41:37', '20:12:50'].map((time, index) => {
  // Windows allows no colons in file names, so 20:55:04 becomes 20-55-04 here, while `createdAt`
  // keeps the ISO form.
  const name = `VarNelo-replay-2025-03-01T${time.replaceAll(':', '-')}-120Z.mp4`;
  return { name, filePath: name, bytes: 19e6 - index * 4.6e6, createdAt: `2025-03-01T${time}Z` };
});

export const Clips = () => (
  <SurfaceFloat title="Clips" onClose={nothing}>
    <ClipsPage
      onStart={nothing}
      buffer="available"
      seconds={30}
      clips={clips}
      emptyText=""
      onPress={nothing}
      onSeconds={nothing}
      onReveal={nothing}
    />
  </SurfaceFloat>
);
