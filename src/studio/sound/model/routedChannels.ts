import { type GuestRelay, isAdmitted } from '../../remote';
import { type ChannelMap, MASTER_CHANNEL, RTMP_CHANNEL, typeOfChannel } from '../channels';
import { busKeyOf, relayOfChannel } from '../guests/guestRelays';
import type { RoutedChannel } from './routing';

/**
 * The channels that take part in the routing. The channel of a guest who is not admitted does not, since it would open
 * their bus.
 */
export const routedChannels = (channels: ChannelMap, relays: readonly GuestRelay[]): RoutedChannel[] =>
  Object.entries(channels).flatMap(([id, channel]) => {
    const type = typeOfChannel(id, channel);
    const relay = type === 'guest' ? relayOfChannel(relays, id) : undefined;
    if (id === MASTER_CHANNEL || (relay && !isAdmitted(relay))) return [];
    // An encoder is heard like a guest, but hears nobody.
    const sourceId = id === RTMP_CHANNEL ? undefined : relay ? busKeyOf(relay) : channel.sourceId;
    return [{ id, type, sourceId, sends: channel.sends }];
  });
