import { type ChannelMap, MICROPHONE_CHANNEL, mayCarryVoices } from '../channels';
import { type UnheardBecause, whyUnheard } from '../guard/unheardVoice';
import { channelTitle } from './mixerViewModel';

const NAMES = new Intl.ListFormat('en-GB');

/** Names the connected inputs and DAW tracks besides the Mic that are heard, or are unheard for this reason. */
const others = (channels: ChannelMap, because: UnheardBecause | undefined, are: string): string => {
  const found = Object.entries(channels).filter(
    ([name, channel]) =>
      name !== MICROPHONE_CHANNEL &&
      mayCarryVoices(name, channel) &&
      channel.connected !== false &&
      whyUnheard(channels, name) === because,
  );
  const names = found.map(([name, { label = name }]) => `“${channelTitle(label)}”`);
  return names.length > 0 ? `${NAMES.format(names)} ${names.length === 1 ? 'is' : 'are'} ${are}.` : '';
};

/** "“USB Desk” is on." A desk or a DAW may carry the whole show, and the Mic is then muted on purpose. */
export const othersOn = (channels: ChannelMap): string => others(channels, undefined, 'on');

/** "“USB Desk” is muted." It is so at each start, and whoever opens only the Mic would send out the wrong sound. */
export const othersMuted = (channels: ChannelMap): string => others(channels, 'muted', 'muted');
