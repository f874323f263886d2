/*
 * Draws the guest groups as cards, with a button for a new group and a hint below. Guests, groups
 * and group state come from useMixerGuests, and each card gets the full lists rather than its own
 * share. A move made in a card comes back through onMove and ends in moveGuest. In a webinar the
 * cards get no onMove and the button is left out.
 */
import './groups.css';
import { Plus } from 'lucide-react';
import { useRef } from 'react';
import { Button, usePopover } from '../../../ui';
import { useStudio } from '../../runtime';
import { useSound } from '../createSound';
import { isGroupOnAir } from '../guests/guestGroups';
import { GuestGroupCard, NewGuestGroupForm } from './GuestGroupCard';
import { useMixerGuests } from './mixerGuests';

/**
 * The tip of the button spells this number out, so both have to change together. With 7 groups the
 * button still works, with 8 it is disabled.
 */
const MOST_GROUPS = 8;

const NewGroupButton = ({ isFull }: { isFull: boolean }) => {
  const { buttonProps, popover } = usePopover('New group', (close) => <NewGuestGroupForm onClose={close} />);
  const tip = isFull
    ? 'Eight groups is the most - one per color'
    : 'A group decides what its guests hear and whether the audience hears them.';
  return (
    <>
      <Button size="s" kind="quiet" icon={Plus} data-tip={tip} disabled={isFull} {...buttonProps}>
        New group
      </Button>
      {popover}
    </>
  );
};

/**
 * A group decides what its guests hear and whether the audience hears them. In a webinar, their role decides who hears
 * them.
 */
export const GuestGroupsPanel = ({ onOpenGuestRoom }: { onOpenGuestRoom?: () => void }) => {
  const { moveGuest } = useSound().actions;
  const isWebinar = useStudio(({ system }) => system === 'varbinar');
  const { guests, groups, state } = useMixerGuests();
  // One ref for all cards, so what one card writes the others can read. Writing to it does not
  // render the panel.
  const followed = useRef('');
  const move = (bus: string, group: string) => {
    // A guest dropped on their own group changes nothing, and neither does a bus that is no longer
    // in the list.
    if (guests.some((guest) => guest.bus === bus && guest.group !== group)) moveGuest(bus, group);
  };
  return (
    <section className="guest-groups" aria-label="Guest groups">
      <header className="guest-groups__head">
        <h3 className="grow">Guest groups</h3>
        {onOpenGuestRoom && (
          <Button size="s" kind="quiet" onClick={onOpenGuestRoom}>
            Guest room
          </Button>
        )}
      </header>
      {groups.map((group) => (
        <GuestGroupCard
          key={group.id}
          group={group}
          groups={groups}
          guests={guests}
          isOnAir={isGroupOnAir(state, group.id)}
          onMove={isWebinar ? undefined : move}
          followed={followed}
        />
      ))}
      {!isWebinar && <NewGroupButton isFull={groups.length >= MOST_GROUPS} />}
      {guests.length > 0 && (
        <p className="note">
          {isWebinar
            ? 'In a webinar, people are heard by their role. Change it under “People”.'
            : 'Drag a face to another group, or click it.'}
        </p>
      )}
    </section>
  );
};
