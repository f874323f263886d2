import { type ChannelMap, MASTER_CHANNEL, type StudioAudioChannel } from '../channels';

const isInput = (name: string): boolean => name !== MASTER_CHANNEL;

/** The mute as the operator wants it, whatever a solo makes of it for now. */
export const wantedMute = ({
  muted,
  mutedWithoutSolo = muted,
}: Pick<StudioAudioChannel, 'muted' | 'mutedWithoutSolo'>) => mutedWithoutSolo;

/** Keeps every entry that stays as it is, and the map itself when all do: only what has changed is drawn again. */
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

/** As they are once no solo is on: this is what is saved. */
export const channelsWithoutSolo = (channels: ChannelMap): ChannelMap =>
  withInputs(channels, (_name, channel) => withoutSolo(channel));

/**
 * After channels came, went or changed. The soloed channel keeps its own mute: a solo silences the others, and never
 * puts anybody on air.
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
  // One solo ends the one before.
  const others = fields.soloed && isInput(name) ? channelsWithoutSolo(channels) : channels;
  return settleSolo({ ...others, [name]: changed });
};
