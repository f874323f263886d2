import { useSyncExternalStore } from 'react';
import { Button } from '../../ui';
import { enabledBroadcastTargets, hasVeroDestinationChanges, waitingVeroChanges } from '../destinations';
import { useStudio } from '../runtime';
import { useIsVeroEmpty } from './alerts/EmptyVero';
import { useBroadcast } from './createBroadcast';
import { goVeroButtonModel } from './goVeroMachine';

const EmptyVeroNote = () =>
  useIsVeroEmpty() && (
    <p className="note" data-tally="alert" role="status">
      Vero is empty: viewers see a placeholder until you press TAKE.
    </p>
  );

export const GoVeroButton = ({ onEndVeroRequest }: { onEndVeroRequest: () => void }) => {
  const { machine, actions } = useBroadcast();
  const { state } = useSyncExternalStore(machine.subscribe, machine.getSnapshot);
  const isRecovering = useStudio(({ recoveryBanner }) => recoveryBanner?.phase === 'recovering');
  const canGoVero = useStudio(
    ({ destinations, relays, startupPhase }) =>
      startupPhase === 'ready' && enabledBroadcastTargets(destinations, relays).hasAny,
  );
  // The button that applies these changes then has the stronger colour.
  const hasWaitingChanges = useStudio((all) => all.isVero && hasVeroDestinationChanges(waitingVeroChanges(all)));
  // The operator can also end a broadcast that is recovering.
  const { mode, disabled, label } = goVeroButtonModel(isRecovering ? 'vero' : state, canGoVero);
  const isBusy = disabled && label !== 'GO VERO';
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
      {mode === 'go-vero' && canGoVero && <EmptyVeroNote />}
      {button}
    </>
  );
};
