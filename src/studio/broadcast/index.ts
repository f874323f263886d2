export { EmptyVeroAlert } from './alerts/EmptyVero';
export { GapNotice } from './alerts/GapNotice';
export { HiddenWindowNotice } from './alerts/HiddenWindowNotice';
export { LostWindowNotice } from './alerts/LostWindowNotice';
export { MissedNotices } from './alerts/MissedNotices';
export { NotOnVero } from './alerts/NotOnVero';
export { RecoveryBanner } from './alerts/RecoveryBanner';
export { SoloOver } from './alerts/SoloOver';
export { StreamWarning } from './alerts/StreamWarning';
export { VeroFailureModal, VeroFailureNotice } from './alerts/VeroFailure';
export { type Broadcast, createBroadcast, useBroadcast } from './createBroadcast';
export { GoVeroButton } from './GoVeroButton';
export type { StreamHistory } from './health/healthHistory';
export type { SentSettings } from './publisher/ingestSettings';
export { describeSentPicture, outboundEntries } from './publisher/outboundStats';
export { type ProgramOutput, startProgramPublisher } from './publisher/programPublisher';
export type { PublisherSample } from './publisher/publisherMeter';
export {
  clampAudioBitrate,
  clampVideoBitrate,
  STREAM_RESOLUTIONS,
  videoBitrates,
} from './qualityPresets';
export { sentTitle } from './start/startConfig';
export { broadcastPart } from './state';
export { BroadcastRecovery } from './surfaces/BroadcastRecovery';
export { DestinationsMonitor } from './surfaces/DestinationsMonitor';
export { ReadyCheck } from './surfaces/ReadyCheck';
export { StreamHealth } from './surfaces/StreamHealth';
export { awaitSound, HEARD_AGAIN, type HeldSound } from './takeover/awaitSound';
export { MICROPHONES_MUTED, RESUMES_WITHIN_MS, withDevicesClosed, withMicrophonesMuted } from './takeover/longGap';
export {
  askForInterrupted,
  type Interrupted,
  type Moment,
  type Moments,
  withShowOnAir,
} from './takeover/showOnAir';
export { asBegun, sentQuality } from './veroFields';
export { within } from './waiting';
