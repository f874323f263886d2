import { Check, Pencil, Server, Trash2 } from 'lucide-react';
import { type MouseEvent, type ReactNode, useState } from 'react';
import { Button, IconButton, Row, RowKeys } from '../../../ui';

type RtmpRowProps = {
  name: string;
  more: ReactNode;
  isEdited: boolean;
  isSelected: boolean;
  onAdd: () => void;
  onDeselect: () => void;
  /** Left out while a broadcast uses it. */
  onEdit?: (() => void) | undefined;
  onDelete?: (() => void) | undefined;
  deleteTip: string;
};

/** A server with its stream key, as the operator chooses, changes and deletes it. */
export const RtmpRow = ({ name, more, isEdited, isSelected, onDelete, onEdit, ...given }: RtmpRowProps) => {
  const [isAsking, setAsking] = useState(false);
  const remove = (press: MouseEvent) => {
    // The answer appears under the pointer that asked: a double click must not give it.
    if (press.detail <= 1) onDelete?.();
  };
  return (
    <Row icon={Server} iconSize="l" name={name} isSelected={isEdited} more={more}>
      {isAsking && onDelete ? (
        <>
          <Button kind="danger" onClick={remove}>
            Delete
          </Button>
          <Button onClick={() => setAsking(false)}>Keep</Button>
        </>
      ) : (
        <>
          <RowKeys>
            {onEdit && <IconButton icon={Pencil} label={`Edit ${name}`} data-tip="Edit" onClick={onEdit} />}
            {onDelete && (
              <IconButton
                icon={Trash2}
                label={`Delete ${name}`}
                data-tip={given.deleteTip}
                onClick={() => setAsking(true)}
              />
            )}
          </RowKeys>
          {isSelected ? (
            <Button aria-label={`Selected: ${name}`} aria-pressed icon={Check} onClick={given.onDeselect}>
              Selected
            </Button>
          ) : (
            <Button aria-label={`Add ${name}`} onClick={given.onAdd}>
              Add
            </Button>
          )}
        </>
      )}
    </Row>
  );
};
