/*
 * Offers the guest groups in a select, with a last entry that swaps the select for a name field. A
 * new name goes to the shared group store, and the id that comes back is passed to `onChange` as
 * if it had been picked. The chosen group itself belongs to the parent.
 */
import { type KeyboardEvent, useState, useSyncExternalStore } from 'react';
import { Button, Select, TextField } from '../../../ui';
import { listGuestGroups, useSound } from '../../sound';

/**
 * Stands among the group ids as an option value, but is caught in the select's handler and never
 * passed to `onChange`.
 */
const NEW_GROUP = 'new';

const NewGroup = ({ onAdd, onClose }: { onAdd: (name: string) => void; onClose: () => void }) => {
  const [name, setName] = useState('');
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    // Keeps the key from submitting the form or closing the dialog.
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Escape') onClose();
    else if (name.trim()) onAdd(name);
  };
  return (
    <div className="invite__row">
      <TextField
        label="Name of the new guest group"
        hideLabel
        placeholder="Group name"
        maxLength={24}
        autoFocus
        value={name}
        onChange={setName}
        onKeyDown={press}
      />
      <Button disabled={!name.trim()} onClick={() => onAdd(name)}>
        Add
      </Button>
    </div>
  );
};

type LandingGroupProps = {
  label?: string;
  group: string;
  isLocked?: boolean;
  onChange: (group: string) => void;
};

/** Chooses the guest group that people join by a link. The group decides who hears whom. */
export const LandingGroup = ({
  label = 'Guest group for everyone joining through this link',
  group,
  isLocked = false,
  onChange,
}: LandingGroupProps) => {
  const { guestGroups } = useSound();
  const state = useSyncExternalStore(guestGroups.subscribe, guestGroups.getState);
  const [isNaming, setNaming] = useState(false);
  const options = [
    ...listGuestGroups(state).map(({ id, label }) => ({ value: id, label })),
    { value: NEW_GROUP, label: 'New group…' },
  ];
  const add = (name: string) => {
    // The store may return nothing. The parent then keeps its group, and the select comes back
    // showing it.
    const added = guestGroups.createGroup(name);
    if (added) onChange(added);
    setNaming(false);
  };
  // A lock that arrives during naming, as when auto-approve is switched on, brings back the
  // disabled select.
  if (isNaming && !isLocked) return <NewGroup onAdd={add} onClose={() => setNaming(false)} />;
  return (
    <Select
      label={label}
      hideLabel
      options={options}
      disabled={isLocked}
      value={group}
      onChange={(chosen) => (chosen === NEW_GROUP ? setNaming(true) : onChange(chosen))}
    />
  );
};
