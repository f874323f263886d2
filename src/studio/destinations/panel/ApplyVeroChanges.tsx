import { Button } from '../../../ui';
import { type StudioState, useStudio } from '../../runtime';
import { hasVeroDestinationChanges, waitingVeroChanges } from '../records/liveChanges';

/** Whether the selection has changed, but not yet in the running broadcast. */
export const hasWaitingVeroChanges = (state: StudioState): boolean =>
  state.isVero && (state.veroDestinationUpdating || hasVeroDestinationChanges(waitingVeroChanges(state)));

/** The button "Apply live changes", which appears only while changes are waiting. */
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
