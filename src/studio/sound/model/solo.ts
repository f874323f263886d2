import { type ChannelMap, MASTER_CHANNEL, mayCarryVoices, type StudioAudioChannel } from '../channels';
import { isFaderDown } from './gainLaw';

/** Also the name of a channel that has just gone: the others stay silent until the solo is over. */
export const soloedChannelOf = (channels: ChannelMap): string | undefined => channels[MASTER_CHANNEL]?.solo;

/** Whether another channel is soloed. */
export const isOverruled = (channels: ChannelMap, name: string): boolean =>
  name !== MASTER_CHANNEL && (soloedChannelOf(channels) ?? name) !== name;

/** Whether nobody hears a channel, because of its own mute or a solo. */
export const isSilent = (channels: ChannelMap, name: string): boolean =>
  channels[name]?.muted !== false || isOverruled(channels, name);

/** Whether "Mute Vero" or the Master's fader keeps everything from the audience. */
export const isMasterSilent = ({ [MASTER_CHANNEL]: master }: ChannelMap): boolean =>
  master !== undefined && (master.muted || isFaderDown(master.gain));

export const withChannelFields = (
  channels: ChannelMap,
  name: string,
  fields: Partial<StudioAudioChannel>,
): ChannelMap => {
  const channel = channels[name];
  if (!channel) return channels;
  return { ...channels, [name]: { ...channel, ...fields, ...(fields.muted === false && { closedBySolo: undefined }) } };
};

/**
 * The channels after a solo that ended by itself, and as they are saved. Nobody has pressed a key, so the microphones
 * and DAW tracks that it had silenced stay muted.
 */
export const withSoloOver = (channels: ChannelMap): ChannelMap => {
  if (soloedChannelOf(channels) === undefined) return channels;
  const closed = Object.entries(channels).map(([name, channel]) => {
    const wasSilenced = isOverruled(channels, name) && !channel.muted && mayCarryVoices(name, channel);
    return [name, wasSilenced ? { ...channel, muted: true, closedBySolo: true } : channel] as const;
  });
  return withChannelFields(Object.fromEntries(closed), MASTER_CHANNEL, { solo: undefined });
};

/** The channels that a solo has left muted, until each is unmuted. */
export const listClosedBySolo = (channels: ChannelMap): string[] =>
  Object.entries(channels).flatMap(([name, channel]) => (channel.closedBySolo && channel.muted ? name : []));
