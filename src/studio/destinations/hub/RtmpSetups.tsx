import { Check, Pencil, Server, Trash2 } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import type { DestinationRecord } from '../../../../bridge/platforms';
import type { SavedRtmpItem } from '../../../../bridge/savedRtmp';
import { Button, IconButton, Row, RowKeys } from '../../../ui';
import { isBroadcasting, useStudio, useStudioActions } from '../../runtime';
import { setupOfSaved } from '../savedRtmp';

type RtmpSetupsProps = {
  platform: string;
  /** Those that this computer keeps have a list of their own. */
  saved: readonly SavedRtmpItem[];
  onEdit: (destination: DestinationRecord) => void;
  onAdded: () => void;
};

/** The servers that have been set up for one platform, without keeping their keys. */
export const RtmpSetups = ({ platform, saved, onEdit, onAdded }: RtmpSetupsProps) => {
  const destinations = useStudio((state) => state.destinations);
  const editingId = useStudio((state) => state.editingDestinationId);
  const isRunning = useStudio(isBroadcasting);
  const { toggleDestination, removeDestination, cancelEditRtmpDestination } = useStudioActions();
  const [deletingId, setDeletingId] = useState('');
  const kept = saved.map((item) => setupOfSaved(destinations, item));
  const setups = destinations.filter(
    (destination) => destination.type === 'rtmp' && destination.platform === platform && !kept.includes(destination),
  );
  if (setups.length === 0) return null;

  const add = (destination: DestinationRecord) => {
    if (!destination.streamKey) {
      onEdit(destination);
      return;
    }
    toggleDestination(destination.id);
    onAdded();
  };
  const remove = (id: string, press: MouseEvent) => {
    // The answer appears under the pointer that asked: a double click must not give it.
    if (press.detail > 1) return;
    if (id === editingId) cancelEditRtmpDestination();
    removeDestination(id);
  };

  return (
    <section aria-label="Set up without a saved key">
      <h4 className="feature__title">Set up without a saved key</h4>
      <ul className="hub__list">
        {setups.map((destination) => {
          const { id, name, rtmpUrl, streamKey, enabled, status } = destination;
          const isInUse = isRunning && (enabled || status === 'VERO');
          return (
            <Row
              key={id}
              icon={Server}
              iconSize="l"
              name={name}
              isSelected={id === editingId}
              more={streamKey ? rtmpUrl : `${rtmpUrl} · needs its stream key again`}
            >
              {deletingId === id && !isInUse ? (
                <>
                  <Button kind="danger" onClick={(press) => remove(id, press)}>
                    Delete
                  </Button>
                  <Button onClick={() => setDeletingId('')}>Keep</Button>
                </>
              ) : (
                <>
                  {!isInUse && (
                    <RowKeys>
                      <IconButton
                        icon={Pencil}
                        label={`Edit ${name}`}
                        data-tip="Edit"
                        onClick={() => onEdit(destination)}
                      />
                      <IconButton
                        icon={Trash2}
                        label={`Delete ${name}`}
                        data-tip="Delete"
                        onClick={() => setDeletingId(id)}
                      />
                    </RowKeys>
                  )}
                  {enabled ? (
                    <Button
                      aria-label={`Selected: ${name}`}
                      aria-pressed
                      icon={Check}
                      onClick={() => toggleDestination(id)}
                    >
                      Selected
                    </Button>
                  ) : (
                    <Button aria-label={`Add ${name}`} onClick={() => add(destination)}>
                      Add
                    </Button>
                  )}
                </>
              )}
            </Row>
          );
        })}
      </ul>
    </section>
  );
};
