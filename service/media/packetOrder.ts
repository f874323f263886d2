import type { MediaPacket } from './rtp';

const HALF_OF_16_BITS = 0x8000;
const WAIT_MS = 250;
const ASK_AGAIN_AFTER_MS = 40;

/** How far `later` is after `earlier`, also across the point where the 16-bit counter begins again. */
const distanceBetween = (earlier: number, later: number): number => {
  const distance = (later - earlier) & 0xffff;
  return distance < HALF_OF_16_BITS ? distance : distance - 0x10000;
};

type Given = {
  onPacket: (packet: MediaPacket) => void;
  /** Called for packets that are missing, so that the sender sends them again. */
  onMissing: (sequenceNumbers: number[]) => void;
  /** Called when they did not come in time; the packets after them follow. */
  onLost: (count: number) => void;
  now?: () => number;
};

/** Gives packets in their order, and holds later ones back while a missing one is asked for again. */
export const createPacketOrder = ({ onPacket, onMissing, onLost, now = Date.now }: Given) => {
  const waiting = new Map<number, MediaPacket>();
  let expected: number | undefined;
  let waitingSince = 0;
  let askedAt = 0;

  const deliver = (packet: MediaPacket) => {
    expected = (packet.sequenceNumber + 1) & 0xffff;
    onPacket(packet);
  };
  const deliverWaiting = (from: number) => {
    for (let next = waiting.get(from); next; next = waiting.get((next.sequenceNumber + 1) & 0xffff)) {
      waiting.delete(next.sequenceNumber);
      deliver(next);
    }
    waitingSince = now();
  };
  const gapAfter = (from: number): number[] => {
    const length = Math.min(...[...waiting.keys()].map((number) => distanceBetween(from, number)));
    return Array.from({ length }, (_, index) => (from + index) & 0xffff);
  };
  const mendGap = (from: number) => {
    const missing = gapAfter(from);
    if (now() - waitingSince > WAIT_MS) {
      onLost(missing.length);
      deliverWaiting((from + missing.length) & 0xffff);
    } else if (now() - askedAt > ASK_AGAIN_AFTER_MS) {
      askedAt = now();
      onMissing(missing);
    }
  };

  return (packet: MediaPacket) => {
    const next = expected ?? packet.sequenceNumber;
    const distance = distanceBetween(next, packet.sequenceNumber);
    if (distance < 0) return;
    if (distance === 0) {
      deliver(packet);
      if (waiting.size > 0) deliverWaiting((packet.sequenceNumber + 1) & 0xffff);
      return;
    }
    if (waiting.size === 0) waitingSince = now();
    waiting.set(packet.sequenceNumber, packet);
    mendGap(next);
  };
};
