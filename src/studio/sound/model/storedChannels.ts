import { type ChannelMap, defaultChannels, MASTER_CHANNEL, type StudioAudioChannel } from '../channels';
import { migrateMasterTaper } from './gainLaw';

const OF_A_SOURCE = [
  ...['screen-audio', 'audio-interface', 'manual-external', 'guest'],
  ...['system-audio', 'camera-audio', 'daw-audio'],
];

/** Inputs, guests and media get their channels when their sources start. Only a DAW's channel waits for its source. */
const isLegacyChannel = (name: string, { type = '', dawHint }: StudioAudioChannel): boolean =>
  !(type === 'daw-audio' && dawHint) && (!Object.hasOwn(defaultChannels, name) || OF_A_SOURCE.includes(type));

/** A solo does not outlive its window: the mutes that it would give back are gone. */
export const loadChannelsWithDefaults = (stored: ChannelMap): ChannelMap => {
  const channels = { ...defaultChannels };
  for (const [name, { soloed: _soloed, ...channel }] of Object.entries(stored)) {
    if (!isLegacyChannel(name, channel))
      channels[name] = name === MASTER_CHANNEL ? migrateMasterTaper(channel) : channel;
  }
  return channels;
};
