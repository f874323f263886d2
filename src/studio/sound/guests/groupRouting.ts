import { type Store, watchFields } from '../../../store';
import { type GuestRelay, isAdmitted, isSilentAttendee } from '../../remote';
import type { StudioState } from '../../runtime';
import { isMicLikeChannel } from '../channels';
import { routedChannels } from '../model/routedChannels';
import { guestIdOfBus, listMixerBuses, MASTER_BUS, ownBusOf, type RoutedChannel } from '../model/routing';
import type { GuestGroupStore } from './guestGroupStore';
import {
  computeGroupSends,
  type GroupedGuest,
  type GuestGroupState,
  resolveGuestGroup,
  STAGE_GROUP_ID,
} from './guestGroups';
import { busKeyOf } from './guestRelays';
import { activeGuestKeys } from './relayChannels';

/** The admitted guests, each in their group. */
export const guestsByGroup = (
  channels: readonly RoutedChannel[],
  relays: readonly GuestRelay[],
  groups: GuestGroupState,
  userId: string,
): GroupedGuest[] =>
  listMixerBuses(channels, activeGuestKeys(relays)).flatMap((bus) => {
    const guestId = guestIdOfBus(bus);
    const relay = relays.find((one) => busKeyOf(one) === guestId);
    if (!guestId || (relay && (!isAdmitted(relay) || isSilentAttendee(relay)))) return [];
    const belongsOnStage = relay?.webinarRole || (userId && relay?.contributorUserId === userId);
    // Studio assigns guests who join without approval to Backstage. If one has a role in the webinar, the host has
    // brought them on stage since.
    const isAssigned = groups.assigned[bus] && !(relay?.autoApproved && relay.webinarRole);
    if (belongsOnStage && !isAssigned) return { bus, group: STAGE_GROUP_ID };
    // A link's group is only for guests whom the operator lets in. All others start backstage.
    const linkKeys = relay?.autoApproved ? [] : [relay?.inviteId, relay?.inviteUrl, relay?.webUrl];
    return { bus, group: resolveGuestGroup(groups, bus, linkKeys) };
  });

const isSameSet = (first: readonly string[] | undefined, second: readonly string[]) =>
  first?.length === second.length && second.every((send) => first.includes(send));

type Given = {
  store: Store<StudioState>;
  groups: Pick<GuestGroupStore, 'getState' | 'getTalkback' | 'subscribe'>;
  userId: string;
};

/**
 * Keeps the send lists of all channels as the groups require, from the first guest on. It must run before the mix
 * follows a change, or a guest who is let in backstage would be on air for a moment.
 */
export const followGuestGroups = ({ store, groups, userId }: Given) => {
  let hasStarted = false;

  const follow = () => {
    const { channels, relays } = store.getState();
    const routed = routedChannels(channels, relays);
    const state = groups.getState();
    const talkback = groups.getTalkback();
    const guests = guestsByGroup(routed, relays, state, userId);
    // A page that crashed during a talkback has left its microphones off air.
    const isTalkbackLeft = Object.values(channels).some((channel) => channel.onAirWithoutTalkback !== undefined);
    hasStarted ||= guests.length > 0 || talkback !== null || isTalkbackLeft;
    if (!hasStarted) return;

    const described = routed.map((channel) => ({
      key: channel.id,
      ownBus: ownBusOf(channel),
      isMicrophone: isMicLikeChannel(channel.id, channel),
      onAir: channels[channel.id]?.onAirWithoutTalkback ?? channel.sends?.includes(MASTER_BUS) ?? true,
    }));
    const wanted = computeGroupSends({ channels: described, guests, state, talkback });
    const changed = described.flatMap(({ key, isMicrophone, onAir }) => {
      const channel = channels[key];
      const sends = wanted[key] ?? [];
      const onAirWithoutTalkback = talkback && isMicrophone ? onAir : undefined;
      const isSame = isSameSet(channel?.sends, sends) && channel?.onAirWithoutTalkback === onAirWithoutTalkback;
      return !channel || isSame ? [] : [[key, { ...channel, sends, onAirWithoutTalkback }] as const];
    });
    if (changed.length > 0)
      store.update((now) => ({ ...now, channels: { ...channels, ...Object.fromEntries(changed) } }));
  };

  const stops = [watchFields(store, ['channels', 'relays'], follow), groups.subscribe(follow)];
  follow();
  return {
    hasStarted: () => hasStarted,
    dispose: () => {
      for (const stop of stops) stop();
    },
  };
};
