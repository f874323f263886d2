import {
  type GuestRelay,
  guestNameOf,
  hasEnded,
  isAdmitted,
  isContributor,
  isInviteSlot,
  isRtmpInput,
  isSilentAttendee,
  keepUnchanged,
  mayHaveSameLink,
} from '../../remote';
import type { StudioState } from '../../runtime';
import { type ChannelMap, RTMP_CHANNEL, type StudioAudioChannel, UNITY_FADER } from '../channels';
import { guestBusId } from '../model/routing';
import { restingChannelsOf } from '../model/storedChannels';

export const guestAudioChannelName = (relay: GuestRelay): string =>
  isRtmpInput(relay) ? RTMP_CHANNEL : relay.audioChannelName || `${guestNameOf(relay) || 'Phone Camera'} Audio`;

/** Whether a guest or encoder has a channel. A guest who has not been admitted has none. */
export const isRelayAudioActive = (relay: GuestRelay): boolean => {
  if (!isAdmitted(relay)) return false;
  if (isSilentAttendee(relay)) return false;
  if (isRtmpInput(relay)) return relay.activated === true;
  return isContributor(relay) && Boolean(relay.contributionId || (relay.slotId && !isInviteSlot(relay)));
};

/** The buses on which guests hear the production without themselves. A guest who has not been admitted has none. */
export const activeGuestKeys = (relays: readonly GuestRelay[]): string[] =>
  relays
    .filter((relay) => isContributor(relay) && relay.contributionId && !isSilentAttendee(relay) && !hasEnded(relay))
    .filter(isAdmitted)
    .map(({ contributionId = '' }) => guestBusId(contributionId));

/** A channel that was created for a guest, and is removed with them. */
const isAutoGuestChannel = ({ type, ownership, removable }: StudioAudioChannel): boolean =>
  type === 'guest' && ownership === 'external' && removable === false;

/** A channel of the operator or the mixer. It stays when a guest of the same name leaves. */
const isOwnedChannel = ({ type, ownership, removable }: StudioAudioChannel): boolean =>
  removable === true || ownership === 'mixer' || (type !== undefined && type !== 'guest');

const withoutChannels = (channels: ChannelMap, names: readonly string[]): ChannelMap =>
  Object.fromEntries(Object.entries(channels).filter(([name]) => !names.includes(name)));

const NEW_CHANNEL = { gain: UNITY_FADER, muted: false, monitoring: true, mono: false };

type Mixer = Pick<StudioState, 'channels' | 'restingChannels'>;

/**
 * Whether a guest is muted, also before they have a channel. Whoever was muted and loads their page again may be listed as
 * somebody new beside their old connection, so a newcomer is muted while every other device that their account has on this
 * link is.
 */
export const isGuestChannelMuted = (
  relay: GuestRelay,
  relays: readonly GuestRelay[],
  { channels, restingChannels }: Mixer,
): boolean => {
  const settingsOf = (one: GuestRelay) => {
    const name = guestAudioChannelName(one);
    return channels[name] ?? restingChannels[name];
  };
  const own = settingsOf(relay);
  if (own || !relay.contributorUserId) return own?.muted === true;
  const others = relays.filter(
    (other) =>
      other.id !== relay.id &&
      other.contributorUserId === relay.contributorUserId &&
      mayHaveSameLink(other, relay) &&
      settingsOf(other),
  );
  return others.length > 0 && others.every((other) => other.remoteAudioMuted || settingsOf(other)?.muted);
};

/**
 * Keeps one channel for each guest or encoder that is heard. If two share a name, the first has it. The settings of
 * those who leave are kept, so that a muted guest comes back muted.
 */
export const reconcileGuestAudioChannels = (
  relays: readonly GuestRelay[],
  { channels: before, restingChannels }: Mixer,
): Mixer => {
  const heard = relays.filter(isRelayAudioActive);
  const names = new Set(heard.map(guestAudioChannelName));
  const unheard = Object.entries(before).flatMap(([name, channel]) =>
    isAutoGuestChannel(channel) && !names.has(name) ? name : [],
  );
  const channels = unheard.length > 0 ? withoutChannels(before, unheard) : { ...before };
  for (const relay of heard.toReversed()) {
    const name = guestAudioChannelName(relay);
    const present = channels[name];
    const isResting = isRtmpInput(relay) && (relay.enabled === false || relay.stage === 'hidden');
    if (present ? isOwnedChannel(present) : isResting) continue;
    channels[name] = keepUnchanged(present, {
      ...(present ?? {
        ...NEW_CHANNEL,
        ...restingChannels[name],
        // By the channels before: devices that are listed for the first time together do not mute each other.
        muted: isGuestChannelMuted(relay, relays, { channels: before, restingChannels }),
      }),
      type: 'guest',
      ...(isContributor(relay) && { label: guestNameOf(relay) || 'Guest' }),
      ...(relay.ownerDevice && { isOwnPhone: true }),
      sourceId: relay.id,
      connected: true,
      removable: false,
      ownership: 'external',
    });
  }
  const left = restingChannelsOf(Object.fromEntries(unheard.map((name) => [name, before[name] ?? NEW_CHANNEL])));
  return {
    channels: keepUnchanged(before, channels),
    restingChannels: unheard.length > 0 ? { ...restingChannels, ...left } : restingChannels,
  };
};
