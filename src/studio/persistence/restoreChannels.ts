import { isRecord, type UnknownRecord } from '../composition';
import type { StudioState } from '../runtime';
import { defaultChannels, loadChannelsWithDefaults, MICROPHONE_CHANNEL, type StudioAudioChannel } from '../sound';
import { membersLike, recordOf, textsOf } from './savedValues';

const CHANNEL = {
  ...{ gain: 0, muted: true, monitoring: true, mono: true, soloed: true, listen: true, type: '', sourceId: '' },
  ...{ label: '', connected: true, removable: true, ownership: '', createdAt: 0, taper: 0, dawHint: {}, error: '' },
};

/** Nobody is heard before they ask for it. */
export const restoreChannels = (saved: unknown): StudioState['channels'] => {
  const known = Object.entries(recordOf(saved)).filter(([, channel]) => isRecord(channel)) as [string, UnknownRecord][];
  const stored: StudioState['channels'] = {};
  for (const [name, channel] of known) {
    // Which law a fader was set by is for the saved record alone to say.
    const { taper: _taper, ...usual } = defaultChannels[name] ?? { gain: 75, muted: false };
    const { sends, ...members } = channel;
    const restored = { ...usual, muted: false, ...membersLike(CHANNEL, members) } as StudioAudioChannel;
    stored[name] = { ...restored, ...(Array.isArray(sends) && { sends: textsOf(sends) }) };
  }
  const channels = loadChannelsWithDefaults(stored);
  return { ...channels, [MICROPHONE_CHANNEL]: { gain: 78, ...channels[MICROPHONE_CHANNEL], muted: true } };
};
