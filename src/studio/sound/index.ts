export * from './channels';
export { createSound, type Sound } from './createSound';
export { AddAudioSourceModal } from './dialog/AddAudioSourceModal';
export type { BusTap } from './graph/masterMix';
export { AudioMixerPanel, AudioMixerToolbar, FullMixer } from './mixer/AudioMixerPanel';
export { channelTitle } from './mixer/mixerViewModel';
export { SourceVolumeControl } from './mixer/SourceVolumeControl';
export { loadChannelsWithDefaults } from './model/storedChannels';
export type { MonitoringSnapshot } from './monitoring/outputMonitoring';
