/*
 * Checks how a frame's picture data is chosen from its possible fields, and where "Fit" puts the
 * monitor window.
 */
import { expect, test } from 'vitest';
import type { ProgramMonitorFrame } from '../../bridge/programMonitor';
import { fittedBounds, forwardedFrame } from './programMonitor';

test.each([
  { frame: { buffer: new Uint8Array([1, 2]) }, bytes: [1, 2] },
  { frame: { bytes: 'AQI=', buffer: new Uint8Array([9]) }, bytes: [1, 2] },
  { frame: { bytes: [9], base64: 'AQI=' }, bytes: [1, 2] },
  { frame: { bytes: [9] }, bytes: undefined },
  { frame: { buffer: new Uint8Array() }, bytes: undefined },
])('of the frame $frame the monitor gets $bytes', ({ frame, bytes }) => {
  const forwarded = forwardedFrame(frame as ProgramMonitorFrame);
  expect(forwarded && [...forwarded.buffer]).toEqual(bytes);
});

test('"Fit" leaves the monitor on the display to which it was dragged', () => {
  const displays = [0, 1920].map((x) => ({ x, y: 0, width: 1920, height: 1080 }));
  const listed = displays.map((bounds) => ({ bounds, workArea: bounds }));
  // The window's middle is at 1800 + 300 = 2100, which is on the second display although its left
  // edge is on the first. Centred there, x is 1920 + (1920 - 960) / 2 = 2400 and y is (1080 - 578)
  // / 2 = 251.
  expect(fittedBounds({ x: 1800, y: 0, width: 600, height: 400 }, listed)).toEqual({
    x: 2400,
    y: 251,
    width: 960,
    height: 578,
  });
});
