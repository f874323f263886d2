/*
 * Draws a card for a group of guests, with its keys, menu and members, and the form that creates a
 * new group. A guest changes groups by drag and drop or through the menu of their face, and both
 * ways end in `onMove`. The card does not move the face itself: it picks its members from
 * `guests`, so the parent has to pass the changed list. Names, colors and the on-air state go
 * straight to the store of guest groups. The cards must share one `followed`, because one card
 * writes it and another reads it.
 */
import {
  type CSSProperties,
  type DragEvent,
  type FormEvent,
  type MouseEvent,
  type RefObject,
  useRef,
  useState,
} from 'react';
import { Button, classes, Key, MenuButton, type MenuEntry, TextField, useMenu } from '../../../ui';
import { useSound } from '../createSound';
import { freeGroupColours, GUEST_GROUP_COLOURS, groupTarget } from '../guests/guestGroups';
import { GuestFace } from './GuestFace';
import { type GuestGroup, type MixerGuest, useGuestGroupState } from './mixerGuests';
import { TalkButton } from './TalkButton';

/**
 * A type of its own tells a dragged guest from text or files that are dragged over a card.
 */
const GUEST_DATA = 'application/x-varnelo-guest';
const LONGEST_NAME = 24;

type Moving = {
  /** Missing where the groups do not decide who is heard. */
  onMove: ((bus: string, group: string) => void) | undefined;
  /** The guest whom a menu has just moved, and the new group. The focus goes there with their face. */
  followed: RefObject<string>;
};

const Member = ({
  guest,
  group,
  groups,
  onMove,
  followed,
}: Moving & { guest: MixerGuest; group: GuestGroup; groups: GuestGroup[] }) => {
  const { bus, label } = guest;
  const { openRouting } = useSound().actions;
  // The guest's present group is not offered as a target. Without `onMove`, the routing entry is
  // the only one left.
  const { buttonProps, menu } = useMenu(
    label,
    [
      ...(onMove
        ? [
            ...groups
              .filter(({ id }) => id !== group.id)
              .map((other) => ({
                label: `Move to ${other.label}`,
                onSelect: () => {
                  // Written before the move, so that it is in place when the face is mounted in
                  // the other card. For `guest:ada` moved to `stage` it holds `guest:ada stage`.
                  followed.current = `${bus} ${other.id}`;
                  onMove(bus, other.id);
                },
              })),
            'line' as const,
          ]
        : []),
      { label: `What ${label} hears…`, onSelect: () => openRouting(bus) },
    ],
    label,
  );
  return (
    <>
      <button
        ref={(button) => {
          // This callback is new at each render, so React runs it each time, with null for the old
          // one. Only the face with the noted bus in the noted group may go on.
          if (!button || followed.current !== `${bus} ${group.id}`) return;
          // Cleared at once, or later renders would pull the focus back here.
          followed.current = '';
          button.focus();
        }}
        type="button"
        className="guest-group__member"
        title={label}
        aria-label={`${label}, ${group.label}. Move or route`}
        draggable={onMove !== undefined}
        onDragStart={({ dataTransfer }) => {
          dataTransfer.setData(GUEST_DATA, bus);
          // Has to agree with the `dropEffect` that the card sets, or the browser refuses the
          // drop.
          dataTransfer.effectAllowed = 'move';
        }}
        {...buttonProps}
      >
        <GuestFace {...guest} />
      </button>
      {menu}
    </>
  );
};

/**
 * Keeps the focus in the field when a button of the form is pressed. The field saves the name when it loses the focus.
 */
const keepFocus = (event: MouseEvent) => event.preventDefault();

/**
 * Saves on submit and when the field loses the focus, and drops the change on Cancel or Escape.
 * Every way out ends in `onEnd`, which closes the form.
 */
const RenameGroup = ({ group, onEnd }: { group: GuestGroup; onEnd: () => void }) => {
  const { guestGroups } = useSound();
  const [name, setName] = useState(group.label);
  // A ref, because a blur may follow while the form closes. `commit` must then see the
  // cancellation at once, without waiting for a render.
  const isCancelled = useRef(false);
  const commit = () => {
    // A blank name leaves the group as it was.
    if (!isCancelled.current && name.trim()) guestGroups.renameGroup(group.id, name);
    onEnd();
  };
  const cancel = () => {
    isCancelled.current = true;
    onEnd();
  };
  return (
    <form
      className="guest-group__rename"
      aria-label="Rename group"
      onSubmit={(event: FormEvent) => {
        event.preventDefault();
        // Enter on a blank name keeps the form open, whereas leaving the field with one closes it.
        if (name.trim()) commit();
      }}
    >
      <div className="guest-group__name">
        <TextField
          label={`New name for ${group.label}`}
          hideLabel
          autoFocus
          maxLength={LONGEST_NAME}
          placeholder={group.label}
          value={name}
          onChange={setName}
          onFocus={({ currentTarget }) => currentTarget.select()}
          onBlur={commit}
          onKeyDown={(event) => {
            if (event.key !== 'Escape') return;
            // Escape is used up here, so that nothing further up closes along with the form.
            event.stopPropagation();
            cancel();
          }}
        />
        <span className="legend">
          {name.length}/{LONGEST_NAME}
        </span>
      </div>
      <div className="guest-group__keys">
        <Button size="s" onMouseDown={keepFocus} onClick={cancel}>
          Cancel
        </Button>
        <Button size="s" type="submit" disabled={!name.trim()} onMouseDown={keepFocus}>
          Save
        </Button>
      </div>
    </form>
  );
};

const GroupMenu = ({ group, onRename }: { group: GuestGroup; onRename: () => void }) => {
  const { guestGroups, actions } = useSound();
  const { id, label, colorKey, builtIn } = group;
  const free = freeGroupColours(useGuestGroupState(), id);
  // Colors in use stay in the list but are disabled, and their label gives the reason.
  const colours = GUEST_GROUP_COLOURS.map((key) => ({
    label: free.includes(key) ? key : `${key} - used by another group`,
    isOneOfSeveral: true,
    isChecked: key === colorKey,
    isDisabled: !free.includes(key),
    onSelect: () => void guestGroups.setGroupColor(id, key),
  }));
  // A built-in group gets no entry for its removal. `as const` keeps 'line' a literal, which the
  // type of the entries asks for.
  const entries: MenuEntry[] = [
    { label: 'Rename', onSelect: onRename },
    { label: `What ${label} hears…`, onSelect: () => actions.openRouting(groupTarget(id)) },
    { label: 'Color', entries: colours },
    ...(builtIn ? [] : (['line', { label: 'Remove group', onSelect: () => guestGroups.deleteGroup(id) }] as const)),
  ];
  return <MenuButton label={`More actions for ${label}`} entries={entries} />;
};

type CardProps = Moving & {
  group: GuestGroup;
  groups: GuestGroup[];
  guests: readonly MixerGuest[];
  isOnAir: boolean;
};

/**
 * While the group is renamed, the form takes the place of the head and the keys. The members stay
 * below it and can still receive a drop.
 */
export const GuestGroupCard = ({ group, groups, guests, isOnAir, onMove, followed }: CardProps) => {
  const { guestGroups } = useSound();
  const [isRenaming, setRenaming] = useState(false);
  const [isTarget, setTarget] = useState(false);
  const members = guests.filter((guest) => guest.group === group.id);
  const count = `${members.length} guest${members.length === 1 ? '' : 's'}`;

  const dragOver = (event: DragEvent) => {
    // During a drag the browser reveals only the types of the data, not the bus, so the type is
    // all that can be tested here.
    if (!onMove || !event.dataTransfer.types.includes(GUEST_DATA)) return;
    // A browser allows a drop only where `dragover` is cancelled. Foreign data and cards without
    // `onMove` return before this and refuse it.
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    // `dragleave` also bubbles up from the children and removes the mark. `dragover` repeats while
    // the pointer is here and sets it again.
    setTarget(true);
  };
  const drop = (event: DragEvent) => {
    const bus = event.dataTransfer.getData(GUEST_DATA);
    // No `dragleave` follows a drop, so the mark is removed here, even if the data turns out to be
    // foreign.
    setTarget(false);
    // `getData` gives an empty string if the drag carried no guest.
    if (!bus) return;
    event.preventDefault();
    onMove?.(bus, group.id);
  };

  return (
    <section
      className={classes('guest-group', isTarget && 'guest-group--target')}
      style={{ '--group': group.color } as CSSProperties}
      aria-label={group.label}
      onDragOver={dragOver}
      onDragLeave={() => setTarget(false)}
      onDrop={drop}
    >
      {isRenaming ? (
        <RenameGroup group={group} onEnd={() => setRenaming(false)} />
      ) : (
        <>
          <header className="guest-group__head">
            <i className="group-mark" />
            <h4 className="cut grow" title={`${group.label} - ${count}`}>
              {group.label}
            </h4>
            <GroupMenu group={group} onRename={() => setRenaming(true)} />
          </header>
          <div className="guest-group__keys">
            <Key
              className="key--wide"
              label={`${isOnAir ? 'VERO' : 'NOT VERO'} - ${group.label}`}
              title={isOnAir ? 'Their voices are on the broadcast' : 'Heard by you and the groups, not the audience'}
              isLit={isOnAir}
              disabled={!onMove}
              onClick={() =>
                guestGroups.setOnAir(
                  group.id,
                  !isOnAir,
                  members.map(({ bus }) => bus),
                )
              }
            >
              {isOnAir ? 'VERO' : 'NOT VERO'}
            </Key>
            <TalkButton group={group} isEmpty={members.length === 0} />
          </div>
        </>
      )}
      <div className="guest-group__members">
        {members.map((guest) => (
          <Member key={guest.bus} guest={guest} group={group} groups={groups} onMove={onMove} followed={followed} />
        ))}
        {members.length === 0 && (
          <span className="legend">{guests.length > 0 && onMove ? 'Drop a guest here' : 'Empty'}</span>
        )}
      </div>
    </section>
  );
};

export const NewGuestGroupForm = ({ onClose }: { onClose: () => void }) => {
  const { guestGroups } = useSound();
  // Called without a group's id, as the new group does not exist yet.
  const free = freeGroupColours(useGuestGroupState());
  const [name, setName] = useState('');
  const [chosen, setChosen] = useState('');
  // Until a color is chosen, the first free one is preselected. It also steps in if the chosen one
  // is taken while the form is open. With none free this is undefined, and nothing can be created.
  const color = free.includes(chosen) ? chosen : free[0];
  const create = (event: FormEvent) => {
    event.preventDefault();
    // The same conditions disable the button. A name of spaces alone counts as blank.
    if (!name.trim() || !color) return;
    guestGroups.createGroup(name, color);
    onClose();
  };
  return (
    <form className="guest-group__new" onSubmit={create}>
      <TextField
        label="Group name"
        hideLabel
        autoFocus
        maxLength={LONGEST_NAME}
        placeholder="Name, e.g. Panel 2"
        value={name}
        onChange={setName}
      />
      <div className="group-colours" role="radiogroup" aria-label="Group color">
        {GUEST_GROUP_COLOURS.map((key) => (
          // biome-ignore lint/a11y/useSemanticElements: a radio input cannot hold a swatch.
          <button
            key={key}
            type="button"
            role="radio"
            aria-checked={key === color}
            aria-label={free.includes(key) ? key : `${key} - used by another group`}
            disabled={!free.includes(key)}
            style={{ '--group': `var(--studio-group-${key})` } as CSSProperties}
            onClick={() => setChosen(key)}
          />
        ))}
      </div>
      <Button type="submit" kind="main" disabled={!name.trim() || !color}>
        Create group
      </Button>
    </form>
  );
};
