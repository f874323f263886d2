/*
 * Confirms the removal of one destination and then deselects it through toggleDestination. It
 * watches the store while open, because a broadcast may start or the selection may change before
 * the answer comes; then it shows nothing and asks the parent to close it.
 */
import { useEffect } from 'react';
import { AppModal } from '../../../ui';
import { isBroadcasting, useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { platformLabel } from '../platforms/catalogue';
import { isSelected } from '../records/selection';
import { destinationRemovalLock, hubDestinationName } from './rowRules';

/** Asks before removing a destination from the selection. Closes by itself if it can no longer be removed. */
export const RemoveDestination = ({ id, onClose }: { id: string; onClose: () => void }) => {
  const destination = useStudio((state) => state.destinations.find((candidate) => candidate.id === id));
  // False if the record is gone, is no longer selected, or has a removal lock. The selected test
  // also protects the toggle, which would otherwise select a destination that had just been
  // deselected elsewhere.
  const isRemovable = useStudio((state) => {
    const candidate = state.destinations.find((each) => each.id === id);
    return (
      candidate !== undefined &&
      isSelected(candidate) &&
      !destinationRemovalLock(candidate, {
        studioStarting: state.isStartingVero,
        broadcastRunning: isBroadcasting(state),
      })
    );
  });
  const { toggleDestination } = useDestinations().actions;
  // The parent's state may not be changed while rendering, so closing waits for the effect. Until
  // then the early return below keeps an outdated question off the screen.
  useEffect(() => {
    if (!isRemovable) onClose();
  }, [isRemovable, onClose]);
  if (!destination || !isRemovable) return null;

  const stays =
    destination.type === 'platform'
      ? `Your connected ${platformLabel(destination.platform)} account will stay connected.`
      : 'Its RTMP setup will stay available in Destinations.';
  return (
    <AppModal
      open
      title={`Remove ${hubDestinationName(destination)}?`}
      text={`This destination will be removed from the selected broadcast destinations. ${stays}`}
      acceptText="Remove destination"
      declineText="Cancel"
      onConfirm={() => {
        // The dialog is closed before the toggle, which itself makes isRemovable false.
        onClose();
        toggleDestination(id);
      }}
      onCancel={onClose}
    />
  );
};
