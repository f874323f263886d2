import { type ChannelMap, MICROPHONE_CHANNEL, mayCarryVoices } from '../channels';
import { whyUnheard } from '../guard/unheardVoice';
import { channelTitle } from './mixerViewModel';

const NAMES = new Intl.ListFormat('en-GB');

/**
 * Names what else may carry the operator's voice: "“USB Desk” is on." A desk or a DAW may carry the whole show, and the
 * Mic is then muted on purpose. Empty if there is nothing.
 */
export const othersOn = (channels: ChannelMap): string => {
  const open = Object.entries(channels).filter(
    ([name, channel]) =>
      name !== MICROPHONE_CHANNEL &&
      mayCarryVoices(name, channel) &&
      channel.connected !== false &&
      whyUnheard(channels, name) === undefined,
  );
  const names = open.map(([name, { label = name }]) => `“${channelTitle(label)}”`);
  return names.length > 0 ? `${NAMES.format(names)} ${names.length === 1 ? 'is' : 'are'} on.` : '';
};
