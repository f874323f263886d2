import type { MediaPacket } from './rtp';

const HALF_OF_16_BITS = 0x8000;
const WAIT_MS = 250;
const ASK_AGAIN_AFTER_MS = 40;

/** How far `later` is after `earlier`, even if the 16-bit counter has started again in between. */
const distanceBetween = (earlier: number, later: number): number => {
  const distance = (later - earlier) & 0xffff;
  return distance < HALF_OF_16_BITS ? distance : distance - 0x10000;
};

type Given = {
  onPacket: (packet: MediaPacket) => void;
  /** Called for missing packets, so that the sender sends them again. */
  onMissing: (sequenceNumbers: number[]) => void;
  /** Called for packets that did not come in time. Later packets are then delivered. */
  onLost: (count: number) => void;
  now?: () => number;
};

/** Delivers packets in order, and holds later ones back while missing ones are requested again. */
export const createPacketOrder = ({ onPacket, onMissing, onLost, now = () => performance.now() }: Given) => {
  const waiting = new Map<number, MediaPacket>();
  const askedAt = new Map<number, number>();
  let expected: number | undefined;
  let waitingSince = 0;

  const deliverFrom = (first: number) => {
    expected = first;
    for (let packet = waiting.get(expected); packet; packet = waiting.get(expected)) {
      waiting.delete(expected);
      expected = (expected + 1) & 0xffff;
      onPacket(packet);
    }
    waitingSince = now();
  };
  const mendGaps = (from: number) => {
    const distances = [...waiting.keys()].map((number) => distanceBetween(from, number));
    const gap = Math.min(...distances);
    if (now() - waitingSince > WAIT_MS) {
      onLost(gap);
      deliverFrom((from + gap) & 0xffff);
      return;
    }
    const upToNewest = Array.from({ length: Math.max(...distances) }, (_, index) => (from + index) & 0xffff);
    const toAsk = upToNewest.filter(
      (number) =>
        !waiting.has(number) && now() - (askedAt.get(number) ?? Number.NEGATIVE_INFINITY) > ASK_AGAIN_AFTER_MS,
    );
    if (toAsk.length === 0) return;
    for (const number of toAsk) askedAt.set(number, now());
    onMissing(toAsk);
  };

  return (packet: MediaPacket) => {
    const { sequenceNumber } = packet;
    const next = expected ?? sequenceNumber;
    if (distanceBetween(next, sequenceNumber) < 0) return;
    if (waiting.size === 0) waitingSince = now();
    waiting.set(sequenceNumber, packet);
    if (sequenceNumber === next) deliverFrom(next);
    if (waiting.size === 0) askedAt.clear();
    else if (expected !== undefined) mendGaps(expected);
  };
};
