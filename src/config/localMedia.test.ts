/*
 * Takes paths and addresses through both conversions, to what an element would load.
 */
import { expect, test } from 'vitest';
import { loadableAddress, localMediaUrl } from './localMedia';

// "C:" looks like a scheme, but must count as a drive.
test.each([
  ['/home/ines/a b.mp4', '/media/s/%2Fhome%2Fines%2Fa%20b.mp4'],
  ['C:\\clips\\a.mp4', '/media/s/C%3A%5Cclips%5Ca.mp4'],
  ['vn-media://local/%2Fa.png', '/media/s/%2Fa.png'],
  ['https://cdn.example/a.png', 'https://cdn.example/a.png'],
  ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
])('%s is loaded from %s', (kept, loaded) => {
  expect(loadableAddress(localMediaUrl(kept), '/media/s/')).toBe(loaded);
});
