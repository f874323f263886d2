export { describeAudioNegotiation, readOpusAnswerParams, readOutboundAudioCodec } from './audioNegotiation';
export { publishWhip, type WhipPublication } from './publishWhip';
export type { SignalingTransport } from './signaling';
export { startWhepPreview } from './startWhepPreview';
export { entriesOf, type StatsEntry } from './stats';
