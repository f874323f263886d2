import { type GuestRelay, isAdmitted, sharerIdOf, withFields } from '../../remote';
import type { StudioState } from '../../runtime';
import { type ChannelMap, MICROPHONE_CHANNEL, RTMP_CHANNEL, type StudioAudioChannel } from '../channels';
import { guestBusId, isGuestBus, MASTER_BUS } from '../model/routing';
import { isMasterSilent } from '../model/solo';
import { groupHearsSource, groupHearsVoices, groupTarget, isGroupOnAir } from './guestGroups';
import { busKeyOf, relayOfChannel } from './guestRelays';
import { type GroupedGuest, type GuestChoices, groupsIn, guestsByGroup } from './guestsByGroup';
import { activeGuestKeys } from './relayChannels';

/** The keys that the operator has pressed, and who is there. */
export type Choices = GuestChoices &
  Pick<StudioState, 'channels'> & {
    /** The group for which "Talk" is held. */
    talkback: string | null;
  };

export type RoutedChannel = StudioAudioChannel & {
  /** The bus of the guest whose voice it is. */
  ownBus: string | null;
  /** Who may hear it: "master" are the viewers, each other bus is a guest. */
  sends: readonly string[];
  /** "Talk" is held, and only its group gets this microphone. */
  isForTalk: boolean;
};

export type Hearing = {
  guests: readonly GroupedGuest[];
  /** Without the voices of people who do not take part: those at the door, or in the webinar of another Studio. */
  channels: Readonly<Record<string, RoutedChannel>>;
};

/** The host's own voice. Whatever else plays in the room stays on air. */
export const isTalkMicrophone = (name: string, { isOwnPhone }: Pick<StudioAudioChannel, 'isOwnPhone'>): boolean =>
  name === MICROPHONE_CHANNEL || isOwnPhone === true;

const ownBusOf = (name: string, { type, sourceId }: StudioAudioChannel, relay: GuestRelay | undefined) => {
  // An encoder is heard like a guest, but hears nobody.
  if (type !== 'guest' || name === RTMP_CHANNEL) return null;
  // The sound of a guest's shared screen is like their voice: everybody but them hears it.
  if (isGuestBus(name)) return sharerIdOf(name);
  const id = relay ? busKeyOf(relay) : sourceId;
  return id ? guestBusId(id) : null;
};

const presentIn = (channels: ChannelMap, relays: readonly GuestRelay[]) =>
  Object.entries(channels).flatMap(([name, channel]) => {
    const relay = channel.type === 'guest' ? relayOfChannel(relays, name) : undefined;
    return relay && !isAdmitted(relay) ? [] : { name, channel, ownBus: ownBusOf(name, channel, relay) };
  });

/**
 * Who may hear each channel, before its mute, its fader and a solo. What the pictures decide comes in
 * `planBroadcastRoutes`. Whoever speaks from the audience of a webinar hears what the audience hears, and nothing of a
 * closed session. For guests, first comes "Talk", then what was set for one guest, for their group, and the group's rule.
 */
export const whoHears = ({ channels, talkback, ...choices }: Choices): Hearing => {
  const groups = groupsIn(choices, choices.groups);
  const present = presentIn(channels, choices.relays);
  const buses = [...present.flatMap(({ ownBus }) => ownBus ?? []), ...activeGuestKeys(choices.relays)];
  const guests = guestsByGroup(buses, { ...choices, groups });
  const isVeroSilent = isMasterSilent(channels);

  const routed = ({ name, channel, ownBus }: (typeof present)[number]): [string, RoutedChannel][] => {
    const speaker = guests.find(({ bus }) => bus === ownBus)?.group;
    if (ownBus && !speaker) return [];
    const exceptions = groups.exceptions[name] ?? {};
    const isForTalk = talkback !== null && isTalkMicrophone(name, channel);
    const isOnAir = speaker ? (exceptions[MASTER_BUS] ?? isGroupOnAir(groups, speaker)) : channel.isOnAir !== false;
    const isForViewers = isOnAir && !isForTalk;
    const reaches = ({ bus, group, isInAudience }: GroupedGuest): boolean => {
      if (bus === ownBus) return false;
      if (isInAudience && (isVeroSilent || !isForViewers)) return false;
      if (isForTalk) return group === talkback;
      const byRule = speaker ? groupHearsVoices(groups, group, speaker) : groupHearsSource(groups, group, name);
      return exceptions[bus] ?? exceptions[groupTarget(group)] ?? byRule;
    };
    const sends = [...(isForViewers ? [MASTER_BUS] : []), ...guests.filter(reaches).map(({ bus }) => bus)];
    return [[name, { ...channel, ownBus, sends, isForTalk }]];
  };
  return { guests, channels: Object.fromEntries(present.flatMap(routed)) };
};

/** Whether viewers hear somebody who waits at the door once they are let in, a show is on, and Vero is not muted. */
export const isHeardOnceLetIn = (relayId: string, { channels, ...choices }: Choices): boolean => {
  const groups = groupsIn(choices, choices.groups);
  const relays = choices.relays
    .filter(({ id }) => id === relayId)
    .map((relay) => withFields(relay, { admissionStatus: 'approved' }));
  // While Vero is muted, newcomers start backstage, whatever their link says.
  const keepsGroup = (bus: string) => !isMasterSilent(channels) || groups.assigned[bus] !== undefined;
  return guestsByGroup(activeGuestKeys(relays), { ...choices, relays, groups }).some(
    ({ bus, group }) => isGroupOnAir(groups, group) && keepsGroup(bus),
  );
};
