import type { MediaPacket } from './rtp';

/**
 * A viewer sees one unbroken stream, even when another publisher takes over or forwarding pauses. A jump in the numbers
 * would look like thousands of lost packets.
 */
export const createRenumbering = (ticksPerSecond: number, now: () => number = Date.now) => {
  let last: { sequenceNumber: number; timestamp: number; atMs: number } | undefined;
  let offset = { sequenceNumber: 0, timestamp: 0 };
  let isBroken = false;

  const join = ({ sequenceNumber, timestamp }: MediaPacket) => {
    isBroken = false;
    if (!last) return;
    const passedTicks = Math.max(1, Math.round(((now() - last.atMs) * ticksPerSecond) / 1000));
    offset = {
      sequenceNumber: last.sequenceNumber + 1 - sequenceNumber,
      timestamp: last.timestamp + passedTicks - timestamp,
    };
  };
  const timestampOf = (timestamp: number): number => (timestamp + offset.timestamp) >>> 0;
  return {
    interrupt: () => {
      isBroken = true;
    },
    timestampOf,
    next: (packet: MediaPacket): MediaPacket => {
      if (isBroken) join(packet);
      const sequenceNumber = (packet.sequenceNumber + offset.sequenceNumber) & 0xffff;
      const timestamp = timestampOf(packet.timestamp);
      last = { sequenceNumber, timestamp, atMs: now() };
      return { ...packet, sequenceNumber, timestamp };
    },
  };
};
