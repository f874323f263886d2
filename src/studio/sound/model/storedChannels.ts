import {
  type ChannelMap,
  COMPUTER_SOUND_CHANNEL,
  defaultChannels,
  GUEST_CHANNEL,
  MASTER_CHANNEL,
  MEDIA_CHANNEL,
  RTMP_CHANNEL,
  type StudioAudioChannel,
  SYSTEM_AUDIO_CHANNEL,
} from '../channels';
import { migrateMasterTaper } from './gainLaw';

const TYPES_WITH_A_SOURCE = [
  'screen-audio',
  'audio-interface',
  'manual-external',
  'guest',
  'system-audio',
  'camera-audio',
  'daw-audio',
];

const GUESTS_REMEMBERED = 100;

const ADDED_INPUTS = ['manual-external', 'audio-interface'];
/** Inputs that the operator has added, and that would not come back by themselves. */
const waitsForItsSource = ({ type = '', dawHint, sourceId }: StudioAudioChannel): boolean =>
  type === 'daw-audio' ? dawHint !== undefined : ADDED_INPUTS.includes(type) && Boolean(sourceId);

/** Guests, clips and shares get new channels when their sources start, so their saved channels are dropped. */
const isLegacyChannel = (name: string, channel: StudioAudioChannel): boolean =>
  !waitsForItsSource(channel) &&
  (!Object.hasOwn(defaultChannels, name) || TYPES_WITH_A_SOURCE.includes(channel.type ?? ''));

/** Somebody may be speaking into this input, so it starts muted. */
const asDisconnected = (channel: StudioAudioChannel): StudioAudioChannel =>
  ADDED_INPUTS.includes(channel.type ?? '') ? { ...channel, muted: true, connected: false } : channel;

export const loadChannelsWithDefaults = (stored: ChannelMap): ChannelMap => {
  const channels = { ...defaultChannels };
  for (const [name, channel] of Object.entries(stored)) {
    if (!isLegacyChannel(name, channel))
      channels[name] = name === MASTER_CHANNEL ? migrateMasterTaper(channel) : asDisconnected(channel);
  }
  return channels;
};

const COMES_AND_GOES = [SYSTEM_AUDIO_CHANNEL, COMPUTER_SOUND_CHANNEL, RTMP_CHANNEL];
const comesAndGoes = (name: string): boolean =>
  COMES_AND_GOES.includes(name) || name.startsWith(MEDIA_CHANNEL) || name.startsWith(GUEST_CHANNEL);

/** The operator's settings of the channels that come and go by themselves, so that a muted one comes back muted. */
export const restingChannelsOf = (channels: ChannelMap): ChannelMap =>
  Object.fromEntries(
    Object.entries(channels)
      .filter(([name]) => comesAndGoes(name))
      .map(([name, { gain, muted, isOnAir, listen }]) => [
        name,
        { gain, muted, ...(isOnAir === false && { isOnAir }), ...(listen !== undefined && { listen }) },
      ]),
  );

/** Every guest leaves a channel that nobody else will ever use, so only the latest are kept. */
export const withoutForgottenGuests = (resting: ChannelMap): ChannelMap => {
  const guests = Object.keys(resting).filter((name) => name.startsWith(GUEST_CHANNEL));
  const forgotten = new Set(guests.slice(0, -GUESTS_REMEMBERED));
  return Object.fromEntries(Object.entries(resting).filter(([name]) => !forgotten.has(name)));
};
