import { Check, Pencil, Server, Trash2 } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import type { DestinationRecord } from '../../../../bridge/platforms';
import { Button, Chip, IconButton, Row, RowKeys } from '../../../ui';
import { isBroadcasting, useStudio, useStudioActions } from '../../runtime';

type RtmpSetupsProps = {
  platform: string;
  onEdit: (destination: DestinationRecord) => void;
  onAdded: () => void;
};

/** The servers that have been set up for one platform. */
export const RtmpSetups = ({ platform, onEdit, onAdded }: RtmpSetupsProps) => {
  const destinations = useStudio((state) => state.destinations);
  const editingId = useStudio((state) => state.editingDestinationId);
  const isRunning = useStudio(isBroadcasting);
  const { toggleDestination, removeDestination, cancelEditRtmpDestination } = useStudioActions();
  const [deletingId, setDeletingId] = useState('');
  const setups = destinations.filter((destination) => destination.type === 'rtmp' && destination.platform === platform);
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
    <section aria-label="Saved destinations">
      <h4 className="feature__title">Saved destinations</h4>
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
                        data-tip="Delete from saved destinations"
                        onClick={() => setDeletingId(id)}
                      />
                    </RowKeys>
                  )}
                  {enabled ? (
                    <Chip isBare icon={Check}>
                      Selected
                    </Chip>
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
