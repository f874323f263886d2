import { type GuestRelay, isAdmitted, isAttendee, isSilentAttendee, partOf } from '../../remote';
import type { StudioState } from '../../runtime';
import { guestIdOfBus } from '../model/routing';
import { BACKSTAGE_GROUP_ID, type GuestGroupState, resolveGuestGroup, STAGE_GROUP_ID } from './guestGroups';
import { busKeyOf } from './guestRelays';

export type GroupedGuest = {
  bus: string;
  group: string;
  /** They belong to the audience of a webinar, and may speak or be in the spotlight. */
  isInAudience: boolean;
};

export type GuestChoices = Pick<StudioState, 'relays' | 'system' | 'remoteProduction'> & {
  groups: GuestGroupState;
  userId: string;
};

/** The group by which a guest is heard. In a webinar, their role decides. */
const groupOf = (
  bus: string,
  relay: GuestRelay | undefined,
  { groups, userId, ...situation }: GuestChoices,
): string => {
  const part = relay ? partOf(relay, situation) : 'by group';
  if (part === 'picture and voice' || part === 'voice') return STAGE_GROUP_ID;
  if (part !== 'by group') return BACKSTAGE_GROUP_ID;
  const isOwnDevice = userId !== '' && relay?.contributorUserId === userId;
  // A link's group is only for guests whom the operator lets in. All others start backstage.
  const linkKeys = relay?.autoApproved ? [] : [relay?.inviteId, relay?.inviteUrl, relay?.webUrl];
  const chosen = isOwnDevice && !groups.assigned[bus] ? STAGE_GROUP_ID : resolveGuestGroup(groups, bus, linkKeys);
  // The guests belong to the show of another Studio. The audience of this one hears those whom it sees.
  const group = situation.remoteProduction?.isLeading === false ? BACKSTAGE_GROUP_ID : chosen;
  return group === BACKSTAGE_GROUP_ID && groups.seen.includes(bus) ? STAGE_GROUP_ID : group;
};

/** Who of these takes part in the show, each with their group. */
export const guestsByGroup = (buses: readonly string[], choices: GuestChoices): GroupedGuest[] =>
  [...new Set(buses)].flatMap((bus) => {
    const relay = choices.relays.find((one) => busKeyOf(one) === guestIdOfBus(bus));
    const isHere = !relay || (isAdmitted(relay) && !isSilentAttendee(relay) && partOf(relay, choices) !== 'elsewhere');
    const isInAudience = choices.system === 'varbinar' && relay !== undefined && isAttendee(relay);
    return isHere ? { bus, group: groupOf(bus, relay, choices), isInAudience } : [];
  });

/** In a webinar, a group that was taken off the broadcast silences nobody: whoever is on stage is heard. */
export const groupsIn = ({ system }: Pick<StudioState, 'system'>, groups: GuestGroupState): GuestGroupState =>
  system === 'varbinar' ? { ...groups, onAir: {} } : groups;
