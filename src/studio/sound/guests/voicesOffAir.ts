import type { StudioState } from '../../runtime';
import { routedChannels } from '../model/routedChannels';
import { MASTER_BUS, ownBusOf } from '../model/routing';

/** The channels of a guest whom the routing keeps off the broadcast; none if it lets one of them through. */
export const voicesOffAir = ({ channels, relays }: Pick<StudioState, 'channels' | 'relays'>, bus: string): string[] => {
  const voices = routedChannels(channels, relays).filter((channel) => ownBusOf(channel) === bus);
  return voices.some(({ sends }) => sends?.includes(MASTER_BUS)) ? [] : voices.map(({ id }) => id);
};
