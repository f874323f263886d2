/*
 * Draws one source as a row with its keys, its menu and, if wanted, a fader. What the row offers
 * follows from its model: an action that the model leaves out gets no key and, apart from
 * Duplicate, no menu entry. Stacking and deleting are passed up to the caller, while locking and
 * renaming are handled here. During renaming a bare list item with a text field stands in for the
 * whole row, so the ref to the row is empty until renaming ends.
 */
import {
  BringToFront,
  Copy,
  Eye,
  EyeOff,
  Lock,
  LockOpen,
  MousePointerClick,
  Pencil,
  RefreshCw,
  SendToBack,
  SlidersHorizontal,
  SquarePen,
  Trash2,
  Volume2,
} from 'lucide-react';
import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { classes, Icon, IconButton, MenuButton, type MenuEntry, Row, RowGrip, RowKeys } from '../../../ui';
import { useNotices, useStudio } from '../../runtime';
import { lockActionLabel, useCanvas } from '../../scenes';
import { GuestMutedBadge } from '../../sound';
import { RenameField } from './RenameField';
import { RowVolume } from './RowVolume';
import { failureNotice } from './removal';
import type { SourceRowModel } from './sourceRows';

const GuestName = ({ name, relayId }: { name: string; relayId: string }) => {
  // The badge depends on the relay being found, so the name stands alone once the guest's relay is
  // gone.
  const relay = useStudio(({ relays }) => relays.find(({ id }) => id === relayId));
  return (
    <span className="guest-name">
      <span className="cut" dir="auto">
        {name}
      </span>
      {relay && <GuestMutedBadge relay={relay} />}
    </span>
  );
};

type SourceRowProps = Omit<ComponentProps<typeof Row>, 'name'> & {
  row: SourceRowModel;
  hasVolume: boolean;
  isAtFront: boolean;
  isAtBack: boolean;
  onMoveToEdge: (edge: 'front' | 'back') => void;
  onDelete: () => void;
};

export const SourceRow = ({
  row,
  hasVolume,
  isAtFront,
  isAtBack,
  onMoveToEdge,
  onDelete,
  className,
  ...rest
}: SourceRowProps) => {
  const { setSourceLocked } = useCanvas().actions;
  const { showNoticeModal } = useNotices().actions;
  const [isRenaming, setRenaming] = useState(false);
  const element = useRef<HTMLLIElement>(null);
  const { isSelected } = rest;
  // Runs when the row becomes selected, for instance by a click on the canvas, and not at each
  // render. With `nearest`, a row that is already in view does not move.
  useEffect(() => {
    if (isSelected) element.current?.scrollIntoView({ block: 'nearest' });
  }, [isSelected]);
  const { id, name, isLocked, isVisible, reconnect, edit, filters, interact, entries: ownEntries = [] } = row;
  // A row at the door is no layer yet: it cannot be dragged, restacked, locked or duplicated.
  const hasLayer = !row.isAtDoor;
  // A label from the model, such as "Reconnect Table", is already complete, so the key uses it as
  // it is. Otherwise the key adds the name, as in "Hide Table", and the menu entry reads just
  // "Hide".
  const eye = row.eyeLabel ?? (isVisible ? 'Hide' : 'Show');
  const eyeIcon = row.isHeardOnly ? Volume2 : isVisible ? Eye : EyeOff;

  // Awaiting inside the `try` catches an error thrown at once as well as a rejected promise, so
  // both end in the same notice.
  const duplicate = async () => {
    try {
      await row.duplicate?.();
    } catch (failure) {
      showNoticeModal(failureNotice('Unable to duplicate source', failure, 'The source could not be duplicated.'));
    }
  };

  const endRenaming = (byKey: boolean) => {
    // Without a key, the field lost its focus to something else, and taking the focus back would
    // disturb the operator.
    if (!byKey) return setRenaming(false);
    // The row has to be back in the page before the next line looks for its first button. A normal
    // state update would render later, and the ref would still be empty.
    flushSync(() => setRenaming(false));
    element.current?.querySelector('button')?.focus();
  };
  if (isRenaming)
    return (
      <li className="row vn-source-row">
        <Icon of={row.icon} />
        <RenameField name={name} onRename={row.rename} onEnd={endRenaming} />
      </li>
    );

  const order: MenuEntry[] = [
    { label: 'Bring to front', icon: BringToFront, isDisabled: isAtFront, onSelect: () => onMoveToEdge('front') },
    { label: 'Send to back', icon: SendToBack, isDisabled: isAtBack, onSelect: () => onMoveToEdge('back') },
    'line',
  ];
  // Conditions that do not hold leave `false` or `undefined` in the list; `flatMap` drops these
  // below. A layer that cannot be copied keeps its Duplicate entry, disabled, and `whyNoCopy` can
  // add the reason as a note.
  const entries: (MenuEntry | false | undefined)[] = [
    reconnect && { label: 'Reconnect', icon: RefreshCw, onSelect: reconnect },
    ...ownEntries,
    ownEntries.length > 0 && 'line',
    ...(hasLayer ? order : []),
    edit && { label: 'Edit', icon: SquarePen, onSelect: edit },
    filters && { label: 'Filters', icon: SlidersHorizontal, onSelect: filters.open },
    { label: 'Rename', icon: Pencil, onSelect: () => setRenaming(true) },
    hasLayer && { label: 'Duplicate', icon: Copy, isDisabled: !row.duplicate, onSelect: duplicate },
    row.whyNoCopy !== undefined && { note: row.whyNoCopy },
    row.hasHideEntry && { label: eye, icon: eyeIcon, onSelect: row.toggle },
    'line',
    { label: 'Delete', icon: Trash2, isDanger: true, onSelect: onDelete },
  ];

  return (
    <Row
      {...rest}
      className={classes('vn-source-row', className)}
      ref={element}
      draggable={hasLayer}
      grip={hasLayer && <RowGrip title="Drag to reorder layers" />}
      icon={row.icon}
      name={row.relayId ? <GuestName name={name} relayId={row.relayId} /> : name}
      more={row.detail}
      hint={row.problem ?? 'Ctrl+click to select several'}
      isOff={!isVisible && !reconnect}
    >
      <RowKeys>
        {filters && filters.count > 0 && (
          <button
            type="button"
            className="icon-btn source-filters"
            aria-label={`${filters.count} filter${filters.count === 1 ? '' : 's'} on ${name}`}
            onClick={filters.open}
          >
            <Icon of={SlidersHorizontal} />
            {filters.count > 1 && filters.count}
          </button>
        )}
        {interact && <IconButton icon={MousePointerClick} label="Interact with the page" onClick={interact} />}
        {hasLayer && (
          <IconButton
            className="rare"
            icon={isLocked ? Lock : LockOpen}
            label={`${lockActionLabel({ locked: isLocked })} ${name}`}
            isLit={isLocked}
            onClick={() => setSourceLocked(id, !isLocked)}
          />
        )}
        <IconButton icon={eyeIcon} label={row.eyeLabel ?? `${eye} ${name}`} data-press-once onClick={row.toggle} />
        <MenuButton label={`More actions for ${name}`} entries={entries.flatMap((entry) => entry || [])} />
      </RowKeys>
      {hasVolume && row.channel && <RowVolume title={name} channel={row.channel} />}
    </Row>
  );
};
