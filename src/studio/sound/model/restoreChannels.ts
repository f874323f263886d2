import { fieldsOf, isRecord } from '../../../../bridge/reading';
import type { UnknownRecord } from '../../composition';
import { membersLike, type StudioState, textsOf } from '../../runtime';
import { defaultChannels, MICROPHONE_CHANNEL, type StudioAudioChannel, UNITY_FADER } from '../channels';
import { loadChannelsWithDefaults, restingChannelsOf, withoutForgottenGuests } from './storedChannels';

const CHANNEL = {
  gain: 0,
  muted: true,
  monitoring: true,
  mono: true,
  soloed: true,
  listen: true,
  type: '',
  sourceId: '',
  label: '',
  connected: true,
  removable: true,
  ownership: '',
  createdAt: 0,
  taper: 0,
  dawHint: {},
  error: '',
  onAirWithoutTalkback: true,
};

type Channels = StudioState['channels'];

const readChannels = (saved: unknown): Channels => {
  const known = Object.entries(fieldsOf(saved)).filter(([, channel]) => isRecord(channel)) as [string, UnknownRecord][];
  const channels: Channels = {};
  for (const [name, channel] of known) {
    // Which law a fader was set by is for the saved record alone to say.
    const { taper: _taper, ...usual } = defaultChannels[name] ?? { gain: UNITY_FADER, muted: false };
    const { sends, ...members } = channel;
    const restored = { ...usual, muted: false, ...membersLike(CHANNEL, members) } as StudioAudioChannel;
    channels[name] = { ...restored, ...(Array.isArray(sends) && { sends: textsOf(sends) }) };
  }
  return channels;
};

/** Nobody is heard before they ask for it. */
export const restoreChannels = (saved: unknown): Channels => {
  const channels = loadChannelsWithDefaults(readChannels(saved));
  return { ...channels, [MICROPHONE_CHANNEL]: { gain: 78, ...channels[MICROPHONE_CHANNEL], muted: true } };
};

/** These channels start with their sources, which may have been there when all was saved. */
export const restoreRestingChannels = ({ restingChannels, channels }: UnknownRecord): Channels =>
  withoutForgottenGuests(restingChannelsOf({ ...readChannels(restingChannels), ...readChannels(channels) }));
