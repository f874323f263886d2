import './alerts/alerts.css';
import { useId, useSyncExternalStore } from 'react';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Button } from '../../ui';
import { isLayerSeen, isSceneBlank } from '../composition';
import { hasSelectedTarget, hasVeroDestinationChanges, waitingVeroChanges } from '../destinations';
import { useProgram } from '../program';
import { isBroadcasting, useStore, useStudio } from '../runtime';
import { isMasterSilent } from '../sound';
import { useIsVeroEmpty } from './alerts/EmptyVero';
import { useBroadcast } from './createBroadcast';
import { goVeroButtonModel } from './goVeroMachine';
import { useIsRoomHeard } from './useIsRoomHeard';
import { useReturningFilms } from './useReturningFilms';

/** The `id` joins a note to the button, so that screen readers read it before the press. */
type NoteProps = { id: string };

const EmptyVeroNote = ({ id }: NoteProps) => {
  const isPreviewBlank = useStudio(isSceneBlank);
  if (!useIsVeroEmpty()) return null;
  return (
    <p id={id} className="note" data-tally="alert" role="status">
      {isPreviewBlank
        ? 'Vero is empty. Add a source, then press TAKE.'
        : 'Vero is empty: viewers see a placeholder until you press TAKE.'}
    </p>
  );
};

/** After a start of Studio, all microphones are muted, and a quiet room does not show it. */
const UnheardRoomNote = ({ id }: NoteProps) => {
  const showsRoom = useStore(useProgram().onAir, ({ composition }) => composition.cameraSources.some(isLayerSeen));
  const isSilent = useStudio((state) => isMasterSilent(state.channels));
  if (useIsRoomHeard() || !showsRoom) return null;
  return (
    <p id={id} className="note" data-tally="alert" role="status">
      {isSilent
        ? 'Vero audio is muted: viewers will hear nothing.'
        : 'No microphone is open: viewers will not hear the room.'}
    </p>
  );
};

/** Stands there while the show would be lost, and before that unless a recording is sure to begin. */
const UnrecordedNote = ({ id }: NoteProps) => {
  const isUnrecorded = useStudio((state) => !state.isRecordingLocal && (isBroadcasting(state) || !state.recordLocally));
  if (!isUnrecorded || !readStudioCapabilities().localRecording) return null;
  return (
    <p id={id} className="note">
      This show is not recorded. Press REC to keep it.
    </p>
  );
};

const ReturningFilmsNote = ({ id }: NoteProps) => {
  const names = useReturningFilms();
  return (
    names && (
      <p id={id} className="note">
        GO VERO plays {names} again. Delete what viewers must not see.
      </p>
    )
  );
};

type GoVeroButtonProps = {
  onEndVeroRequest: () => void;
  /** Whether there is room for notes above the button. */
  hasNotes?: boolean;
  /** The id of a text elsewhere that says what the button does. */
  describedBy?: string;
};

export const GoVeroButton = ({ onEndVeroRequest, hasNotes = true, describedBy = '' }: GoVeroButtonProps) => {
  const id = useId();
  const { machine, actions } = useBroadcast();
  const { state } = useSyncExternalStore(machine.subscribe, machine.getSnapshot);
  const isRecovering = useStudio(({ recoveryBanner }) => recoveryBanner?.phase === 'recovering');
  const canGoVero = useStudio((all) => all.startupPhase === 'ready' && hasSelectedTarget(all));
  // The button that applies these changes then has the stronger colour.
  const hasWaitingChanges = useStudio((all) => all.isVero && hasVeroDestinationChanges(waitingVeroChanges(all)));
  // The operator can also end a broadcast that is recovering.
  const { mode, disabled, label } = goVeroButtonModel(isRecovering ? 'vero' : state, canGoVero);
  const isBusy = disabled && label !== 'GO VERO';
  const isStarting = isBusy && mode === 'go-vero';
  const button = (
    <Button
      {...(!hasWaitingChanges && { kind: mode === 'end' ? 'air' : 'main' })}
      size="l"
      isWide
      isBusy={isBusy}
      data-press-once
      aria-disabled={isBusy || undefined}
      aria-describedby={`${describedBy} ${id}-empty ${id}-room ${id}-films ${id}-unrecorded`}
      disabled={disabled && !isBusy}
      onClick={mode === 'end' ? onEndVeroRequest : actions.toggleVero}
    >
      {label}
    </Button>
  );
  return (
    <>
      {hasNotes && mode === 'go-vero' && canGoVero && (
        <>
          <EmptyVeroNote id={`${id}-empty`} />
          <UnheardRoomNote id={`${id}-room`} />
          <ReturningFilmsNote id={`${id}-films`} />
        </>
      )}
      {hasNotes && (mode === 'end' || canGoVero) && <UnrecordedNote id={`${id}-unrecorded`} />}
      {/* The button stays the same element, so that it keeps the focus. */}
      <div className="go-vero">
        {button}
        {isStarting && (
          <Button size="l" onClick={actions.stopSending}>
            Cancel
          </Button>
        )}
      </div>
    </>
  );
};
