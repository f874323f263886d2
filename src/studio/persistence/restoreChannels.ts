import { isRecord, type UnknownRecord } from '../composition';
import type { StudioState } from '../runtime';
import { defaultChannels, loadChannelsWithDefaults, MICROPHONE_CHANNEL } from '../sound';
import { recordOf } from './restoreCanvas';

/** Nobody is heard before they ask for it. */
export const restoreChannels = (saved: unknown): StudioState['channels'] => {
  const known = Object.entries(recordOf(saved)).filter(([, channel]) => isRecord(channel)) as [string, UnknownRecord][];
  const stored: StudioState['channels'] = {};
  for (const [name, channel] of known) {
    // Which law a fader was set by is for the saved record alone to say.
    const { taper: _taper, ...usual } = defaultChannels[name] ?? { gain: 75, muted: false };
    const gain = typeof channel.gain === 'number' && Number.isFinite(channel.gain) ? channel.gain : usual.gain;
    stored[name] = { ...usual, ...channel, gain, muted: channel.muted === true };
  }
  const channels = loadChannelsWithDefaults(stored);
  return { ...channels, [MICROPHONE_CHANNEL]: { gain: 78, ...channels[MICROPHONE_CHANNEL], muted: true } };
};
