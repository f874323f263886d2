/*
 * Tests how an entrance passes from one encoder to the next: which times its followers see, and
 * who may take the place. The second test fakes the clock, so the time for which a place is kept
 * passes without waiting.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createEntrance } from './entrance';

const setup = { kind: 9, atMs: 0, bytes: Buffer.from([0x17, 0]) };
const picture = (atMs: number) => ({ kind: 9, atMs, bytes: Buffer.from([0x27, 1]) });

test('when an encoder reconnects, time goes on for those who forward its stream', () => {
  const entrance = createEntrance();
  const times: number[] = [];
  // `push` returns the new length, so this is true each time and the follower stays.
  entrance.follow(({ atMs }) => times.push(atMs) > 0);
  const send = (...pieces: ReturnType<typeof picture>[]) => {
    const place = entrance.take({ address: 'laptop', end: () => {} });
    for (const piece of pieces) place?.receive(piece);
    place?.leave();
  };
  send(setup, picture(0), picture(7_200_000));
  send(setup, picture(0), picture(40));
  // An encoder whose clock kept running meanwhile.
  send(setup, picture(9_000_000), picture(9_000_040));
  // A setup repeats the latest time, and the first picture after it comes 33 ms later. In the last
  // round 9,000,000 becomes 7,200,106, so 9,000,040 becomes 7,200,146.
  expect(times).toEqual([
    ...[0, 0, 7_200_000],
    ...[7_200_000, 7_200_033, 7_200_073],
    ...[7_200_073, 7_200_106, 7_200_146],
  ]);
});

test.each([
  { when: 'while the first one sends', address: 'other', enters: false },
  { when: 'from the same computer', address: 'laptop', enters: true },
  { when: 'just after the connection was lost', ends: 'leave' as const, address: 'other', enters: false },
  { when: 'after "Stop streaming"', ends: 'stop' as const, address: 'other', enters: true },
  { when: 'after 21 silent seconds', ends: 'leave' as const, silentMs: 21_000, address: 'other', enters: true },
])('a second encoder $when: enters $enters', ({ address, ends, silentMs = 0, enters }) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const entrance = createEntrance();
  const end = vi.fn();
  const first = entrance.take({ address: 'laptop', end });
  // This outlasts the time for which a place is kept, so a refusal shows that the picture below
  // renewed the claim.
  vi.advanceTimersByTime(60_000);
  first?.receive(picture(0));
  if (ends) first?.[ends]();
  vi.advanceTimersByTime(silentMs);
  expect(entrance.take({ address, end: () => {} }) !== undefined).toBe(enters);
  // Only a sender that is still connected gets ended; after `leave` or `stop` there is none to
  // replace.
  expect(end).toHaveBeenCalledTimes(enters && !ends ? 1 : 0);
});
