/*
 * Checks how `silentMs` tells a dead microphone from a quiet one, by running the real measuring
 * loop on a faked clock with invented levels.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createLevels } from './levels';
import type { MixerEngine } from './mixerEngine';
import type { SoundInput } from './soundInputs';

afterEach(() => void vi.useRealTimers().unstubAllGlobals());

test.each([
  ['of a closed laptop', [0, 0], true],
  ['of a closed laptop, beside loudspeakers that begin later', [0, 0.000033], true],
  ['of a closed laptop, beside loudspeakers that pause later', [0.000033, 0], true],
  ['behind a noise gate that has closed after a sound', [0.001, 0], false],
  ['in a very quiet room', [0.00001, 0.00001], false],
])('whether a microphone has given nothing since it was opened: one %s', async (_which, [first, later], isDead) => {
  vi.useFakeTimers();
  // Plays the timer's worker: it sends each id back after the requested time, on the faked clock.
  const timer = {
    onmessage: (_event: { data: number }) => {},
    postMessage: ({ id, ms }: { id: number; ms: number }) => setTimeout(() => timer.onmessage({ data: id }), ms),
  };
  vi.stubGlobal(
    'Worker',
    vi.fn(function create() {
      // An object returned from a constructor replaces the new instance. An arrow function could
      // not be called with `new`.
      return timer;
    }),
  );
  let level: number | undefined = 0;
  const input = { isProducing: () => true } as SoundInput;
  const microphone = { type: 'microphone', input, measure: () => [level, level] };
  const levels = createLevels(() => 1);
  const master = { measure: () => [0, 0] };
  levels.follow({ channels: new Map([['Mic', microphone]]), master } as unknown as MixerEngine);
  // Each one begins with zeros.
  await vi.advanceTimersByTimeAsync(40);
  // Assigns the outer `level`, which `measure` reads, for five seconds each.
  for (level of [first, later]) await vi.advanceTimersByTimeAsync(5000);
  // Constant zeros count up to about 10,000 ms, while noise within the first second gives minus
  // infinity.
  expect(levels.silentMs(input) > 4000).toBe(isDead);
});
