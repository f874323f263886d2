/** The RTCP messages that one publisher and its viewers need. */

/** The sender's report of when a moment of one stream was: NTP time against the stream's own clock. */
export type SenderReport = { ntpTimestamp: bigint; rtpTimestamp: number };
export type ControlMessage = { kind: 'report'; report: SenderReport } | { kind: 'key-frame-wanted' };

const TYPE = { senderReport: 200, receiverReport: 201, transportFeedback: 205, payloadFeedback: 206 };
const FORMAT = { missingPackets: 1, pictureLoss: 1, fullPicture: 4 };

const message = (type: number, format: number, ...words: number[]): Buffer => {
  const bytes = Buffer.alloc(4 + words.length * 4);
  bytes.writeUInt8(0x80 | format, 0);
  bytes.writeUInt8(type, 1);
  bytes.writeUInt16BE(words.length, 2);
  words.forEach((word, index) => {
    bytes.writeUInt32BE(word >>> 0, 4 + index * 4);
  });
  return bytes;
};

const readOne = (bytes: Buffer): ControlMessage | undefined => {
  const type = bytes.readUInt8(1);
  const format = bytes.readUInt8(0) & 0x1f;
  if (type === TYPE.senderReport && bytes.length >= 28) {
    const report = { ntpTimestamp: bytes.readBigUInt64BE(8), rtpTimestamp: bytes.readUInt32BE(16) };
    return { kind: 'report', report };
  }
  const wantsKeyFrame = format === FORMAT.pictureLoss || format === FORMAT.fullPicture;
  return type === TYPE.payloadFeedback && wantsKeyFrame ? { kind: 'key-frame-wanted' } : undefined;
};

/** One packet may hold several messages, each with its own length. */
export const readControl = (bytes: Buffer): ControlMessage[] => {
  const messages: ControlMessage[] = [];
  for (let at = 0; at + 4 <= bytes.length; ) {
    const end = at + 4 + bytes.readUInt16BE(at + 2) * 4;
    const found = readOne(bytes.subarray(at, end));
    if (found) messages.push(found);
    at = end;
  }
  return messages;
};

export const keyFrameRequest = (receiver: number, source: number): Buffer =>
  message(TYPE.payloadFeedback, FORMAT.pictureLoss, receiver, source);

/** Requests packets again. Each word names one packet, with a bit for each of the next 16 that is missing too. */
export const missingPackets = (receiver: number, source: number, missing: readonly number[]): Buffer => {
  const words: number[] = [];
  let first: number | undefined;
  for (const number of missing) {
    const distance = first === undefined ? 17 : (number - first) & 0xffff;
    if (distance > 16) {
      first = number;
      words.push(number * 0x10000);
    } else words.push((words.pop() ?? 0) + 2 ** (distance - 1));
  }
  return message(TYPE.transportFeedback, FORMAT.missingPackets, receiver, source, ...words);
};

type Reception = {
  highestSequenceNumber: number;
  lost: number;
  /** Since the last report. */
  recently: { received: number; lost: number };
};

/** Tells a sender how its packets arrive. */
export const receiverReport = (receiver: number, source: number, reception: Reception): Buffer => {
  const { highestSequenceNumber, lost, recently } = reception;
  const share = Math.floor((recently.lost * 255) / Math.max(1, recently.lost + recently.received));
  const losses = share * 0x1000000 + Math.min(lost, 0x7fffff);
  return message(TYPE.receiverReport, 1, receiver, source, losses, highestSequenceNumber, 0, 0, 0);
};

export const senderReport = (
  source: number,
  { ntpTimestamp, rtpTimestamp }: SenderReport,
  sent: { packets: number; bytes: number },
): Buffer => {
  const seconds = Number(ntpTimestamp >> 32n);
  const fraction = Number(ntpTimestamp & 0xffffffffn);
  return message(TYPE.senderReport, 0, source, seconds, fraction, rtpTimestamp, sent.packets, sent.bytes);
};
