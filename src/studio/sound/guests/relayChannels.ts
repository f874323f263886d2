import {
  type GuestRelay,
  hasEnded,
  isAdmitted,
  isContributor,
  isRtmpInput,
  isSilentAttendee,
  visibleAttendeeIds,
} from '../../remote';
import type { ChannelMap, StudioAudioChannel } from '../channels';

/** All RTMP inputs share it. */
const RTMP_CHANNEL = 'OBS Audio';

export const guestAudioChannelName = (relay: GuestRelay): string =>
  isRtmpInput(relay)
    ? RTMP_CHANNEL
    : relay.audioChannelName || `${relay.guestName || relay.name || 'Phone Camera'} Audio`;

export const relayIdForChannel = (relays: readonly GuestRelay[], channelName: string): string | undefined =>
  relays
    .filter((relay) => guestAudioChannelName(relay) === channelName)
    .map(({ contributionId, id }) => (contributionId || id).trim())
    .find(Boolean);

export const isRelayAudioActive = (relay: GuestRelay): boolean => {
  if (isSilentAttendee(relay) && !visibleAttendeeIds.has(relay.id)) return false;
  if (isRtmpInput(relay)) return relay.activated === true;
  return isContributor(relay) && Boolean(relay.contributionId || (relay.slotId && !relay.slotId.startsWith('invite:')));
};

/** The buses on which guests hear the production without themselves. Whoever still waits at the door has none. */
export const activeGuestKeys = (relays: readonly GuestRelay[]): string[] =>
  relays
    .filter((relay) => isContributor(relay) && relay.contributionId && !isSilentAttendee(relay) && !hasEnded(relay))
    .filter(isAdmitted)
    .map(({ contributionId }) => `guest:${contributionId}`);

/** It came with its guest, and goes with them. */
export const isAutoGuestChannel = (_name: string, { type, ownership, removable }: StudioAudioChannel): boolean =>
  type === 'guest' && ownership === 'external' && removable === false;

/** The operator's or the mixer's own: it stays when a guest of the same name goes. */
export const isOwnedChannel = ({ type, ownership, removable }: StudioAudioChannel): boolean =>
  removable === true || ownership === 'mixer' || (type !== undefined && type !== 'guest');

const withoutChannels = (channels: ChannelMap, names: readonly string[]): ChannelMap =>
  Object.fromEntries(Object.entries(channels).filter(([name]) => !names.includes(name)));

/** One channel for each relay that is heard. Of two that share a name, the first has it. */
const reconcileGuestAudioChannels = (relays: readonly GuestRelay[], before: ChannelMap): ChannelMap => {
  const heard = relays.filter(isRelayAudioActive);
  const unheard = Object.entries(before)
    .filter(([name, channel]) => isAutoGuestChannel(name, channel) && !heard.map(guestAudioChannelName).includes(name))
    .map(([name]) => name);
  const channels = withoutChannels(before, unheard);
  for (const relay of heard.toReversed()) {
    const name = guestAudioChannelName(relay);
    const present = channels[name];
    const isResting = isRtmpInput(relay) && (relay.enabled === false || relay.stage === 'hidden');
    if (present ? isOwnedChannel(present) : isResting) continue;
    channels[name] = {
      ...(present ?? { gain: 75, muted: false, monitoring: true, mono: false }),
      type: 'guest',
      sourceId: relay.id,
      connected: true,
      removable: false,
      ownership: 'external',
    };
  }
  return channels;
};

export const removeRelays = <Relay extends GuestRelay>(
  relays: readonly Relay[],
  channels: ChannelMap,
  ids: readonly string[],
): { relays: Relay[]; channels: ChannelMap } => {
  const kept = relays.filter(({ id }) => !ids.includes(id));
  const stillHeard = kept.filter(isRelayAudioActive).map(guestAudioChannelName);
  const leaving = relays
    .filter(({ id }) => ids.includes(id))
    .map(guestAudioChannelName)
    .filter((name) => !stillHeard.includes(name) && !(channels[name] && isOwnedChannel(channels[name])));
  return { relays: kept, channels: reconcileGuestAudioChannels(kept, withoutChannels(channels, leaving)) };
};
