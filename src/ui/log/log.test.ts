/*
 * Checks how a log line gets its level from its text, and how many of the newest lines are kept.
 */
import { expect, test } from 'vitest';
import { capLogLines, logLineLevel } from './logLines';

test.each([
  ['[stream] the stream failed to start', 'error'],
  ['[app] WARNING: an error', 'error'],
  ['[webrtc] Jitter is high', 'warn'],
  ['[audio] a dropout of 20 ms', 'info'],
])('%s is %s', (text, level) => {
  expect(logLineLevel(text)).toBe(level);
});

// Length limits the result too: three lines of 300,000 characters are far below 1000 lines, yet
// one is dropped.
test.each([
  { count: 1200, length: 10, kept: 1000 },
  { count: 3, length: 300_000, kept: 2 },
  { count: 2, length: 10, kept: 2 },
])('of $count lines of $length characters the newest $kept are drawn', ({ count, length, kept }) => {
  const lines = Array.from({ length: count }, (_, number) => ({ number, text: 'x'.repeat(length) }));
  expect(capLogLines(lines)).toEqual(lines.slice(-kept));
});
