import './recording.css';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Button, Clock, ElapsedClock, Lamp } from '../../ui';
import { type StudioState, useStudio } from '../runtime';
import { useRecording } from './createRecording';
import { isRecordingArmed } from './localRecording';

const LABELS = {
  starting: 'Recording is starting',
  recording: 'Stop local recording',
  armed: 'Start local recording',
  saving: 'Start local recording',
  idle: 'Start local recording',
};

const WAITING: { [phase: string]: string } = { starting: 'STARTING', armed: 'ARMED', saving: 'SAVING' };

export const phaseOf = (state: StudioState): keyof typeof LABELS => {
  if (state.isRecordingLocal) return state.recordingStartedAt === null ? 'starting' : 'recording';
  // The file of the last recording is not finished yet. The next one can begin meanwhile.
  if (state.recordingsToSave > 0) return 'saving';
  return isRecordingArmed(state) ? 'armed' : 'idle';
};

/** REC in the top bar: starts or stops a recording, also while one waits for the broadcast. */
export const RecordButton = () => {
  const phase = useStudio(phaseOf);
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
