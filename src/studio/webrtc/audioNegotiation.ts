/** Describes the negotiated sound format for the log. */

import { findOpus } from './sdp';
import { isPositive, type StatsEntry } from './stats';

type OpusAnswerParams = { stereo: boolean; maxAverageBitrate: number | undefined; useInbandFec: boolean };
type OutboundAudioCodec = {
  mimeType: string;
  channels: number | undefined;
  clockRate: number | undefined;
  sdpFmtpLine: string;
};

/**
 * Drops a number that isPositive refuses, so that the descriptions can leave it out with a simple
 * truth test.
 */
const positive = (value: number | undefined) => (isPositive(value) ? value : undefined);

/**
 * Returns undefined only when findOpus finds no Opus format; Opus without parameters still gives
 * an object, with both flags false. The names are looked up in lower case because findOpus stores
 * them that way. With stereo=1;maxaveragebitrate=128000, the log text becomes "answer stereo, 128
 * kbps target".
 */
export const readOpusAnswerParams = (sdp: string): OpusAnswerParams | undefined => {
  const parameters = findOpus(sdp)?.parameters;
  return (
    parameters && {
      stereo: parameters.get('stereo') === '1',
      maxAverageBitrate: positive(Number(parameters.get('maxaveragebitrate'))),
      useInbandFec: parameters.get('useinbandfec') === '1',
    }
  );
};

/**
 * Follows codecId from the outbound audio entry to its codec entry. Only a report without outbound
 * audio falls back to the first Opus entry; a codecId that matches nothing gives undefined.
 */
export const readOutboundAudioCodec = (entries: readonly StatsEntry[]): OutboundAudioCodec | undefined => {
  const sent = entries.find(({ type, kind }) => type === 'outbound-rtp' && kind === 'audio');
  const codec = entries.find(
    ({ type, id, mimeType = '' }) => type === 'codec' && (sent ? id === sent.codecId : /audio\/opus/i.test(mimeType)),
  );
  if (!codec) return undefined;
  const { mimeType = '', sdpFmtpLine = '' } = codec;
  return { mimeType, channels: positive(codec.channels), clockRate: positive(codec.clockRate), sdpFmtpLine };
};

const describeAnswer = ({ stereo, maxAverageBitrate }: OpusAnswerParams): string => {
  const target = maxAverageBitrate
    ? `${Math.round(maxAverageBitrate / 1000)} kbps target`
    : 'no bitrate target (Chrome default ~32 kbps)';
  return `answer ${stereo ? 'stereo' : 'mono'}, ${target}`;
};

const describeCodec = ({ mimeType, channels, clockRate }: OutboundAudioCodec): string =>
  ['encoder', mimeType || 'audio', channels && `${channels}ch`, clockRate && `@${clockRate}`].filter(Boolean).join(' ');

/**
 * Either side may be undefined, and the text then holds the other alone.
 */
export const describeAudioNegotiation = (
  answer: OpusAnswerParams | undefined,
  codec: OutboundAudioCodec | undefined,
): string =>
  [answer && describeAnswer(answer), codec && describeCodec(codec)].filter(Boolean).join(', ') || 'no audio negotiated';
