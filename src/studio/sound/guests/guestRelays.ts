import { type GuestRelay, isContributor, isRtmpInput } from '../../remote';
import { type ChannelMap, guestChannelId } from '../channels';
import { guestAudioChannelName } from './relayChannels';

export const busKeyOf = ({ contributionId, id }: GuestRelay): string => (contributionId || id).trim();

/** The guest or encoder whose voice a channel carries. */
export const relayOfChannel = (relays: readonly GuestRelay[], channel: string): GuestRelay | undefined =>
  relays.find(
    (relay) =>
      (isContributor(relay) || isRtmpInput(relay)) &&
      (guestAudioChannelName(relay) === channel || guestChannelId(busKeyOf(relay)) === channel),
  );

export const isPhoneGuestChannelMuted = (relays: readonly GuestRelay[], channels: ChannelMap, name: string) => {
  const relay = relayOfChannel(relays, name);
  if (!relay || !isContributor(relay)) return false;
  return Boolean(relay.remoteAudioMuted || relay.contributorSelfMuted || channels[name]?.muted);
};
