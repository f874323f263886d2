/*
 * Checks which parts of a log line `maskSensitiveLogLine` hides and which it must keep, then that
 * very long input does not slow it down.
 */
import { expect, test } from 'vitest';
import { maskSensitiveLogLine } from './masking';

test.each([
  ['sends to rtmp://a.example/live/abcd-1234', 'sends to rtmp://a.example/live/***'],
  ['RTMPS://a.example:443/app/key?user=1&sig=2 failed', 'RTMPS://a.example:443/app/*** failed'],
  ['rtmp://a.example/app/key?next=/a/b', 'rtmp://a.example/app/***'],
  ['{"error":"refused:\\nrtmp://a.example/app/key"}', '{"error":"refused:\\nrtmp://a.example/app/***"}'],
  ['rtmp://a.example/app/key/', 'rtmp://a.example/app/***/'],
  ['"rtmp://a.example:1935" is closed', '"rtmp://a.example:1935" is closed'],
  ['rtmp://media.example/vero/64f0/token/low', 'rtmp://media.example/vero/64f0/***/***'],
  ['got eyJhbGciOi.eyJzdWIi.c2ln-_x back, not eyj.a.b', 'got *** back, not eyj.a.b'],
  ['the key hall/key-7f3a9 is not live', 'the key *** is not live'],
  ['hall/key-7f3a9-spare-51c is taken', '*** is taken'],
])('%s', (line, expected) => {
  // 'live' is shorter than eight letters and is not sought, so "is not live" survives. The second
  // key begins with the first; replacing them in this order would leave '***-spare-51c'.
  const keys = ['hall/key-7f3a9', 'hall/key-7f3a9-spare-51c', 'live', undefined];
  expect(maskSensitiveLogLine(line, keys)).toBe(expected);
  // Masking a masked line again must change nothing.
  expect(maskSensitiveLogLine(expected, keys)).toBe(expected);
});

// In the second address the last segment is 'x', so the long one before it stays.
test.each([
  ['an address', `rtmp://a.example/${'k'.repeat(400_000)}/`, 'rtmp://a.example/***/'],
  [
    'an address that goes on',
    `rtmp://a.example/${'k'.repeat(400_000)}/x`,
    `rtmp://a.example/${'k'.repeat(400_000)}/***`,
  ],
  ['what begins like a token', 'eyJ-'.repeat(100_000), 'eyJ-'.repeat(100_000)],
])('masking %s of 400,000 letters takes no noticeable time', (_name, line, expected) => {
  const startedAt = performance.now();
  // Comparing first keeps a failure from printing 400,000 letters.
  expect(maskSensitiveLogLine(line) === expected).toBe(true);
  expect(performance.now() - startedAt).toBeLessThan(5000);
});
