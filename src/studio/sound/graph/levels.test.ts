import { afterEach, expect, test, vi } from 'vitest';
import { createLevels } from './levels';
import type { MixerEngine } from './mixerEngine';
import type { SoundInput } from './soundInputs';

afterEach(() => void vi.useRealTimers().unstubAllGlobals());

test.each([
  ['of a closed laptop', 0, 20_000],
  ['of a closed laptop, beside loudspeakers', 0.000033, 20_000],
  ['behind a noise gate that has closed after a sound', 0.001, Number.NEGATIVE_INFINITY],
])('how long a microphone has given nothing since it was opened: one %s', async (_which, firstLevel, expected) => {
  vi.useFakeTimers();
  const timer = {
    onmessage: (_event: { data: number }) => {},
    postMessage: ({ id, ms }: { id: number; ms: number }) => setTimeout(() => timer.onmessage({ data: id }), ms),
  };
  vi.stubGlobal(
    'Worker',
    vi.fn(function create() {
      return timer;
    }),
  );
  let level = firstLevel;
  const input = { isProducing: () => true } as SoundInput;
  const microphone = { type: 'microphone', input, measure: () => [level, level] };
  const levels = createLevels(() => 1);
  const master = { measure: () => [0, 0] };
  levels.follow({ channels: new Map([['Mic', microphone]]), master } as unknown as MixerEngine);
  await vi.advanceTimersByTimeAsync(40);
  level = 0;
  await vi.advanceTimersByTimeAsync(20_000);
  expect(levels.silentMs(input)).toBe(expected);
});
