import { Button } from '../../../ui';
import { type StudioState, useStudio } from '../../runtime';
import { hasVeroDestinationChanges, waitingVeroChanges } from '../records/liveChanges';

/** Destinations were switched on or off, and the running broadcast does not know it yet. */
export const hasWaitingVeroChanges = (state: StudioState): boolean =>
  state.isVero &&
  (state.veroDestinationUpdating ||
    (state.destinations.some(({ enabled }) => enabled) && hasVeroDestinationChanges(waitingVeroChanges(state))));

/** Nothing while no change waits. */
export const ApplyVeroChanges = ({ onApply, isWide = false }: { onApply: () => void; isWide?: boolean }) => {
  const isWaiting = useStudio(hasWaitingVeroChanges);
  const isUpdating = useStudio((state) => state.veroDestinationUpdating);
  if (!isWaiting) return null;
  return (
    <Button kind="main" isWide={isWide} isBusy={isUpdating} onClick={() => onApply()}>
      {isUpdating ? 'Applying…' : 'Apply live changes'}
    </Button>
  );
};
