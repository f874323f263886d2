export * from './channels';
export { createSound, type Sound } from './createSound';
export { AddAudioSourceModal } from './dialog/AddAudioSourceModal';
export type { InputPreview } from './dialog/inputPreviewMeter';
export { silenceTitle } from './guard/audioPresence';
export { BACKSTAGE_GROUP_ID, listGuestGroups } from './guests/guestGroups';
export {
  type AudioProcessingSettings,
  readAudioProcessingSettings,
} from './inputs/audioProcessing';
export { AudioMixerPanel, AudioMixerToolbar, FullMixer } from './mixer/AudioMixerPanel';
export { SourceVolumeControl } from './mixer/SourceVolumeControl';
export { loadChannelsWithDefaults, restingChannelsOf } from './model/storedChannels';
export type { MonitoringSnapshot } from './monitoring/outputMonitoring';
export { playTones } from './playTones';
export { ChannelEffects } from './surfaces/ChannelEffects';
export { isMicrophoneLost, MicrophoneRecovery } from './surfaces/MicrophoneRecovery';
