/*
 * Lays out the people side of the webinar: invite link, plans, the stage, then a tab with the
 * waiting, raised-hand or guest lists, and the room-wide actions while the webinar is open.
 * usePeople supplies the groups once, and a search makes a second, narrowed set from them. Tabs
 * get both: rows come from `found`, while most headings, badges and empty states look at `people`,
 * so a search does not make the room seem empty. Each row is a PersonRow, and its buttons call the
 * webinar's actions with the person's id.
 */
import { Check, MicOff, Users } from 'lucide-react';
import { type ComponentType, type ReactNode, useState } from 'react';
import { useStore } from '../../../store';
import { searchable } from '../../../typedText';
import { Badge, Button, EmptyState, Tabs, TextField, TickingText, useForAWhile } from '../../../ui';
import { isLayerOn } from '../../composition';
import { isWebinarOpen, useGuests } from '../../guests';
import { useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { PlanButtons } from '../plans/PlanButtons';
import { EntrySwitch } from '../room/EntrySwitch';
import type { PeopleTab } from '../settings';
import { useSetting } from '../useSetting';
import { HostRow } from './HostRow';
import { InviteSection } from './InviteSection';
import { PersonRow } from './Person';
import { type Participant, type PeopleGroups, raisedHandAgoText } from './participants';
import { usePeople } from './usePeople';

/**
 * How long the "Mute all" button shows its check mark.
 */
const MUTED_SHOWN_MS = 5000;

type GroupProps = { title: string; action?: ReactNode; children: ReactNode };
const Group = ({ title, action, children }: GroupProps) => (
  <section className="people__group">
    <header>
      <h3 className="legend grow">{title}</h3>
      {action}
    </header>
    <ul>{children}</ul>
  </section>
);

/**
 * Somebody who was declined and asks again gets a third button that keeps them out of this
 * webinar. All the buttons are disabled while a decision is being saved, so that a second one
 * cannot overtake it.
 */
const WaitingRow = ({ person }: { person: Participant }) => {
  const { admit, deny, denyForWebinar } = useWebinar().actions;
  const { id, askedAgain, isSaving } = person;
  return (
    <PersonRow person={person} sub={askedAgain ? 'Asked again' : 'Wants to join'}>
      <Button size="s" disabled={isSaving} onClick={() => deny(id)}>
        Decline
      </Button>
      <Button size="s" disabled={isSaving} onClick={() => admit(id)}>
        Approve
      </Button>
      {askedAgain && (
        <Button
          size="s"
          className="person__more"
          disabled={isSaving}
          data-tip="They cannot join this webinar again"
          onClick={() => denyForWebinar(id)}
        >
          Decline for this webinar
        </Button>
      )}
    </PersonRow>
  );
};

const PersonOnStage = ({ person }: { person: Participant }) => {
  const { id, role, isMicOn, isHeard } = person;
  // Being on stage is a role and says nothing about the picture. Somebody counts as seen only if a
  // layer with their relay id is switched on in the composition.
  const isSeen = useStudio(({ remoteSources }) =>
    remoteSources.some((layer) => layer.relayId === id && isLayerOn(layer)),
  );
  const part = role === 'cohost' ? 'Co-host' : 'On stage';
  // Needs both an open microphone and sound that arrives here. A speaker whose microphone is open
  // but not yet heard reads "Not in the picture".
  const unseen = isMicOn && isHeard ? 'Heard, not in the picture' : 'Not in the picture';
  return <PersonRow person={person} sub={isSeen ? part : unseen} />;
};

/**
 * `count` is the number of all raised hands and `people` those who match the search. With 5 hands
 * and a search that finds 1, the heading says 5 above a single row.
 */
const Hands = ({ people, count }: { people: readonly Participant[]; count: number }) => {
  const { bringOnStage } = useWebinar().actions;
  if (count === 0) return null;
  return (
    <Group title={`Raised hands · ${count}`}>
      {people.map((person) => (
        <PersonRow
          key={person.id}
          person={person}
          sub={<TickingText everyMs={1000} read={() => raisedHandAgoText(person.handRaisedAt ?? Date.now())} />}
        >
          <Button size="s" onClick={() => bringOnStage(person.id)}>
            Invite to speak
          </Button>
        </PersonRow>
      ))}
    </Group>
  );
};

/** The button itself confirms that it worked, because most of a hundred people are out of sight. */
const MuteAll = () => {
  const { muteAll } = useWebinar().actions;
  // In a meeting everyone is on stage, so the tip that speakers stay on would not fit and is left
  // out.
  const isMeeting = useStudio((state) => state.remoteProduction?.webinar?.everyoneOnStage === true);
  // The check mark depends on what muteAll resolves to, so pressing the button alone does not show
  // it.
  const [isDone, setDone] = useForAWhile(MUTED_SHOWN_MS);
  return (
    <Button
      size="s"
      icon={isDone ? Check : MicOff}
      data-tip={isMeeting ? undefined : 'Speakers and co-hosts stay on'}
      onClick={async () => setDone(await muteAll())}
    >
      Mute all
    </Button>
  );
};

/**
 * The lock and the hands have separate settings, so saving one does not disable the other. They
 * share one line for errors, where a failed lock goes before failed hands.
 */
const RoomActions = ({ hasHands }: { hasHands: boolean }) => {
  const { lockMics } = useWebinar().actions;
  const { lowerWebinarHands } = useGuests().actions;
  const isLocked = useStudio((state) => state.remoteProduction?.webinar?.micsLocked === true);
  const lock = useSetting(lockMics);
  const hands = useSetting(lowerWebinarHands);
  const error = lock.error || hands.error;
  return (
    <>
      <div className="people__actions">
        <MuteAll />
        <Button size="s" disabled={!hasHands || hands.isSaving} onClick={() => hands.set()}>
          Lower hands
        </Button>
        <Button size="s" aria-pressed={isLocked} disabled={lock.isSaving} onClick={() => lock.set(!isLocked)}>
          {isLocked ? 'Unlock mics' : 'Lock mics'}
        </Button>
      </div>
      <Problem text={error} />
    </>
  );
};

/**
 * "Approve all" appears from two people on, counted without the search. admitAll is not told who
 * was found, so typing a name does not narrow whom it approves.
 */
const WaitingPeople = ({ people, count }: { people: readonly Participant[]; count: number }) => {
  const { admitAll } = useWebinar().actions;
  if (count === 0) return null;
  const approveAll = count > 1 && (
    <Button size="s" kind="main" onClick={admitAll}>
      Approve all
    </Button>
  );
  return (
    <Group title={`Waiting to join · ${count}`} action={approveAll}>
      {people.map((person) => (
        <WaitingRow key={person.id} person={person} />
      ))}
    </Group>
  );
};

/**
 * Unlike the other groups, this one gets only the people found, so its number shrinks with the
 * search and the group goes away when nobody matches.
 */
const Blocked = ({ people }: { people: readonly Participant[] }) => {
  const { admit } = useWebinar().actions;
  if (people.length === 0) return null;
  return (
    <Group title={`Blocked · ${people.length}`}>
      {people.map((person) => (
        <PersonRow key={person.id} person={person} sub="Denied">
          <Button size="s" data-tip="Lets them in the next time they ask" onClick={() => admit(person.id)}>
            Approve
          </Button>
        </PersonRow>
      ))}
    </Group>
  );
};

/**
 * Waiting people and raised hands appear here too, above the guests, so the host can answer them
 * without changing tabs. The empty state looks at `people`: a search without a match leaves the
 * guest list blank and does not claim that nobody is here.
 */
const InRoom = ({ found, people }: TabProps) => (
  <>
    <WaitingPeople people={found.waiting} count={people.waiting.length} />
    <Hands people={found.raisedHands} count={people.raisedHands.length} />
    {people.attendees.length > 0 && (
      <Group title={`Guests · ${people.attendees.length}`}>
        {found.attendees.map((person) => (
          <PersonRow
            key={person.id}
            person={person}
            sub={person.isOnlyHeardByHost ? 'Only you hear them' : 'Guest · watching'}
          />
        ))}
      </Group>
    )}
    {isEmpty(people) && (
      <EmptyState
        icon={Users}
        title="Nobody here yet"
        text="Share the link. People land in the waiting room until you let them in."
      />
    )}
  </>
);
/**
 * The only tab that lists blocked people, so an earlier refusal is taken back here. "Nobody
 * waiting" depends on the whole group, not on the search.
 */
const AtTheDoor = ({ found, people }: TabProps) => (
  <>
    <WaitingPeople people={found.waiting} count={people.waiting.length} />
    {people.waiting.length === 0 && (
      <EmptyState title="Nobody waiting" text="New people show up here until you let them in." />
    )}
    <EntrySwitch name="waitingRoom" label="Waiting room" note="New people wait until you let them in." />
    <Blocked people={found.blocked} />
  </>
);
const HandsUp = ({ found, people }: TabProps) =>
  people.raisedHands.length > 0 ? (
    <Hands people={found.raisedHands} count={people.raisedHands.length} />
  ) : (
    <EmptyState title="No hands up" text="Guests who raise a hand show up here." />
  );

/** `found` has only the people who match the search. */
type TabProps = { found: PeopleGroups; people: PeopleGroups };
/**
 * The Record type demands a component for each PeopleTab, so a new tab does not compile until it
 * has one here.
 */
const TABS: Record<PeopleTab, ComponentType<TabProps>> = { room: InRoom, waiting: AtTheDoor, hands: HandsUp };

/**
 * inRoomCount includes the host, so 1 means that the host is alone. Blocked people do not count.
 */
const isEmpty = ({ inRoomCount, waiting }: PeopleGroups): boolean => inRoomCount === 1 && waiting.length === 0;

/**
 * Names and the typed text go through the same searchable(), so they are compared in the same
 * form. onStage and inRoomCount pass through unchanged, because the stage list and the counts
 * ignore the search.
 */
const search = (people: PeopleGroups, text: string): PeopleGroups => {
  const wanted = searchable(text.trim());
  const among = (group: Participant[]) => group.filter(({ name }) => searchable(name).includes(wanted));
  const { raisedHands, attendees, waiting, blocked } = people;
  return {
    ...people,
    raisedHands: among(raisedHands),
    attendees: among(attendees),
    waiting: among(waiting),
    blocked: among(blocked),
  };
};

/** Everybody in the room and everybody who waits to join, with the controls for them. */
export const PeoplePanel = () => {
  const people = usePeople();
  const isOpen = useStudio(isWebinarOpen);
  const { settings, actions } = useWebinar();
  const tab = useStore(settings, ({ peopleTab }) => peopleTab);
  const [wanted, setWanted] = useState('');
  const { onStage, raisedHands, waiting, inRoomCount } = people;
  // The tabs stay after the webinar has closed for as long as somebody is still in the room or
  // waiting.
  const hasTabs = isOpen || !isEmpty(people);
  // Without tabs nobody could leave a tab chosen earlier, so the panel then falls back to "room",
  // which also has the hint to share the link.
  const Tab = TABS[hasTabs ? tab : 'room'];
  // Gives false for 0, which React does not draw, so an empty tab has no badge.
  const count = (number: number) => number > 0 && <Badge>{number}</Badge>;
  return (
    <>
      <div className="people scroll">
        <InviteSection />
        <PlanButtons />
        <p className="people__count" aria-live="polite">
          {inRoomCount} in the room{waiting.length > 0 && ` · ${waiting.length} waiting`}
        </p>
        <Group title={`On stage · ${onStage.length + 1}`}>
          <HostRow />
          {onStage.map((person) => (
            <PersonOnStage key={person.id} person={person} />
          ))}
        </Group>
        {hasTabs && (
          <>
            <Tabs
              label="People"
              tabs={[
                { id: 'room', label: 'In room', badge: count(inRoomCount) },
                { id: 'waiting', label: 'Waiting', badge: count(waiting.length) },
                { id: 'hands', label: 'Hands', badge: count(raisedHands.length) },
              ]}
              selected={tab}
              onSelect={actions.setPeopleTab}
            />
            <TextField
              label="Search people"
              hideLabel
              isQuiet
              type="search"
              placeholder="Search people"
              value={wanted}
              onChange={setWanted}
            />
          </>
        )}
        <Tab found={search(people, wanted)} people={people} />
      </div>
      {isOpen && <RoomActions hasHands={raisedHands.length > 0} />}
    </>
  );
};
