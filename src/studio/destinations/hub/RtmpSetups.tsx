/*
 * Lists the RTMP destinations of the production that no saved item stands for, and renders nothing
 * if there are none. Adding one either switches it on and reports back so the dialog can close, or
 * opens it in the form when its key is missing.
 */
import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import type { SavedRtmpItem } from '../../../../bridge/broadcast/savedRtmp';
import { isBroadcasting, useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { setupOfSaved } from '../savedRtmp';
import { RtmpRow } from './RtmpRow';

type RtmpSetupsProps = {
  platform: string;
  /** The saved destinations have a list of their own, and are left out here. */
  saved: readonly SavedRtmpItem[];
  onEdit: (destination: DestinationRecord) => void;
  onAdded: () => void;
};

/** Lists the servers of one platform whose keys are not saved on this computer. */
export const RtmpSetups = ({ platform, saved, onEdit, onAdded }: RtmpSetupsProps) => {
  const destinations = useStudio((state) => state.destinations);
  const editingId = useStudio((state) => state.editingDestinationId);
  const isRunning = useStudio(isBroadcasting);
  const { toggleDestination, removeDestination, cancelEditRtmpDestination } = useDestinations().actions;
  // These must be the very objects from the destinations list, as "includes" below compares by
  // identity.
  const kept = saved.map((item) => setupOfSaved(destinations, item));
  const setups = destinations.filter(
    (destination) => destination.type === 'rtmp' && destination.platform === platform && !kept.includes(destination),
  );
  if (setups.length === 0) return null;

  // A server without its key cannot be switched on, so it goes to the form first. The row offers
  // "Add" only while the destination is off, so the toggle here switches it on.
  const add = (destination: DestinationRecord) => {
    if (!destination.streamKey) {
      onEdit(destination);
      return;
    }
    toggleDestination(destination.id);
    onAdded();
  };
  // The edit ends before the record goes, or the form would still point to a destination that no
  // longer exists.
  const remove = (id: string) => {
    if (id === editingId) cancelEditRtmpDestination();
    removeDestination(id);
  };

  return (
    <section aria-label="Set up without a saved key">
      <h4 className="feature__title">Set up without a saved key</h4>
      <ul className="hub__list">
        {setups.map((destination) => {
          const { id, name, rtmpUrl, streamKey, enabled, status } = destination;
          // Being switched off is not enough during a broadcast: with status "VERO" the server
          // still counts as in use, and Edit and Delete stay hidden. Deselecting remains possible.
          const isInUse = isRunning && (enabled || status === 'VERO');
          return (
            <RtmpRow
              key={id}
              name={name}
              more={streamKey ? rtmpUrl : `${rtmpUrl} · enter the stream key again`}
              isEdited={id === editingId}
              isSelected={enabled}
              onAdd={() => add(destination)}
              onDeselect={() => toggleDestination(id)}
              onEdit={isInUse ? undefined : () => onEdit(destination)}
              onDelete={isInUse ? undefined : () => remove(id)}
              deleteTip="Delete"
            />
          );
        })}
      </ul>
    </section>
  );
};
