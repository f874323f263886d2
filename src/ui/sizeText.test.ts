/*
 * Checks sizeText at its unit limits: one byte below a megabyte still rounds to 1024 KB.
 */
import { expect, test } from 'vitest';
import { sizeText } from './sizeText';

test.each([
  [0, '0 B'],
  [1024, '1 KB'],
  [1024 ** 2 - 1, '1024 KB'],
  [1024 ** 2, '1.0 MB'],
  [2.5 * 1024 ** 3, '2.50 GB'],
])('%d bytes are %s', (bytes, text) => {
  expect(sizeText(bytes)).toBe(text);
});
