import { type Store, watchFields } from '../../../store';
import { isLayerOn } from '../../composition';
import type { OnAir } from '../../program';
import {
  type GuestRelay,
  isAdmitted,
  isContributor,
  isSharedScreen,
  isSilentAttendee,
  partOf,
  withFields,
} from '../../remote';
import { type StudioState, watchShowStart } from '../../runtime';
import { isMicLikeChannel } from '../channels';
import { showOf } from '../guard/unheardVoice';
import { routedChannels } from '../model/routedChannels';
import { guestBusId, guestIdOfBus, listMixerBuses, MASTER_BUS, ownBusOf } from '../model/routing';
import type { GuestGroupStore } from './guestGroupStore';
import {
  BACKSTAGE_GROUP_ID,
  computeGroupSends,
  type GroupedGuest,
  type GuestGroupState,
  isGroupOnAir,
  resolveGuestGroup,
  STAGE_GROUP_ID,
} from './guestGroups';
import { busKeyOf } from './guestRelays';
import { activeGuestKeys } from './relayChannels';

type Situation = Pick<StudioState, 'channels' | 'relays' | 'system' | 'remoteProduction'>;

/** The admitted guests, each in the group by which they are heard. In a webinar, their role decides. */
export const guestsByGroup = (situation: Situation, groups: GuestGroupState, userId: string): GroupedGuest[] => {
  const { channels, relays, remoteProduction } = situation;
  const groupOf = (bus: string, relay: GuestRelay | undefined): string => {
    const part = relay ? partOf(relay, situation) : 'by group';
    if (part === 'picture and voice' || part === 'voice') return STAGE_GROUP_ID;
    if (part !== 'by group') return BACKSTAGE_GROUP_ID;
    const isOwnDevice = userId !== '' && relay?.contributorUserId === userId;
    // A link's group is only for guests whom the operator lets in. All others start backstage.
    const linkKeys = relay?.autoApproved ? [] : [relay?.inviteId, relay?.inviteUrl, relay?.webUrl];
    const chosen = isOwnDevice && !groups.assigned[bus] ? STAGE_GROUP_ID : resolveGuestGroup(groups, bus, linkKeys);
    // The guests belong to the show of another Studio. The audience of this one hears those whom it sees.
    const group = remoteProduction?.isLeading === false ? BACKSTAGE_GROUP_ID : chosen;
    return group === BACKSTAGE_GROUP_ID && groups.seen.includes(bus) ? STAGE_GROUP_ID : group;
  };
  return listMixerBuses(routedChannels(channels, relays), activeGuestKeys(relays)).flatMap((bus) => {
    const guestId = guestIdOfBus(bus);
    const relay = relays.find((one) => busKeyOf(one) === guestId);
    if (!guestId || (relay && (!isAdmitted(relay) || isSilentAttendee(relay)))) return [];
    if (relay && partOf(relay, situation) === 'elsewhere') return [];
    return { bus, group: groupOf(bus, relay) };
  });
};

/** Whether viewers hear somebody who waits at the door as soon as they are let in. */
export const isHeardOnceLetIn = (
  relayId: string,
  situation: Situation,
  groups: GuestGroupState,
  userId: string,
): boolean => {
  const relays = situation.relays
    .filter(({ id }) => id === relayId)
    .map((relay) => withFields(relay, { admissionStatus: 'approved' }));
  // Without channels, nobody else is listed.
  return guestsByGroup({ ...situation, relays, channels: {} }, groups, userId).some(({ group }) =>
    isGroupOnAir(groups, group),
  );
};

/** In a webinar, a group that was taken off the broadcast silences nobody: whoever is on stage is heard. */
export const groupsIn = ({ system }: Pick<StudioState, 'system'>, groups: GuestGroupState): GuestGroupState =>
  system === 'varbinar' ? { ...groups, onAir: {} } : groups;

const isSameSet = (first: readonly string[] | undefined, second: readonly string[]) =>
  first?.length === second.length && second.every((send) => first.includes(send));

type Given = {
  store: Store<StudioState>;
  groups: Pick<GuestGroupStore, 'getState' | 'getTalkback' | 'subscribe' | 'setSeen' | 'move'>;
  onAir: Pick<Store<Pick<OnAir, 'composition'>>, 'getState' | 'subscribe'>;
  /** Takes a guest out of the picture in every scene. */
  hideGuest: (relayId: string) => void;
  userId: string;
  /** This page goes on with the show of another one. */
  hasBegun: boolean;
};

const FIELDS = [
  'channels',
  'relays',
  'system',
  'remoteProduction',
  'isVero',
  'isRecordingLocal',
  'contributorSession',
] as const;

/**
 * Keeps the send lists of all channels as the groups require, from the first guest on. It must run before the mix
 * follows a change, or a guest who is let in backstage would be on air for a moment.
 */
export const followGuestGroups = ({ store, groups, onAir, hideGuest, userId, hasBegun }: Given) => {
  let hasStarted = false;
  const busOf = (relay: GuestRelay) => guestBusId(busKeyOf(relay));

  /** Whoever comes into the picture of a show is heard from then on, also when the picture changes. */
  const noteSeen = () => {
    const state = store.getState();
    if (!showOf(state)) return;
    const { remoteSources } = onAir.getState().composition;
    const isSeen = (relay: GuestRelay) =>
      isContributor(relay) &&
      isAdmitted(relay) &&
      !isSharedScreen(relay) &&
      partOf(relay, state) === 'by group' &&
      remoteSources.some((layer) => layer.relayId === relay.id && isLayerOn(layer));
    const { seen } = groups.getState();
    const news = state.relays
      .filter(isSeen)
      .map(busOf)
      .filter((bus) => !seen.includes(bus));
    if (news.length > 0) groups.setSeen([...seen, ...news]);
  };

  const follow = () => {
    noteSeen();
    const { channels, relays } = store.getState();
    const routed = routedChannels(channels, relays);
    const state = groupsIn(store.getState(), groups.getState());
    const talkback = groups.getTalkback();
    const guests = guestsByGroup(store.getState(), state, userId);
    // A page that crashed during a talkback has left its microphones off air.
    const isTalkbackLeft = Object.values(channels).some((channel) => channel.onAirWithoutTalkback !== undefined);
    hasStarted ||= guests.length > 0 || talkback !== null || isTalkbackLeft;
    if (!hasStarted) return;

    const described = routed.map((channel) => ({
      key: channel.id,
      ownBus: ownBusOf(channel),
      isMicrophone: isMicLikeChannel(channel.id, channel) || channels[channel.id]?.isOwnPhone === true,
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

  const stops = [
    watchFields(store, FIELDS, follow),
    groups.subscribe(follow),
    onAir.subscribe(noteSeen),
    // A recording may have begun before, and its "Starting soon" must not carry what guests say among themselves.
    watchShowStart(store, { onPress: () => groups.setSeen([]) }, hasBegun),
  ];
  follow();
  return {
    hasStarted: () => hasStarted,
    /** By the operator's hand. Whoever goes backstage during a show also leaves the picture. */
    moveGuest: (bus: string, group: string): void => {
      const relay = store.getState().relays.find((one) => busOf(one) === bus);
      const isSeen = showOf(store.getState()) !== undefined && groups.getState().seen.includes(bus);
      if (relay && isSeen && group === BACKSTAGE_GROUP_ID) hideGuest(relay.id);
      groups.move(bus, group);
    },
    dispose: () => {
      for (const stop of stops) stop();
    },
  };
};
