/*
 * Runs a stage watch that starts at 0 on a simulated clock, in steps of 100 ms, and checks the
 * first time it reports a settled stage. No timers are involved, since the watch takes the time as
 * an argument.
 */
import { expect, test } from 'vitest';
import type { CameraSource } from '../../composition';
import { createStageWatch } from './stageSettling';

const empty = { cameraSources: [], screenShares: [], remoteSources: [], imageLayers: [], mediaSources: [] };
const camera = (x: number): CameraSource => ({ id: 'a', name: 'A', deviceId: 'd', x, y: 0, w: 10, h: 10 });

const settledAt = (stageAt: (now: number) => CameraSource[], waiting: (now: number) => boolean = () => false) => {
  const isSettled = createStageWatch(0);
  // Times are multiples of 100: a move first seen at 500 settles at 500 + 800 = 1300.
  for (let now = 100; now <= 10_000; now += 100)
    if (isSettled(now, { ...empty, cameraSources: stageAt(now) }, waiting(now))) return now;
  return Number.POSITIVE_INFINITY;
};

test.each([
  { name: 'an empty stage', at: settledAt(() => []), expected: 800 },
  { name: 'a source that moves once', at: settledAt((now) => [camera(now < 500 ? 0 : 50)]), expected: 1300 },
  { name: 'a source that never rests', at: settledAt((now) => [camera(now)]), expected: 4000 },
  {
    name: 'a camera that never opens',
    at: settledAt(
      () => [camera(0)],
      () => true,
    ),
    expected: 4000,
  },
])('$name is settled after $expected ms', ({ at, expected }) => {
  expect(at).toBe(expected);
});
