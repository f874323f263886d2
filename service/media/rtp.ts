/** The Real-time Transport Protocol: packets of sound and picture. */

export type MediaPacket = { sequenceNumber: number; timestamp: number; marker: boolean; payload: Buffer };
export type Line = { source: number; payloadType: number };

const HEADER_BYTES = 12;

/** RTCP messages share the connection. Their types fall where a packet with a marker would have its own. */
export const isControl = (bytes: Buffer): boolean => {
  const type = bytes[1] ?? 0;
  return type >= 192 && type < 224;
};

export const readPacket = (bytes: Buffer): MediaPacket | undefined => {
  if (bytes.length < HEADER_BYTES) return undefined;
  const first = bytes.readUInt8(0);
  const hasPadding = (first & 0x20) !== 0;
  const hasExtension = (first & 0x10) !== 0;
  let start = HEADER_BYTES + (first & 0x0f) * 4;
  if (hasExtension && start + 4 <= bytes.length) start += 4 + bytes.readUInt16BE(start + 2) * 4;
  const end = bytes.length - (hasPadding ? bytes.readUInt8(bytes.length - 1) : 0);
  return {
    marker: bytes.readUInt8(1) > 127,
    sequenceNumber: bytes.readUInt16BE(2),
    timestamp: bytes.readUInt32BE(4),
    payload: bytes.subarray(start, Math.max(start, end)),
  };
};

/** The number of its sender: each stream of a connection has its own. */
export const sourceOf = (bytes: Buffer): number => bytes.readUInt32BE(8);

export const writePacket = ({ source, payloadType }: Line, packet: MediaPacket): Buffer => {
  const header = Buffer.alloc(HEADER_BYTES);
  header.writeUInt8(0x80, 0);
  header.writeUInt8((packet.marker ? 0x80 : 0) | payloadType, 1);
  header.writeUInt16BE(packet.sequenceNumber, 2);
  header.writeUInt32BE(packet.timestamp, 4);
  header.writeUInt32BE(source, 8);
  return Buffer.concat([header, packet.payload]);
};
