import './recording.css';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Button, Clock, ElapsedClock, Lamp } from '../../ui';
import { useStudio } from '../runtime';
import { useRecording } from './createRecording';
import { isRecordingArmed } from './localRecording';

const LABELS = {
  starting: 'Recording is starting',
  recording: 'Stop local recording',
  armed: 'Start local recording',
  idle: 'Start local recording',
};

const WAITING: { [phase: string]: string } = { starting: 'STARTING', armed: 'ARMED' };

/** REC in the top bar: starts or stops a recording, also while one waits for the broadcast. */
export const RecordButton = () => {
  const phase = useStudio((state) => {
    if (state.isRecordingLocal) return state.recordingStartedAt === null ? 'starting' : 'recording';
    return isRecordingArmed(state) ? 'armed' : 'idle';
  });
  const startedAt = useStudio((state) => state.recordingStartedAt);
  const { toggleLocalRecording } = useRecording().actions;
  if (!readStudioCapabilities().localRecording) return null;

  return (
    <Button
      kind="quiet"
      className="rec"
      data-press-once
      aria-busy={phase === 'starting' || undefined}
      aria-label={LABELS[phase]}
      onClick={toggleLocalRecording}
    >
      <Lamp isOn={phase === 'recording'} />
      <Clock legend="REC" isSmall isAtRest={phase === 'idle'}>
        {WAITING[phase] ?? <ElapsedClock since={startedAt} />}
      </Clock>
    </Button>
  );
};
