/*
 * Feeds chosen sequence numbers to createPacketOrder and compares what it delivers, asks for and
 * gives up. A hand-driven clock replaces the real one, so the waiting times are exact and the
 * tests take no real time.
 */
import { expect, test } from 'vitest';
import { createPacketOrder } from './packetOrder';

/** Receives packets with these numbers, 10 ms apart, and returns the outcome. */
const receive = (sequenceNumbers: number[]) => {
  const delivered: number[] = [];
  const missing: number[][] = [];
  const lost: number[] = [];
  let time = 1000;
  const order = createPacketOrder({
    onPacket: ({ sequenceNumber }) => delivered.push(sequenceNumber),
    onMissing: (numbers) => missing.push(numbers),
    onLost: (count) => lost.push(count),
    now: () => time,
  });
  for (const sequenceNumber of sequenceNumbers) {
    order({ sequenceNumber, timestamp: 0, marker: false, payload: Buffer.alloc(1) });
    time += 10;
  }
  return { delivered, missing, lost };
};

// In the third case, 12 makes it ask for 11. When 14 comes 10 ms later, it asks only for 13, as 11
// was requested less than 40 ms ago.
test.each([
  ['in order, across the end of the counter', [65534, 65535, 0, 1], [65534, 65535, 0, 1], [], []],
  ['sent again after it was missing', [65534, 1, 65535, 2, 0, 3], [65534, 65535, 0, 1, 2, 3], [[65535, 0]], []],
  ['missing in two places', [10, 12, 14, 11, 13, 15], [10, 11, 12, 13, 14, 15], [[11], [13]], []],
  ['sent twice', [5, 6, 5, 6, 7], [5, 6, 7], [], []],
])('a picture packet is %s', (_case, sent, delivered, missing, lost) => {
  expect(receive(sent)).toEqual({ delivered, missing, lost });
});

test('a packet that never comes holds the program up for a quarter of a second at most', () => {
  // Number 11 is left out. The wait starts with 12 at 1010 and ends with 38 at 1270, the first
  // time past 250 ms.
  const after = Array.from({ length: 30 }, (_, index) => 12 + index);
  const { delivered, missing, lost } = receive([10, ...after]);
  expect(delivered).toEqual([10, ...after]);
  expect(lost).toEqual([1]);
  expect(missing.length).toBeGreaterThan(2);
});
