import { type ChannelMap, MASTER_CHANNEL, mayCarryVoices, type StudioAudioChannel } from '../channels';

const isInput = (name: string): boolean => name !== MASTER_CHANNEL;

/** The mute that the operator has set, whatever a solo does to the channel meanwhile. */
export const wantedMute = ({
  muted,
  mutedWithoutSolo = muted,
}: Pick<StudioAudioChannel, 'muted' | 'mutedWithoutSolo'>) => mutedWithoutSolo;

/**
 * Changes the inputs, but keeps every unchanged entry, and the map itself if nothing changes. So only changed channels
 * are drawn again.
 */
const withInputs = (
  channels: ChannelMap,
  change: (name: string, channel: StudioAudioChannel) => StudioAudioChannel,
): ChannelMap => {
  const changed = Object.entries(channels).flatMap(([name, channel]) => {
    const next = isInput(name) ? change(name, channel) : channel;
    return next === channel ? [] : [[name, next] as const];
  });
  return changed.length === 0 ? channels : { ...channels, ...Object.fromEntries(changed) };
};

const withoutSolo = (channel: StudioAudioChannel): StudioAudioChannel => {
  if (!channel.soloed && channel.mutedWithoutSolo === undefined) return channel;
  const { soloed: _solo, mutedWithoutSolo: _wanted, ...rest } = channel;
  return { ...rest, muted: wantedMute(channel) };
};

/** The channels after the operator has ended the solo. */
export const channelsWithoutSolo = (channels: ChannelMap): ChannelMap =>
  withInputs(channels, (_name, channel) => withoutSolo(channel));

/**
 * The channels after a solo that ended by itself, and as they are saved. Nobody has pressed a key, so the microphones
 * and DAW tracks that it had silenced stay muted.
 */
export const withSoloOver = (channels: ChannelMap): ChannelMap =>
  withInputs(channels, (name, channel) => {
    const wasSilenced = channel.muted && channel.mutedWithoutSolo === false;
    return mayCarryVoices(name, channel) && wasSilenced
      ? { ...withoutSolo(channel), muted: true, closedBySolo: true }
      : withoutSolo(channel);
  });

/** The channels that a solo has left muted, until each is unmuted. */
export const listClosedBySolo = (channels: ChannelMap): string[] =>
  Object.entries(channels).flatMap(([name, channel]) => (channel.closedBySolo && wantedMute(channel) ? name : []));

export const soloedChannelOf = (channels: ChannelMap): string | undefined =>
  Object.keys(channels).find((name) => isInput(name) && channels[name]?.soloed);

/**
 * Applies a solo after channels were added, removed or changed. The soloed channel keeps its own mute: a solo silences
 * the others, and never puts anybody on air.
 */
export const settleSolo = (channels: ChannelMap): ChannelMap => {
  const soloed = soloedChannelOf(channels);
  if (soloed === undefined) return withSoloOver(channels);
  return withInputs(channels, (name, channel) => {
    const isOverruled = channel.mutedWithoutSolo !== undefined;
    if (name === soloed) return isOverruled ? { ...withoutSolo(channel), soloed: true } : channel;
    if (isOverruled && channel.muted && !channel.soloed) return channel;
    return { ...withoutSolo(channel), muted: true, mutedWithoutSolo: wantedMute(channel) };
  });
};

export const withChannelFields = (
  channels: ChannelMap,
  name: string,
  fields: Partial<StudioAudioChannel>,
): ChannelMap => {
  const channel = channels[name];
  if (!channel) return channels;
  const isOverruled = fields.muted !== undefined && channel.mutedWithoutSolo !== undefined;
  const changed = {
    ...channel,
    ...fields,
    ...(isOverruled && { mutedWithoutSolo: fields.muted }),
    ...(fields.muted === false && { closedBySolo: undefined }),
  };
  // A press on the key ends the solo, and so does a new one.
  const others = fields.soloed !== undefined && isInput(name) ? channelsWithoutSolo(channels) : channels;
  return settleSolo({ ...others, [name]: changed });
};
