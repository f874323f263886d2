import './alerts/alerts.css';
import { useSyncExternalStore } from 'react';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Button } from '../../ui';
import { isCompositionEmpty } from '../composition';
import { hasSelectedTarget, hasVeroDestinationChanges, waitingVeroChanges } from '../destinations';
import { isBroadcasting, useStudio } from '../runtime';
import { useIsVeroEmpty } from './alerts/EmptyVero';
import { useBroadcast } from './createBroadcast';
import { goVeroButtonModel } from './goVeroMachine';
import { useReturningFilms } from './useReturningFilms';

const EmptyVeroNote = () => {
  const isPreviewEmpty = useStudio(isCompositionEmpty);
  if (!useIsVeroEmpty()) return null;
  return (
    <p className="note" data-tally="alert" role="status">
      {isPreviewEmpty
        ? 'Vero is empty. Add a source, then press TAKE.'
        : 'Vero is empty: viewers see a placeholder until you press TAKE.'}
    </p>
  );
};

/** Stands there while the show would be lost, and before that unless a recording is sure to begin. */
const UnrecordedNote = () => {
  const isUnrecorded = useStudio((state) => !state.isRecordingLocal && (isBroadcasting(state) || !state.recordLocally));
  if (!isUnrecorded || !readStudioCapabilities().localRecording) return null;
  return <p className="note">This show is not recorded. Press REC to keep it.</p>;
};

const ReturningFilmsNote = () => {
  const names = useReturningFilms();
  return names && <p className="note">GO VERO plays {names} again. Delete what viewers must not see.</p>;
};

type GoVeroButtonProps = {
  onEndVeroRequest: () => void;
  /** Whether there is room for notes above the button. */
  hasNotes?: boolean;
};

export const GoVeroButton = ({ onEndVeroRequest, hasNotes = true }: GoVeroButtonProps) => {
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
          <EmptyVeroNote />
          <ReturningFilmsNote />
        </>
      )}
      {hasNotes && (mode === 'end' || canGoVero) && <UnrecordedNote />}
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
