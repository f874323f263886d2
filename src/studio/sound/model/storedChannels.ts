import {
  type ChannelMap,
  COMPUTER_SOUND_CHANNEL,
  defaultChannels,
  MASTER_CHANNEL,
  MEDIA_CHANNEL,
  type StudioAudioChannel,
  SYSTEM_AUDIO_CHANNEL,
} from '../channels';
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

const isOfClip = (name: string): boolean => name.startsWith(MEDIA_CHANNEL);

/** What the operator has set on the channels that come and go by themselves: one that was muted comes back muted. */
export const restingChannelsOf = (channels: ChannelMap): ChannelMap =>
  Object.fromEntries(
    [SYSTEM_AUDIO_CHANNEL, COMPUTER_SOUND_CHANNEL, ...Object.keys(channels).filter(isOfClip)].flatMap((name) => {
      const { gain, muted, sends } = channels[name] ?? {};
      return gain === undefined || muted === undefined ? [] : [[name, { gain, muted, ...(sends && { sends }) }]];
    }),
  );
