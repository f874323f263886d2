import { fieldsOf, isRecord } from '../../../../bridge/reading';
import type { UnknownRecord } from '../../composition';
import { membersLike, type StudioState } from '../../runtime';
import { defaultChannels, MICROPHONE_CHANNEL, type StudioAudioChannel, UNITY_FADER } from '../channels';
import { MASTER_BUS } from './routing';
import { loadChannelsWithDefaults, restingChannelsOf, withoutForgottenGuests } from './storedChannels';

const CHANNEL = {
  gain: 0,
  muted: true,
  monitoring: true,
  mono: true,
  closedBySolo: true,
  listen: true,
  type: '',
  sourceId: '',
  deviceLabel: '',
  devicePort: '',
  label: '',
  connected: true,
  removable: true,
  ownership: '',
  createdAt: 0,
  taper: 0,
  dawHint: {},
  error: '',
  isOnAir: true,
};

type Channels = StudioState['channels'];

/** Until version 2.1, a channel listed all who heard it. A page that died during "Talk" had kept the operator's key beside that. */
const withOwnChoice = ({ sends, onAirWithoutTalkback, ...channel }: UnknownRecord): UnknownRecord => {
  const isOnAir = onAirWithoutTalkback ?? (Array.isArray(sends) ? sends.includes(MASTER_BUS) : undefined);
  return isOnAir === false ? { isOnAir, ...channel } : channel;
};

const readChannels = (saved: unknown): Channels => {
  const known = Object.entries(fieldsOf(saved)).filter(([, channel]) => isRecord(channel)) as [string, UnknownRecord][];
  const channels: Channels = {};
  for (const [name, channel] of known) {
    // Only the saved record may say with which fader law it was set.
    const { taper: _taper, ...usual } = defaultChannels[name] ?? { gain: UNITY_FADER, muted: false };
    const members = membersLike(CHANNEL, withOwnChoice(channel));
    channels[name] = { ...usual, muted: false, ...members } as StudioAudioChannel;
  }
  return channels;
};

/** The microphone starts muted, so that nobody is heard before they want it. */
export const restoreChannels = (saved: unknown): Channels => {
  const channels = loadChannelsWithDefaults(readChannels(saved));
  return { ...channels, [MICROPHONE_CHANNEL]: { gain: 78, ...channels[MICROPHONE_CHANNEL], muted: true } };
};

/**
 * Reads the settings of channels that appear with their sources. Their sources may have been there at the time of
 * saving, so `channels` is read, too.
 */
export const restoreRestingChannels = ({ restingChannels, channels }: UnknownRecord): Channels =>
  withoutForgottenGuests(restingChannelsOf({ ...readChannels(restingChannels), ...readChannels(channels) }));
