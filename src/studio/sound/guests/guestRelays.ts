import { type GuestRelay, isAdmitted, isContributor, isGuestGone, isRtmpInput, isSharedScreen } from '../../remote';
import type { StudioState } from '../../runtime';
import { type ChannelMap, guestChannelId, mayCarryVoices, type StudioAudioChannel } from '../channels';
import { isMasterSilent, isSilent } from '../model/solo';
import { guestAudioChannelName } from './relayChannels';

export const busKeyOf = ({ contributionId, id }: GuestRelay): string => (contributionId || id).trim();

/** A guest is heard whether they are seen or not. An encoder or a guest's shared screen is heard with its picture. */
export const isHeardUnseen = (relay: GuestRelay): boolean =>
  isContributor(relay) && isAdmitted(relay) && !isGuestGone(relay) && !isSharedScreen(relay);

/** The guest or encoder whose voice a channel carries. */
export const relayOfChannel = (relays: readonly GuestRelay[], channel: string): GuestRelay | undefined =>
  relays.find(
    (relay) =>
      (isContributor(relay) || isRtmpInput(relay)) &&
      (guestAudioChannelName(relay) === channel || guestChannelId(busKeyOf(relay)) === channel),
  );

/** Whether an admitted guest is there. The operator's own phone does not count. */
export const hasGuest = (relays: readonly GuestRelay[]): boolean =>
  relays.some(
    (relay) =>
      isContributor(relay) &&
      Boolean(relay.contributionId) &&
      !relay.ownerDevice &&
      isAdmitted(relay) &&
      !isGuestGone(relay) &&
      relay.status !== 'offline',
  );

/**
 * Whether the guests cannot hear the host, who may also speak through a desk or a DAW. In a webinar, the audience hears
 * the host through the Master, so that counts, too.
 */
export const isHostMuted = ({ channels, system }: Pick<StudioState, 'channels' | 'system'>): boolean => {
  const isOpen = ([name, channel]: [string, StudioAudioChannel]): boolean =>
    mayCarryVoices(name, channel) && !isSilent(channels, name) && channel.connected !== false && !channel.error;
  return (system === 'varbinar' && isMasterSilent(channels)) || !Object.entries(channels).some(isOpen);
};

/** Whether a guest or an encoder is muted: in the mixer, by the operator or by themselves. */
export const isRelayMuted = (relays: readonly GuestRelay[], channels: ChannelMap, name: string): boolean => {
  const relay = relayOfChannel(relays, name);
  if (!relay) return false;
  const isMutedAfar = isContributor(relay) && (relay.remoteAudioMuted || relay.contributorSelfMuted);
  return Boolean(isMutedAfar || channels[name]?.muted);
};
