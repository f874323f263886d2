/*
 * Drives the renumbering with a clock set by hand, across a change of publisher and the overflow
 * of both counters.
 */
import { expect, test } from 'vitest';
import { createRenumbering } from './renumbering';

test('a viewer sees one stream when another publisher takes over after a pause', () => {
  let time = 0;
  const numbers = createRenumbering(90_000, () => time);
  const next = (sequenceNumber: number, timestamp: number) => {
    const packet = numbers.next({ sequenceNumber, timestamp, marker: true, payload: Buffer.alloc(0) });
    return [packet.sequenceNumber, packet.timestamp];
  };
  expect(next(65_534, 0xffff_fff0)).toEqual([65_534, 0xffff_fff0]);
  expect(next(65_535, 0xffff_fff0)).toEqual([65_535, 0xffff_fff0]);
  time = 1000;
  numbers.interrupt();
  // 65,535 + 1 wraps to 0. One second is 90,000 ticks, and 0xfffffff0 lies 16 below the overflow,
  // which leaves 89,984.
  expect(next(700, 5)).toEqual([0, 90_000 - 16]);
  expect(next(701, 3005)).toEqual([1, 93_000 - 16]);
  expect(numbers.timestampOf(3005)).toBe(93_000 - 16);
});
