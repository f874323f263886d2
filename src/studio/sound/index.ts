export * from './channels';
export { createSound, type Sound, useSound } from './createSound';
export { AddAudioSourceModal } from './dialog/AddAudioSourceModal';
export { AddDawAudioDialog } from './dialog/AddDawAudioDialog';
export type { InputPreview } from './dialog/inputPreviewMeter';
export { useDawChannel } from './dialog/useDawChannel';
export { glide } from './graph/nodes';
export type { Audience, SoundInput } from './graph/soundInputs';
export { useIsHeardOnceLetIn } from './groupsPanel/mixerGuests';
export { MISSED } from './guard/followMissed';
export { noticedOf, type Watched } from './guard/missed';
export { missedWords } from './guard/missedWords';
export { isRoomClosed } from './guard/roomClosed';
export { listenersOf, showOf, type UnheardBecause, whyUnheard } from './guard/whyUnheard';
export { GuestMutedBadge, HostMutedBadge } from './guests/GuestMuted';
export { BACKSTAGE_GROUP_ID, listGuestGroups } from './guests/guestGroups';
export { isHeardUnseen, isHostMuted } from './guests/guestRelays';
export { guestAudioChannelName, reconcileGuestAudioChannels } from './guests/relayChannels';
export type { Hearing } from './guests/whoHears';
export {
  type AudioProcessingSettings,
  readAudioProcessingSettings,
} from './inputs/audioProcessing';
export { AudioMixerPanel, AudioMixerToolbar, FullMixer } from './mixer/AudioMixerPanel';
export { channelTitle } from './mixer/mixerViewModel';
export { SoundAlert } from './mixer/SoundAlert';
export { SourceVolumeControl } from './mixer/SourceVolumeControl';
export { VeroMuteButton } from './mixer/VeroMuteButton';
export { isFaderDown } from './model/gainLaw';
export { restoreChannels } from './model/restoreChannels';
export { guestBusId, MASTER_BUS } from './model/routing';
export { isMasterSilent, isOverruled, isSilent, listClosedBySolo, withChannelFields, withSoloOver } from './model/solo';
export { restingChannelsOf } from './model/storedChannels';
export type { MonitoringSnapshot } from './monitoring/outputMonitoring';
export { playTones } from './playTones';
export { RoutingStudio } from './routing/RoutingStudio';
export { soundPart } from './state';
export { ChannelEffects } from './surfaces/ChannelEffects';
export { isMicrophoneLost, MicrophoneRecovery } from './surfaces/MicrophoneRecovery';
