import { fieldsOf, isRecord } from '../../../bridge/reading';
import { finiteOr, listOf, type UnknownRecord } from '../composition';
import type { StudioState } from '../runtime';
import {
  COMPUTER_SOUND_CHANNEL,
  GUEST_CHANNEL,
  isFaderDown,
  isMicLikeChannel,
  MASTER_CHANNEL,
  MEDIA_CHANNEL,
  mayCarryVoices,
  RTMP_CHANNEL,
  restingChannelsOf,
  restoreChannels,
  type StudioAudioChannel,
} from '../sound';

/** The mixer of a preset: which channels it has, and which of them it sets here. */

export const channelsToKeep = (channels: StudioState['channels']) =>
  Object.fromEntries(
    Object.entries(channels).map(([name, channel]) => {
      const { gain, muted, monitoring, mono, removable, type, dawHint, isOnAir = true } = channel;
      const kept = { gain, muted, monitoring: monitoring === true, mono, removable, type, dawHint };
      return [name, { ...kept, isOnAir }];
    }),
  );

/** A preset may close these, because somebody could be heard who does not expect it. Only the operator opens them. */
const canOnlyBeClosed = (name: string, channel: StudioAudioChannel): boolean =>
  [MASTER_CHANNEL, RTMP_CHANNEL, COMPUTER_SOUND_CHANNEL].includes(name) ||
  mayCarryVoices(name, channel) ||
  name.startsWith(GUEST_CHANNEL);

const withSettingsOf = (name: string, channel: StudioAudioChannel, saved: UnknownRecord): StudioAudioChannel => {
  const { gain, muted, monitoring } = saved;
  const isClosable = canOnlyBeClosed(name, channel);
  // With the fader all the way down, nobody has heard it either.
  const isSilent = channel.muted || (isClosable && isFaderDown(channel.gain));
  const isMuted = (isClosable && isSilent) || (typeof muted === 'boolean' ? muted : isSilent);
  const wasOnAir = channel.isOnAir !== false;
  const isHeard = saved.isOnAir === false ? false : wasOnAir || (saved.isOnAir === true && !isClosable);
  return {
    ...channel,
    gain: Math.min(100, Math.max(0, finiteOr(gain, channel.gain))),
    muted: isMuted,
    ...(typeof monitoring === 'boolean' && { monitoring }),
    // The groups decide who hears a guest.
    ...(isHeard !== wasOnAir && !name.startsWith(GUEST_CHANNEL) && { isOnAir: isHeard }),
  };
};

type Mix = Pick<StudioState, 'channels' | 'restingChannels' | 'isRecordingLocal'>;

/** The sound of a clip belongs to the scenes that have the clip, and a recording keeps the channels that it has. */
const channelsToSet = ({ channels, isRecordingLocal }: Mix, workspace: UnknownRecord): UnknownRecord => {
  const clips = listOf(workspace.mediaSources).map((clip) => `${MEDIA_CHANNEL}${fieldsOf(clip).id}`);
  const isSet = (name: string) =>
    (clips.includes(name) || !name.startsWith(MEDIA_CHANNEL)) && !(isRecordingLocal && Object.hasOwn(channels, name));
  return Object.fromEntries(Object.entries(fieldsOf(workspace.channels)).filter(([name]) => isSet(name)));
};

/**
 * Applies the mix of a preset. Running inputs stay. An input that is away now gets its settings when it returns, and a
 * DAW track waits for its DAW, since no device has to be opened for it.
 */
export const withMixOf = (mix: Mix, workspace: UnknownRecord): Pick<Mix, 'channels' | 'restingChannels'> => {
  const { channels, restingChannels } = mix;
  const saved = channelsToSet(mix, workspace);
  const blank = { gain: 75, muted: false };
  const tracks = Object.entries(restoreChannels(saved)).filter(([, { type }]) => type === 'daw-audio');
  const known = { ...restingChannels, ...Object.fromEntries(tracks), ...channels };
  const mixed = Object.entries(saved).flatMap(([name, settings]) =>
    isRecord(settings) ? [[name, withSettingsOf(name, known[name] ?? blank, settings)] as const] : [],
  );
  const isHere = ([name, { type }]: (typeof mixed)[number]) => Object.hasOwn(channels, name) || type === 'daw-audio';
  return {
    channels: { ...channels, ...Object.fromEntries(mixed.filter(isHere)) },
    restingChannels: { ...restingChannels, ...restingChannelsOf(Object.fromEntries(mixed)) },
  };
};

/** The inputs of a preset that the mixer does not have. The operator adds them, since no preset opens a microphone. */
export const inputsToAdd = ({ channels }: Pick<Mix, 'channels'>, workspace: UnknownRecord): string[] =>
  Object.entries(fieldsOf(workspace.channels)).flatMap(([name, saved]) =>
    isMicLikeChannel(name, fieldsOf(saved)) && !Object.hasOwn(channels, name) ? [name] : [],
  );
