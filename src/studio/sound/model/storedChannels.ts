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
import { wantedMute } from './solo';

const OF_A_SOURCE = [
  ...['screen-audio', 'audio-interface', 'manual-external', 'guest'],
  ...['system-audio', 'camera-audio', 'daw-audio'],
];

const GUESTS_REMEMBERED = 100;

const ADDED_INPUTS = ['manual-external', 'audio-interface'];
/** What the operator has added, and nobody would start again. */
const waitsForItsSource = ({ type = '', dawHint, sourceId }: StudioAudioChannel): boolean =>
  type === 'daw-audio' ? dawHint !== undefined : ADDED_INPUTS.includes(type) && Boolean(sourceId);

/** Guests, media and shares get their channels when their sources start. */
const isLegacyChannel = (name: string, channel: StudioAudioChannel): boolean =>
  !waitsForItsSource(channel) && (!Object.hasOwn(defaultChannels, name) || OF_A_SOURCE.includes(channel.type ?? ''));

/** Somebody may speak there, whom nobody has asked yet. */
const asItWaits = (channel: StudioAudioChannel): StudioAudioChannel =>
  ADDED_INPUTS.includes(channel.type ?? '') ? { ...channel, muted: true, connected: false } : channel;

/** A solo does not outlive its window. */
export const loadChannelsWithDefaults = (stored: ChannelMap): ChannelMap => {
  const channels = { ...defaultChannels };
  for (const [name, { soloed: _soloed, ...channel }] of Object.entries(stored)) {
    if (!isLegacyChannel(name, channel))
      channels[name] = name === MASTER_CHANNEL ? migrateMasterTaper(channel) : asItWaits(channel);
  }
  return channels;
};

const COMES_AND_GOES = [SYSTEM_AUDIO_CHANNEL, COMPUTER_SOUND_CHANNEL, RTMP_CHANNEL];
const comesAndGoes = (name: string): boolean =>
  COMES_AND_GOES.includes(name) || name.startsWith(MEDIA_CHANNEL) || name.startsWith(GUEST_CHANNEL);

/** What the operator has set on the channels that come and go by themselves: one that was muted comes back muted. */
export const restingChannelsOf = (channels: ChannelMap): ChannelMap =>
  Object.fromEntries(
    Object.entries(channels)
      .filter(([name]) => comesAndGoes(name))
      .map(([name, { sends, ...channel }]) => [
        name,
        { gain: channel.gain, muted: wantedMute(channel), ...(sends && { sends }) },
      ]),
  );

/** Each guest has a channel of their own, which nobody else will ever have. */
export const withoutForgottenGuests = (resting: ChannelMap): ChannelMap => {
  const guests = Object.keys(resting).filter((name) => name.startsWith(GUEST_CHANNEL));
  const forgotten = new Set(guests.slice(0, -GUESTS_REMEMBERED));
  return Object.fromEntries(Object.entries(resting).filter(([name]) => !forgotten.has(name)));
};
