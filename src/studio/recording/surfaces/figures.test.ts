import { expect, test } from 'vitest';
import { defaultQuality } from '../../scenes';
import { freeSpaceText, hourlyEstimate, qualityText } from './figures';

test('the estimate is in decimal gigabytes, and the disk space in binary ones', () => {
  expect(hourlyEstimate({ ...defaultQuality, videoBitrate: 5000, audioBitrate: 320 })).toBe('2.4 GB / hour');
  expect(qualityText({ ...defaultQuality, videoBitrate: 4500 })).toMatch(/ 4\.5 Mbps$/);
  const free = [10 * 1024 ** 3, 10 * 1024 ** 3 - 1].map((freeBytes) => freeSpaceText({ totalBytes: 1e12, freeBytes }));
  expect(free).toEqual(['10 GB free', '10.0 GB free']);
});
