/*
 * Pins the wording and rounding of the recording figures, above all where the text changes its
 * form: at exactly 10 GB, at 10 hours, and when nothing is left.
 */
import { expect, test } from 'vitest';
import { defaultQuality } from '../../scenes';
import { freeSpaceText, hourlyEstimate, qualityText } from './figures';

test('the estimate is in decimal gigabytes, and the disk space in binary ones', () => {
  // (5000 + 320) kbit/s × 3600 s / 8 / 1e6 = 2.394, shown as 2.4.
  expect(hourlyEstimate({ ...defaultQuality, videoBitrate: 5000, audioBitrate: 320 })).toBe('2.4 GB / hour');
  expect(qualityText({ ...defaultQuality, videoBitrate: 4500 })).toMatch(/ 4\.5 Mbps$/);
});

test.each([
  [10 * 1024 ** 3, 0, '10 GB free · room for about 2 h 10 min'],
  [10 * 1024 ** 3, 5e9, '10 GB free · room for about 1 h 10 min'],
  [10 * 1024 ** 3 - 1, 0, '10.0 GB free · room for about 2 h 10 min'],
  [1024 ** 3, 0, '1.0 GB free · room for about 13 min'],
  [1024 ** 3, 2e9, '1.0 GB free · room for about 0 min'],
  [1e12, 0, '931 GB free · room for about 216 h'],
])('%i free bytes beside %i recorded ones: %s', (freeBytes, recorded, text) => {
  // In the fifth row the recorded bytes exceed the free ones, so the room is held at 0.
  expect(freeSpaceText({ totalBytes: 1e12, freeBytes }, defaultQuality, recorded)).toBe(text);
});
