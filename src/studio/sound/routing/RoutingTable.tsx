/*
 * Shows the routing as a table, with a row for each sound and a column for each listener. The list
 * of listeners is built once per render and used for the heading and all rows, which keeps the
 * columns aligned. What a cell shows and does comes from `createRoutingCells`; this code lays the
 * cells out, folds groups into their guests and marks the subject for which the dialog was opened.
 * Rows and columns fold independently.
 */
import { type CSSProperties, Fragment, type ReactNode, useState } from 'react';
import { Button, classes, Meter } from '../../../ui';
import { useSound } from '../createSound';
import { GuestFace } from '../groupsPanel/GuestFace';
import type { GuestGroup, MixerGuest } from '../groupsPanel/mixerGuests';
import type { MixerInput } from '../mixer/mixerViewModel';
import { type Cell, createRoutingCells, type Listener } from './cells';
import type { RoutingProps } from './routingProps';

/**
 * Words for screen readers. The text for `own` is empty because such a cell is drawn as an image
 * with its own label, not as a button.
 */
const HEARS = { on: 'hears', some: 'some hear', off: 'does not hear', none: 'does not hear', own: '' };

/**
 * A partly heard group is announced as "mixed", not as pressed. The button is disabled if the cell
 * has no `toggle`, which also covers an `off` cell that has nothing to switch.
 */
const RoutingCell = ({ cell: { state, isException, label, toggle }, color }: { cell: Cell; color: string }) => (
  <td>
    {state === 'own' ? (
      <span
        className="route route--own"
        role="img"
        title="A guest never hears their own microphone"
        aria-label={`${label}: their own microphone`}
      />
    ) : (
      <button
        type="button"
        className="route"
        aria-label={`${label}: ${HEARS[state]}`}
        aria-pressed={state === 'some' ? 'mixed' : state === 'on'}
        disabled={!toggle || state === 'none'}
        style={{ '--group': color } as CSSProperties}
        onClick={toggle}
      />
    )}
    {isException && <i className="route__exception" title="Set here, not by the group" />}
  </td>
);

/**
 * A guest's column takes the colour of the guest's group. A group that is not in the list gives an
 * empty colour.
 */
const colorOf = (listener: Listener, groups: readonly GuestGroup[]): string => {
  if (listener.kind === 'broadcast') return 'var(--on)';
  const id = listener.kind === 'group' ? listener.group.id : listener.guest.group;
  return groups.find((group) => group.id === id)?.color ?? '';
};
/**
 * Besides serving as React keys, these are compared with `source`, so a guest must be identified
 * by the bus here.
 */
const keyOf = (listener: Listener): string => {
  if (listener.kind === 'broadcast') return 'broadcast';
  return listener.kind === 'group' ? listener.group.id : listener.guest.bus;
};

/**
 * `first` counts only on the first render; later changes of it open nothing. Each toggle makes a
 * new array, because React would ignore a change inside the old one.
 */
const useFolds = (first: string | undefined) => {
  const [open, setOpen] = useState<readonly string[]>(first ? [first] : []);
  const toggle = (id: string) => setOpen(open.includes(id) ? open.filter((one) => one !== id) : [...open, id]);
  return { isOpen: (id: string) => open.includes(id), toggle };
};
type Folds = ReturnType<typeof useFolds>;

type FoldProps = { group: GuestGroup; count: number; folds: Folds; each: 'column' | 'row'; empty: string };
/**
 * The same button serves columns and rows; `folds` decides which of the two it opens. An empty
 * group cannot be toggled, as it has no guests to show.
 */
const Fold = ({ group: { id, label, color }, count, folds, each, empty }: FoldProps) => {
  const isOpen = folds.isOpen(id);
  const tip = isOpen ? 'Hide the guests' : `Show a ${each} for each guest`;
  return (
    <button
      type="button"
      className="routing__fold"
      title={count === 0 ? 'Nobody in this group yet' : tip}
      aria-expanded={isOpen}
      disabled={count === 0}
      onClick={() => folds.toggle(id)}
    >
      <i className="group-mark" style={{ '--group': color } as CSSProperties} />
      <span className="cut">{label}</span>
      <span className="legend">{count === 0 ? empty : `${count} ${isOpen ? '▾' : '▸'}`}</span>
    </button>
  );
};

export const RoutingTable = ({ model, controller, guests, groups, state, source }: RoutingProps) => {
  const { guestGroups } = useSound();
  // `source` comes in three forms. A guest's bus focuses the guest and their group, "group:"
  // followed by an id focuses that group alone, and a channel's key leaves both of these undefined
  // unless it equals a bus.
  const focusGuest = guests.find(({ bus }) => bus === source);
  const focusGroup = source.startsWith('group:') ? source.slice('group:'.length) : focusGuest?.group;
  // A request for a group opens its columns but not its rows. A request for a guest opens both, so
  // that the guest's own row is visible.
  const columns = useFolds(focusGroup);
  const rows = useFolds(focusGuest?.group);
  const { inputs } = model;
  // Built anew at each render, so that a click acts on the state that the cell shows.
  const cells = createRoutingCells({ state, store: guestGroups, guests, inputs, setSend: controller.setSend });
  const membersOf = ({ id }: GuestGroup) => guests.filter(({ group }) => group === id);
  // The guests of an open group follow directly after it. With two groups, one of them open with
  // three guests, there are 1 + 2 + 3 = 6 columns.
  const listeners: Listener[] = [
    { kind: 'broadcast' },
    ...groups.flatMap((group): Listener[] => [
      { kind: 'group', group },
      ...(columns.isOpen(group.id) ? membersOf(group).map((guest) => ({ kind: 'guest' as const, guest })) : []),
    ]),
  ];

  const headOf = (listener: Listener): ReactNode => {
    if (listener.kind === 'broadcast') return 'Broadcast';
    if (listener.kind === 'group')
      return (
        <Fold
          group={listener.group}
          count={membersOf(listener.group).length}
          folds={columns}
          each="column"
          empty="empty"
        />
      );
    return (
      <span className="routing__guest">
        <GuestFace {...listener.guest} />
        <span className="cut">{listener.guest.label}</span>
      </span>
    );
  };
  // The group of a focused guest is marked too, so the focus can still be seen when the group is
  // folded.
  const isFocus = (listener: Listener) =>
    keyOf(listener) === source || (listener.kind === 'group' && listener.group.id === focusGroup);

  // `strips` are the channels behind the row: one for a source or a voice, several for a group,
  // none for a guest without a microphone. They serve only the Reset button, which appears if at
  // least one of them has an exception.
  const row = (
    head: ReactNode,
    cellOf: (listener: Listener) => Cell,
    strips: readonly MixerInput[],
    isFocused = false,
  ) => {
    const excepted = strips.filter(cells.hasExceptions);
    return (
      <tr className={classes(isFocused && 'routing__focus')}>
        <th scope="row">{head}</th>
        {listeners.map((listener) => (
          <RoutingCell key={keyOf(listener)} cell={cellOf(listener)} color={colorOf(listener, groups)} />
        ))}
        <td>
          {excepted.length > 0 && (
            <Button
              size="s"
              kind="quiet"
              title="Return to the rules of the groups"
              onClick={() => {
                // Reset on a group's row goes through the voices of all its guests, including
                // guests whose rows are folded.
                for (const { key } of excepted) guestGroups.clearExceptions(key);
              }}
            >
              Reset
            </Button>
          )}
        </td>
      </tr>
    );
  };
  const channelHead = ({ key, title }: MixerInput) => (
    <span className="routing__source">
      <span className="cut">{title}</span>
      <Meter isLying label={`${title} level`} channels={1} read={() => controller.readLevel(key)} />
    </span>
  );
  // The two extra columns are the row's heading and the one for Reset.
  const section = (name: string) => (
    <tr>
      <th scope="rowgroup" colSpan={listeners.length + 2} className="routing__section legend">
        {name}
      </th>
    </tr>
  );

  // Without a voice, the row shows the guest's name and disabled cells, and there is nothing to
  // reset.
  const guestRow = (group: GuestGroup, guest: MixerGuest, voice?: MixerInput) => {
    const head = (
      <span className="routing__guest">
        <GuestFace {...guest} />
        {voice ? channelHead(voice) : `${guest.label} · no microphone yet`}
      </span>
    );
    const nothing: Cell = { state: 'none', isException: false, label: guest.label };
    // The group's id tells `channelCell` that this is a guest's voice. Without it, a click on a
    // group's column would change the rule for a source instead of setting an exception for this
    // voice.
    const cellOf = (listener: Listener) => (voice ? cells.channelCell(voice, listener, group.id) : nothing);
    return row(head, cellOf, voice ? [voice] : [], guest === focusGuest);
  };

  return (
    <div className="routing__table scroll">
      <table>
        <thead>
          <tr>
            <th className="legend">Heard ↓ Hears →</th>
            {listeners.map((listener) => (
              <th key={keyOf(listener)} scope="col" className={classes(isFocus(listener) && 'routing__focus')}>
                {headOf(listener)}
              </th>
            ))}
            <th aria-label="Reset" />
          </tr>
        </thead>
        <tbody>
          {section('Sources')}
          {inputs
            .filter(({ ownBus }) => !ownBus)
            .map((strip) => (
              <Fragment key={strip.key}>
                {row(
                  channelHead(strip),
                  (listener) => cells.channelCell(strip, listener),
                  [strip],
                  strip.key === source,
                )}
              </Fragment>
            ))}
          {section("Guests' voices")}
          {groups.map((group) => {
            const members = membersOf(group);
            // Matching by bus can find several channels for one guest, and all of them count in
            // the group's row.
            const voices = inputs.filter(({ ownBus }) => members.some(({ bus }) => bus === ownBus));
            const head = <Fold group={group} count={members.length} folds={rows} each="row" empty="nobody yet" />;
            return (
              <Fragment key={group.id}>
                {row(head, (listener) => cells.voicesCell(group, listener), voices, group.id === focusGroup)}
                {rows.isOpen(group.id) &&
                  members.flatMap((guest) => {
                    // Their voice, and the sound of a screen that they share.
                    const theirs = voices.filter(({ ownBus }) => ownBus === guest.bus);
                    // A guest with no channel still gets a row, so the list of guests is complete.
                    if (theirs.length === 0) return <Fragment key={guest.bus}>{guestRow(group, guest)}</Fragment>;
                    // Keyed by channel, since two rows of one guest would otherwise share a key.
                    return theirs.map((voice) => <Fragment key={voice.key}>{guestRow(group, guest, voice)}</Fragment>);
                  })}
              </Fragment>
            );
          })}
        </tbody>
      </table>
    </div>
  );
};
