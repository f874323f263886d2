import { isRecord, type UnknownRecord } from '../composition';
import type { StudioState } from '../runtime';
import { defaultChannels, MICROPHONE_CHANNEL } from '../sound';
import { recordOf } from './restoreCanvas';

/** Nobody is heard before they ask for it. */
export const restoreChannels = (saved: unknown): StudioState['channels'] => {
  const known = Object.entries(recordOf(saved)).filter(([, channel]) => isRecord(channel)) as [string, UnknownRecord][];
  const channels: StudioState['channels'] = { ...defaultChannels };
  for (const [name, channel] of known) {
    const usual = defaultChannels[name] ?? { gain: 75, muted: false };
    const gain = typeof channel.gain === 'number' && Number.isFinite(channel.gain) ? channel.gain : usual.gain;
    channels[name] = { ...usual, ...channel, gain, muted: channel.muted === true };
  }
  return { ...channels, [MICROPHONE_CHANNEL]: { gain: 78, ...channels[MICROPHONE_CHANNEL], muted: true } };
};
