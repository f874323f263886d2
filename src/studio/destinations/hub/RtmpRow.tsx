/*
 * Draws one server as a list row whose buttons change with its state. Pressing the bin only swaps
 * the buttons for "Delete" and "Keep"; the caller's onDelete runs after the second press. Both
 * server lists use this row and decide through the optional callbacks what is allowed.
 */
import { Check, Pencil, Server, Trash2 } from 'lucide-react';
import { type MouseEvent, type ReactNode, useState } from 'react';
import { Button, IconButton, Row, RowKeys } from '../../../ui';

type RtmpRowProps = {
  name: string;
  more: ReactNode;
  /**
   * Highlights the row while the form holds this server. It is independent of isSelected, which
   * turns "Add" into "Selected".
   */
  isEdited: boolean;
  isSelected: boolean;
  onAdd: () => void;
  onDeselect: () => void;
  /** Missing while a broadcast uses the server. */
  onEdit?: () => void;
  /**
   * Without it there is no bin, and a question already open gives way to the ordinary buttons.
   */
  onDelete?: () => void;
  deleteTip: string;
};

/** One RTMP server, with buttons to add, edit and delete it. */
export const RtmpRow = ({ name, more, isEdited, isSelected, onDelete, onEdit, ...given }: RtmpRowProps) => {
  const [isAsking, setAsking] = useState(false);
  // A keyboard press has detail 0 and a single click 1, so both delete; the second click of a
  // double click has 2.
  const remove = (press: MouseEvent) => {
    // "Delete" appears where the pointer is, so a double click must not confirm it.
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
