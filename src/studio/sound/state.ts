/*
 * Defines the sound's part of the studio state: its first values, which fields are saved, and how
 * they are written and restored. Written channels pass through `withSoloOver`, and saved ones
 * through the restore functions.
 */
import type { StatePart } from '../runtime';
import { type ChannelMap, defaultChannels } from './channels';
import type { Watched } from './guard/missed';
import { restoreChannels, restoreRestingChannels } from './model/restoreChannels';
import { withSoloOver } from './model/solo';
import { MONITORING_OFF, type MonitoringSnapshot } from './monitoring/outputMonitoring';

export type SoundState = {
  channels: ChannelMap;
  /** The operator's settings of channels whose source is away. */
  restingChannels: ChannelMap;
  outputMonitoring: MonitoringSnapshot;
  /** Who should be heard and is not, and why. `followMissed` keeps it. */
  missed: readonly Watched[];
};

declare module '../runtime/state' {
  interface StudioState extends SoundState {}
}

export const soundPart: StatePart<SoundState> = {
  initial: () => ({
    channels: { ...defaultChannels, Mic: { ...defaultChannels.Mic, gain: 78, muted: true } },
    restingChannels: {},
    outputMonitoring: MONITORING_OFF,
    missed: [],
  }),
  saved: ['channels', 'restingChannels'],
  write: ({ channels }) => ({ channels: withSoloOver(channels) }),
  // Monitoring and `missed` are neither saved nor restored here. `restoreRestingChannels` gets the
  // whole saved state, not its own field alone.
  restore: (saved) => ({
    channels: restoreChannels(saved.channels),
    restingChannels: restoreRestingChannels(saved),
  }),
};
