/*
 * Checks when the event log writes and how it groups its lines, on fake timers, so that no test
 * really waits. Both outputs of the log are recorded in arrays, and time moves only when a test
 * moves it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LogLine } from '../../ui';
import { createEventLog } from './createEventLog';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const logWith = (isLive = false) => {
  const session: string[][] = [];
  const shown: LogLine[] = [];
  const log = createEventLog({
    // Pushes a whole batch as one entry, so the length of `session` counts the writes. `shown` is
    // flat and loses the borders between batches.
    appendToSession: (lines) => session.push(lines),
    show: (lines) => shown.push(...lines),
    isLive: () => isLive,
  });
  return { session, shown, log };
};
const messages = (lines: string[] = []) => lines.map((line) => line.split(' ').at(-1));

test.each([
  { name: 'a quiet Studio', isLive: false, afterMs: 100 },
  { name: 'a live Studio', isLive: true, afterMs: 900 },
])('$name writes a batch after $afterMs ms to the file and to the panel', (given) => {
  const { log, session, shown } = logWith(given.isLive);
  log.addLog('one');
  log.addLog('two');
  vi.advanceTimersByTime(given.afterMs - 1);
  expect(session).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(messages(session[0])).toEqual(['one', 'two']);
  expect(shown.map(({ number, text }) => [number, ...messages([text])])).toEqual([
    [1, 'one'],
    [2, 'two'],
  ]);
});

test('the first line after midnight says which day it is', () => {
  // The 3000 ms below lead to 00:00:01 of the next day.
  vi.setSystemTime(new Date(2026, 0, 1, 23, 59, 58));
  const { log, shown } = logWith();
  log.addLog('one');
  vi.advanceTimersByTime(3000);
  log.addLog('two');
  log.addLog('three');
  log.flush();
  expect(shown.map(({ text }) => text.split(' ').at(-1))).toEqual([
    'one',
    new Date(2026, 0, 2).toLocaleDateString(),
    'two',
    'three',
  ]);
});

test('forty lines go out at once, and the last one with the end', () => {
  const { log, session } = logWith(true);
  // The lines are "0" to "40". The fortieth fills a batch, so only "40" still waits for the flush.
  for (let line = 0; line < 41; line++) log.addLog(String(line));
  expect(session.map((lines) => lines.length)).toEqual([40]);
  log.flush();
  // The flush has cleared the timer, so nothing may be written twice here.
  vi.runAllTimers();
  expect(session.slice(1).map(messages)).toEqual([['40']]);
  log.prepareToClose();
  log.addLog('last');
  expect(messages(session.at(-1))).toEqual(['last']);
});
