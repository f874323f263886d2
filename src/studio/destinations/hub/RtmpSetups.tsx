import { Pencil, Server, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { DestinationRecord } from '../../../../bridge/platforms';
import { Button, IconButton, Row, RowKeys } from '../../../ui';
import { useStudio, useStudioActions } from '../../runtime';

type RtmpSetupsProps = {
  platform: string;
  onEdit: (destination: DestinationRecord) => void;
  onAdded: () => void;
};

/** Servers that were set up earlier and are not selected now. */
export const RtmpSetups = ({ platform, onEdit, onAdded }: RtmpSetupsProps) => {
  const destinations = useStudio((state) => state.destinations);
  const editingId = useStudio((state) => state.editingDestinationId);
  const { toggleDestination, removeDestination } = useStudioActions();
  const [deletingId, setDeletingId] = useState('');
  const setups = destinations.filter(
    (destination) =>
      destination.type === 'rtmp' &&
      destination.platform === platform &&
      !destination.enabled &&
      destination.id !== editingId,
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

  return (
    <section aria-label="Saved destinations">
      <h4 className="feature__title">Saved destinations</h4>
      <ul className="hub__list">
        {setups.map((destination) => {
          const { id, name, rtmpUrl, streamKey } = destination;
          return (
            <Row
              key={id}
              icon={Server}
              iconSize="l"
              name={name}
              more={streamKey ? rtmpUrl : `${rtmpUrl} · needs its stream key again`}
            >
              {deletingId === id ? (
                <>
                  <Button kind="danger" onClick={() => removeDestination(id)}>
                    Delete
                  </Button>
                  <Button onClick={() => setDeletingId('')}>Keep</Button>
                </>
              ) : (
                <>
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
                  <Button aria-label={`Add ${name}`} onClick={() => add(destination)}>
                    Add
                  </Button>
                </>
              )}
            </Row>
          );
        })}
      </ul>
    </section>
  );
};
