import { isRecord, type UnknownRecord } from '../composition';
import type { StudioState } from '../runtime';
import { defaultChannels, loadChannelsWithDefaults, MICROPHONE_CHANNEL, restingChannelsOf } from '../sound';
import { recordOf } from './restoreCanvas';

type Channels = StudioState['channels'];

const readChannels = (saved: unknown): Channels => {
  const known = Object.entries(recordOf(saved)).filter(([, channel]) => isRecord(channel)) as [string, UnknownRecord][];
  const channels: Channels = {};
  for (const [name, channel] of known) {
    // Which law a fader was set by is for the saved record alone to say.
    const { taper: _taper, ...usual } = defaultChannels[name] ?? { gain: 75, muted: false };
    const gain = typeof channel.gain === 'number' && Number.isFinite(channel.gain) ? channel.gain : usual.gain;
    channels[name] = { ...usual, ...channel, gain, muted: channel.muted === true };
  }
  return channels;
};

/** Nobody is heard before they ask for it. */
export const restoreChannels = (saved: unknown): Channels => {
  const channels = loadChannelsWithDefaults(readChannels(saved));
  return { ...channels, [MICROPHONE_CHANNEL]: { gain: 78, ...channels[MICROPHONE_CHANNEL], muted: true } };
};

/** The sound of the shares and of the computer starts with its source, which may have been on when all was saved. */
export const restoreRestingChannels = ({ restingChannels, channels }: UnknownRecord): Channels =>
  restingChannelsOf({ ...readChannels(restingChannels), ...readChannels(channels) });
