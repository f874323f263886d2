/*
 * Decides which guests are heard and keeps the mixer's guest channels in step with them. Relay and
 * channel are tied together by the channel's name alone, so every comparison here goes through
 * `guestAudioChannelName`. Removing relays first drops the channels that nobody else uses, then
 * reconciles the rest with the relays that stay. Channels that the operator or the mixer owns are
 * left as they are.
 */
import type { ChannelMap, StudioAudioChannel } from '../sound';
import { isSilentAttendee, visibleAttendeeIds } from './attendees';
import { type GuestRelay, hasEnded, isAdmitted, isContributor, isRtmpInput } from './relay';

/** All RTMP inputs share it. */
const RTMP_CHANNEL = 'OBS Audio';

type Mix = { channels: ChannelMap; audioLevels: Record<string, number> };

/**
 * Without an `audioChannelName` the guest's name serves, so two guests called "Anna" would share
 * "Anna Audio".
 */
export const guestAudioChannelName = (relay: GuestRelay): string =>
  isRtmpInput(relay)
    ? RTMP_CHANNEL
    : relay.audioChannelName || `${relay.guestName || relay.name || 'Phone Camera'} Audio`;

/**
 * Where several relays share the channel, the first one with an id that is not blank answers for
 * it.
 */
export const relayIdForChannel = (relays: readonly GuestRelay[], channelName: string): string | undefined =>
  relays
    .filter((relay) => guestAudioChannelName(relay) === channelName)
    .map(({ contributionId, id }) => (contributionId || id).trim())
    .find(Boolean);

export const isRelayAudioActive = (relay: GuestRelay): boolean => {
  if (isSilentAttendee(relay) && !visibleAttendeeIds.has(relay.id)) return false;
  if (isRtmpInput(relay)) return relay.activated === true;
  // Without a contribution a slot is enough, unless its id marks it as an invitation.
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

/**
 * Returns new maps, so the caller's stay unchanged when channels are added to the result.
 */
const withoutChannels = ({ channels, audioLevels }: Mix, names: readonly string[]): Mix => {
  const without = <Value>(map: Record<string, Value>) =>
    Object.fromEntries(Object.entries(map).filter(([name]) => !names.includes(name)));
  return { channels: without(channels), audioLevels: without(audioLevels) };
};

/** One channel for each relay that is heard. Of two that share a name, the first has it. */
const reconcileGuestAudioChannels = (relays: readonly GuestRelay[], mix: Mix): Mix => {
  const heard = relays.filter(isRelayAudioActive);
  const unheard = Object.entries(mix.channels)
    .filter(([name, channel]) => isAutoGuestChannel(name, channel) && !heard.map(guestAudioChannelName).includes(name))
    .map(([name]) => name);
  const { channels, audioLevels } = withoutChannels(mix, unheard);
  // Backwards, because the last write wins: if A and B share a name, B is written first and A then
  // replaces its `sourceId`.
  for (const relay of heard.toReversed()) {
    const name = guestAudioChannelName(relay);
    const present = channels[name];
    const isResting = isRtmpInput(relay) && (relay.enabled === false || relay.stage === 'hidden');
    // An owned channel is not taken over. An RTMP input that is disabled or hidden gets no new
    // channel, but one that exists already stays and is refreshed.
    if (present ? isOwnedChannel(present) : isResting) continue;
    // The present channel is spread first, so its gain and mute survive, while the fields after it
    // are set anew.
    channels[name] = {
      ...(present ?? { gain: 75, muted: false, monitoring: true, mono: false }),
      type: 'guest',
      sourceId: relay.id,
      connected: true,
      removable: false,
      ownership: 'external',
    };
    audioLevels[name] ??= 0;
  }
  return { channels, audioLevels };
};

export const removeRelays = <Relay extends GuestRelay>(
  relays: readonly Relay[],
  channels: ChannelMap,
  audioLevels: Mix['audioLevels'],
  ids: readonly string[],
): Mix & { relays: Relay[] } => {
  const kept = relays.filter(({ id }) => !ids.includes(id));
  // With two activated RTMP inputs, removing one must not take away the channel that the other
  // still uses.
  const stillHeard = kept.filter(isRelayAudioActive).map(guestAudioChannelName);
  // This reaches further than the reconciling below, which drops only channels marked as external
  // and not removable. Here an unmarked channel goes too, and so does a level without a channel.
  const leaving = relays
    .filter(({ id }) => ids.includes(id))
    .map(guestAudioChannelName)
    .filter((name) => !stillHeard.includes(name) && !(channels[name] && isOwnedChannel(channels[name])));
  return { relays: kept, ...reconcileGuestAudioChannels(kept, withoutChannels({ channels, audioLevels }, leaving)) };
};
