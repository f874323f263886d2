export * from './channels';
export { createSound, type Sound } from './createSound';
export type { BusTap } from './graph/masterMix';
export { loadChannelsWithDefaults } from './model/storedChannels';
export type { MonitoringSnapshot } from './monitoring/outputMonitoring';
