/*
 * Draws one person with the host's controls: keys for microphone and camera, a menu, a profile
 * card and a line for problems. PersonRow gathers the state and passes it to usePersonMenu, which
 * picks the entries by whether the person is blocked, waiting or in the room. Nothing changes the
 * person here: keys and entries call webinar actions with the id, and the result comes back
 * through a new `person`. Devices of others can be switched off directly, but switching them on is
 * only a request.
 */
import { Camera, CameraOff, EllipsisVertical, Mic, MicOff } from 'lucide-react';
import { memo, type ReactNode, useState } from 'react';
import { Chip, IconButton, type MenuEntry, Row, RowKeys, useMenu, usePopover } from '../../../ui';
import { hearingProblem } from '../../guests';
import { shareRelayId } from '../../remote';
import { useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { PersonFace } from './PersonFace';
import { ProfileCard } from './ProfileCard';
import type { Participant, ParticipantRole } from './participants';
import { useSpotlight } from './spotlight';

/**
 * Attendees have no word, so they get no chip for their role.
 */
const ROLE_WORDS: Partial<Record<ParticipantRole, string>> = { host: 'HOST', cohost: 'CO-HOST', speaker: 'SPEAKER' };

const roleChoices = (
  { id, role, isHidden }: Participant,
  actions: ReturnType<typeof useWebinar>['actions'],
): MenuEntry[] => {
  // Makes two entries, the choice and a note below it. Selecting the role that is already checked
  // does nothing, which avoids a needless request.
  const choice = (label: string, note: string, isChecked: boolean, run: (id: string) => void): MenuEntry[] => [
    { label, isOneOfSeveral: true, isChecked, onSelect: () => !isChecked && run(id) },
    { note },
  ];
  // A hidden speaker has no check mark at "Speaker", so the host can choose it again and
  // bringOnStage runs. With the mark, the choice would be ignored.
  return [
    { group: 'Role' },
    ...choice(
      'Guest',
      'Not in the picture; heard while their microphone is on',
      role === 'attendee',
      actions.moveToAttendees,
    ),
    ...choice(
      'Speaker',
      'Seen and heard by the room, with microphone and camera',
      role === 'speaker' && !isHidden,
      actions.bringOnStage,
    ),
    ...choice('Co-host', 'Runs the room with you', role === 'cohost', actions.makeCohost),
  ];
};

/**
 * Builds the entries for all three kinds of presence and hands over those for the current one, so
 * an open menu follows a person from waiting to in the room.
 */
const usePersonMenu = (
  person: Participant,
  { entry, pinEntry }: ReturnType<typeof useSpotlight>,
  showProfile: () => void,
) => {
  const { actions } = useWebinar();
  const { id, name, presence, role, isMicOn, isCameraOn, canShare, profile, askedAgain } = person;
  // Co-hosts need no permission.
  const isSharing = useStudio(({ relays }) => relays.some((relay) => relay.id === shareRelayId(id)));
  // Without a profile the entry is left out, in every kind of presence.
  const viewProfile: MenuEntry[] = profile ? [{ label: 'View profile', onSelect: showProfile }] : [];
  const remove: MenuEntry = {
    label: 'Remove from webinar',
    isDanger: true,
    // The catch keeps a failed removal from becoming an unhandled rejection. The row shows errors
    // from `person.error`, not from this promise.
    onSelect: () => void actions.removePerson(id).catch(() => {}),
  };
  const approve: MenuEntry = { label: 'Approve', onSelect: () => actions.admit(id) };
  const entries: Record<Participant['presence'], MenuEntry[]> = {
    blocked: [...viewProfile, approve],
    waiting: [
      ...viewProfile,
      approve,
      { label: 'Decline', onSelect: () => actions.deny(id) },
      ...(askedAgain
        ? [{ label: 'Decline for this webinar', isDanger: true, onSelect: () => actions.denyForWebinar(id) }]
        : []),
      'line',
      remove,
    ],
    'in-room': [
      ...viewProfile,
      entry,
      'line',
      isMicOn
        ? { label: 'Mute', onSelect: () => actions.mute(id) }
        : { label: 'Ask to unmute', onSelect: () => actions.askToUnmute(id) },
      isCameraOn
        ? { label: 'Stop camera', onSelect: () => actions.stopCamera(id) }
        : {
            label: person.isOnStage ? 'Ask to turn on camera' : 'Bring on stage',
            // The same action serves both labels: for somebody in the audience, asking for the
            // camera is offered as bringing them on stage.
            onSelect: () => actions.askCamera(id),
          },
      ...(person.isOnStage ? (['line', pinEntry] satisfies MenuEntry[]) : []),
      ...roleChoices(person, actions),
      ...(role === 'cohost' && !isSharing
        ? []
        : ([
            'line',
            {
              label: canShare || isSharing ? 'Stop screen sharing' : 'Allow screen sharing',
              // Allows sharing only if there is neither a permission nor a running share. A
              // co-host who shares has canShare false and isSharing true, so this sends false and
              // matches the label "Stop screen sharing". A co-host who does not share gets no
              // entry.
              onSelect: () => actions.allowShare(id, !canShare && !isSharing),
            },
          ] satisfies MenuEntry[])),
      'line',
      remove,
    ],
  };
  return useMenu(name, entries[presence]);
};

/**
 * The label and the action of each key depend on the same flag and must change together: an open
 * device is turned off, a closed one leads to a request.
 */
const MediaKeys = ({ person: { id, name, isMicOn, isCameraOn, isOnStage } }: { person: Participant }) => {
  const { actions } = useWebinar();
  // The room does not see somebody in the audience, whatever their camera does.
  const askForPicture = isOnStage ? `Ask ${name} to turn on their camera` : `Bring ${name} on stage`;
  return (
    <>
      <IconButton
        icon={isMicOn ? Mic : MicOff}
        isLit={isMicOn}
        label={isMicOn ? `Turn off ${name}'s microphone` : `Ask ${name} to turn on their microphone`}
        onClick={() => (isMicOn ? actions.mute(id) : actions.askToUnmute(id))}
      />
      <IconButton
        icon={isCameraOn ? Camera : CameraOff}
        isLit={isCameraOn}
        label={isCameraOn ? `Turn off ${name}'s camera` : askForPicture}
        onClick={() => (isCameraOn ? actions.stopCamera(id) : actions.askCamera(id))}
      />
    </>
  );
};

/**
 * The row is memoized, so it is drawn again when `person`, `sub` or `children` is a different
 * value. Plain text for `sub` compares equal, while a newly made element does not.
 */
type PersonRowProps = {
  person: Participant;
  /** The line below their name. */
  sub: ReactNode;
  /** Replaces the keys for their microphone and camera. */
  children?: ReactNode;
};

/** Somebody in the webinar, with the host's controls for them and the reason if one has failed. */
export const PersonRow = memo(({ person, sub, children }: PersonRowProps) => {
  const { name, role, presence, error, handRaisedAt } = person;
  const profile = usePopover(`${name}'s profile`, () => <ProfileCard person={person} />);
  // Kept in state so that the profile has an element to open at. It is started from a menu entry,
  // so it is placed at the button that belongs to the row.
  const [manageButton, setManageButton] = useState<HTMLElement | null>(null);
  const spotlight = useSpotlight(person.id);
  const unheard = useStudio((state) => hearingProblem(state, person.id));
  const { buttonProps, openAtPointer, menu } = usePersonMenu(person, spotlight, () => profile.openAt(manageButton));
  // The spotlight's word goes first. The role shows only in the room, so somebody who waits with a
  // role already set gets no chip for it.
  const badge = spotlight.badge || (presence === 'in-room' && ROLE_WORDS[role]);
  return (
    <>
      <Row
        className={spotlight.isTalking ? 'person person--talking' : 'person'}
        picture={<PersonFace {...person} />}
        name={<bdi title={name}>{name}</bdi>}
        more={sub}
        tally={presence === 'waiting' || handRaisedAt !== null ? 'next' : undefined}
        onContextMenu={openAtPointer}
      >
        {badge && <Chip isLit={spotlight.isTalking}>{badge}</Chip>}
        {children}
        <RowKeys>
          {!children && <MediaKeys person={person} />}
          <IconButton ref={setManageButton} icon={EllipsisVertical} label={`Manage ${name}`} {...buttonProps} />
        </RowKeys>
        <Problem text={error || unheard} className="person__error" />
      </Row>
      {menu}
      {profile.popover}
    </>
  );
});
