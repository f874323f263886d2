export { describeAudioNegotiation, readOpusAnswerParams, readOutboundAudioCodec } from './audioNegotiation';
export type { PreviewExpectations } from './previewWatch';
export { publishWhip, type WhipPublication } from './publishWhip';
export { applySenderEncodingLimits } from './senders';
export type { SignalingTransport } from './signaling';
export { isSilence, SilentServer } from './silence';
export { startWhepPreview } from './startWhepPreview';
export { entriesOf, type StatsEntry } from './stats';
