import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from '../../../store';
import { createNotices } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createChannelBook } from '../channelBook';
import { createSoundInputs, type SoundInput } from '../graph/soundInputs';
import { createComputerSound } from './computerSound';
import type { Desk } from './desk';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("the computer's sound says that it has stopped, keeps its mute, and is tried until it is back or removed", async () => {
  const store = createStore(createDefaultStudioState(null));
  const captures: { end: () => void }[] = [];
  let hasServer = true;
  const desk = {
    ...{ store, channels: createChannelBook(store), inputs: createSoundInputs(), notices: createNotices(store) },
    ...{ addLog: () => {}, ended: new AbortController().signal },
  } as unknown as Desk;
  const { startSystemAudio, stopSystemAudio } = createComputerSound({
    ...desk,
    capture: async (_source, end) => {
      if (!hasServer) throw new Error('No sound server answers.');
      captures.push({ end });
      return { id: `capture ${captures.length}`, stop: () => {} } as SoundInput;
    },
  });
  const channel = () => desk.channels.get('Computer Sound');
  await startSystemAudio();
  desk.channels.update('Computer Sound', { muted: true });

  hasServer = false;
  captures.at(-1)?.end();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(channel()).toMatchObject({ muted: true, connected: true, error: expect.stringContaining('has stopped') });
  hasServer = true;
  await vi.advanceTimersByTimeAsync(2000);
  expect([captures.length, channel()?.muted, channel()?.error]).toEqual([2, true, undefined]);

  captures.at(-1)?.end();
  stopSystemAudio();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(captures.length).toBe(2);
});
