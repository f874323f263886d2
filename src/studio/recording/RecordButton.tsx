import './recording.css';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Button, Clock, ElapsedClock, Lamp } from '../../ui';
import { useStudio, useStudioActions } from '../runtime';

const LABELS = {
  recording: 'Stop local recording',
  armed: 'Cancel armed local recording',
  idle: 'Start local recording',
};

/** REC in the top bar: starts, stops, or cancels a recording that waits for the broadcast. */
export const RecordButton = () => {
  const phase = useStudio(({ isRecordingLocal, recordLocally }) => {
    if (isRecordingLocal) return 'recording';
    return recordLocally ? 'armed' : 'idle';
  });
  const startedAt = useStudio((state) => state.recordingStartedAt);
  const { toggleLocalRecording } = useStudioActions();
  if (!readStudioCapabilities().localRecording) return null;

  return (
    <Button
      kind="quiet"
      className="rec"
      aria-pressed={phase !== 'idle'}
      aria-label={LABELS[phase]}
      onClick={toggleLocalRecording}
    >
      <Lamp isOn={phase === 'recording'} />
      <Clock legend="REC" isSmall isAtRest={phase === 'idle'}>
        {phase === 'armed' ? 'ARMED' : <ElapsedClock since={startedAt} />}
      </Clock>
    </Button>
  );
};
