/*
 * Builds the name and record of a mixer strip from its kind, and leaves it to the caller to put
 * the pair into the channel map.
 */
import {
  type ChannelMap,
  type ChannelType,
  createMixerChannelRecord,
  freeChannelName,
  type StudioAudioChannel,
} from './channels';

const KINDS = {
  mic: { type: 'microphone', label: 'Extra Mic', gain: 70 },
  system: { type: 'system-audio', label: 'System Audio', gain: 65 },
  browser: { type: 'system-audio', label: 'Browser Audio', gain: 65 },
  game: { type: 'screen-audio', label: 'Game Capture Audio', gain: 65 },
  guest: { type: 'guest', label: 'External Audio', gain: 70 },
  manual: { type: 'manual-external', label: 'External Audio', gain: 70 },
} as const satisfies Record<string, { type: ChannelType; label: string; gain: number }>;
export type WaitingChannelKind = keyof typeof KINDS;

/** A strip that no input is connected to yet, under a name that is free. */
export const waitingChannel = (
  present: ChannelMap,
  wantedName = '',
  kind: WaitingChannelKind = 'manual',
): [name: string, channel: StudioAudioChannel] => {
  const { type, label, gain } = KINDS[kind];
  // An empty wish falls back to the kind's label. With 'External Audio' taken, the result is
  // 'External Audio 2'. `Object.hasOwn` ignores inherited keys, so a name like 'toString' is not
  // taken by accident.
  const name = freeChannelName(wantedName || label, (other) => Object.hasOwn(present, other));
  // The label repeats the resolved name, so that key and label agree.
  return [name, createMixerChannelRecord({ type, label: name, gain, mono: type === 'microphone', removable: true })];
};
