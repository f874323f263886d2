/*
 * Plays series of page stops on a simulated clock and compares the wait that the recovery ladder
 * returns for each.
 */
import { expect, test } from 'vitest';
import { createRecoveryLadder } from './crashRecovery';

// A stop exactly 60 seconds old no longer counts. At 70 seconds only the stop at 30 remains, so
// the new one is the second and waits 1500 ms.
test.each([
  { name: 'a page that keeps stopping is given up', seconds: [0, 10, 20, 30], delays: [400, 1500, 4000, undefined] },
  { name: 'a page that stops once a minute is always loaded again', seconds: [0, 60, 120], delays: [400, 400, 400] },
  { name: 'only the last minute counts', seconds: [0, 30, 70], delays: [400, 1500, 1500] },
])('$name', ({ seconds, delays }) => {
  let now = 0;
  const next = createRecoveryLadder(() => now);
  const given = seconds.map((second) => {
    now = second * 1000;
    return next().delayMs;
  });
  expect(given).toEqual(delays);
});
