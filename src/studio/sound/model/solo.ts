import { type ChannelMap, MASTER_CHANNEL, type StudioAudioChannel } from '../channels';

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

/** The channels as they are without a solo. These are saved. */
export const channelsWithoutSolo = (channels: ChannelMap): ChannelMap =>
  withInputs(channels, (_name, channel) => withoutSolo(channel));

/**
 * Applies a solo after channels were added, removed or changed. The soloed channel keeps its own mute: a solo silences
 * the others, and never puts anybody on air.
 */
export const settleSolo = (channels: ChannelMap): ChannelMap => {
  const soloed = Object.keys(channels).find((name) => isInput(name) && channels[name]?.soloed);
  if (soloed === undefined) return channelsWithoutSolo(channels);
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
  const changed = { ...channel, ...fields, ...(isOverruled && { mutedWithoutSolo: fields.muted }) };
  // A new solo ends the previous one.
  const others = fields.soloed && isInput(name) ? channelsWithoutSolo(channels) : channels;
  return settleSolo({ ...others, [name]: changed });
};
