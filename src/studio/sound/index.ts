export * from './channels';
export { createSound, type Sound } from './createSound';
export { AddAudioSourceModal } from './dialog/AddAudioSourceModal';
export { AudioMixerPanel, AudioMixerToolbar, FullMixer } from './mixer/AudioMixerPanel';
export { SourceVolumeControl } from './mixer/SourceVolumeControl';
export { loadChannelsWithDefaults } from './model/storedChannels';
export type { MonitoringSnapshot } from './monitoring/outputMonitoring';
