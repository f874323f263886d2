/*
 * Runs the players on fake timers and fake audio elements, and checks after each failure which
 * tracks are still held.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createReceivedPlayers } from './receivedPlayers';

// With Array in its place, new MediaStream([track]) gives [[track]], from which held() reads the
// tracks back.
beforeEach(() => void vi.useFakeTimers().stubGlobal('MediaStream', Array));
afterEach(() => void vi.useRealTimers().unstubAllGlobals());

test('when the sound server fails, the players of all guests are released together, and opened again until they work', () => {
  const opened: HTMLAudioElement[] = [];
  const { play } = createReceivedPlayers(
    () => {},
    () => {
      const element = { play: async () => {} } as HTMLAudioElement;
      opened.push(element);
      return element;
    },
  );
  const held = () => opened.flatMap(({ srcObject }) => (srcObject as unknown as string[][] | null)?.flat() ?? []);
  // Only the newest player reports the error, yet all must let go. Released players have no
  // handler any more.
  const fail = () => opened.at(-1)?.onerror?.('error');
  const [ada, bo] = ['ada', 'bo'] as unknown as MediaStreamTrack[];
  if (ada) play(ada);
  const end = bo && play(bo);

  for (const _attempt of ['gone', 'still gone']) {
    fail();
    expect(held()).toEqual([]);
    vi.advanceTimersByTime(500);
    expect(held()).toEqual(['ada', 'bo']);
  }
  end?.();
  vi.advanceTimersByTime(5000);
  expect(held()).toEqual(['ada']);
});
