/*
 * Runs the sound of shared windows on working stores, channels and inputs with a fake capture, and
 * checks that it settles, retries and recovers. `start` builds the setting and returns the stores
 * and counters that the tests wait on. The capture asks `openNext` about each attempt, so a test
 * can refuse or delay a particular one, while `seen.end` reports that a capture has stopped by
 * itself. Attempts are counted before they succeed, so waiting for `opened` shows that one has
 * begun, not that it worked.
 */
import { expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import { cloneComposition, type ScreenSource } from '../../composition';
import type { OnAir } from '../../program';
import { createNotices } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createChannelBook } from '../channelBook';
import { createSoundInputs } from '../graph/soundInputs';
import type { InputTools } from '../inputs/inputTools';
import { createRouteGuard } from '../inputs/routeGuard';
import { createScreenSound } from './screenSound';

/**
 * The `window:` prefix makes each share its own origin, so `originOf` does not ask `soundOfShare`
 * or fall back to the sound of the whole computer.
 */
const share = (id: string, withSound = true) =>
  ({ id, desktopSourceId: `window:${id}:0`, withSound, visible: true, x: 0, y: 0, w: 960, h: 540 }) as ScreenSource;

const start = (screenShares: ScreenSource[], openNext: (attempt: number) => unknown = () => {}) => {
  const store = createStore({ ...createDefaultStudioState(null), screenShares });
  const transition = { number: 1, kind: 'cut', startedAtMs: 0, durationMs: 0 } as const;
  const onAir = createStore<OnAir>({
    composition: cloneComposition(store.getState()),
    sceneId: '',
    outgoing: [],
    transition,
  });
  const seen = { opened: 0, log: [] as string[], end: () => {} };
  const tools = {
    store,
    channels: createChannelBook(store),
    inputs: createSoundInputs(),
    notices: createNotices(store),
    addLog: (line: string) => seen.log.push(line),
    ended: new AbortController().signal,
  } as unknown as InputTools;
  const captured = createStore<Record<string, unknown>>(Object.fromEntries(screenShares.map(({ id }) => [id, {}])));
  const reconcile = vi.fn();
  createScreenSound({
    ...tools,
    guard: createRouteGuard(tools),
    onAir,
    captured,
    soundOfShare: () => undefined,
    reconcile,
    capture: async (_source, onEnded) => {
      seen.opened += 1;
      const number = seen.opened;
      await openNext(number);
      seen.end = onEnded;
      return {
        id: `${number}`,
        processId: number,
        plugInto: vi.fn(),
        isProducing: () => true,
        stop: () => {},
      };
    },
  });
  // The same shares in a new array count as a change of the watched field, which schedules a sync.
  patch(store, { screenShares: [...screenShares] });
  return { store, inputs: tools.inputs, captured, seen, reconcile };
};

test('three windows feed one channel, which then changes only when they do', async () => {
  const { store, inputs, seen, reconcile } = start([share('1'), share('2'), share('3')]);
  await vi.waitFor(() => expect(store.getState().channels['System Audio']?.sourceId).toBe('1 2 3'));
  await new Promise((rested) => setTimeout(rested, 20));
  const changed = vi.fn();
  store.subscribe(changed);
  // A sync calls `reconcile` whenever something is heard, so a count of zero after the rest means
  // that no sync has set off another.
  reconcile.mockClear();
  await new Promise((rested) => setTimeout(rested, 50));
  expect([seen.opened, changed.mock.calls.length, reconcile.mock.calls.length]).toEqual([3, 0, 0]);
  expect(inputs.get('System Audio')?.ofShare?.()).toEqual({ isOnAir: true, audioScope: 'source' });
});

const refuse = () => {
  throw new Error('The sound capture did not start in time.');
};

test('a window whose sound does not start in time is heard as soon as it comes', async () => {
  // Attempt 1 logs the failure and marks the origin as failed. Attempt 2 finds the mark and logs
  // nothing, hence the single line. Attempt 3 opens.
  const { store, seen } = start([share('1')], (attempt) => attempt <= 2 && refuse());
  const isHeard = () => store.getState().channels['System Audio']?.sourceId === '1';
  await vi.waitFor(() => expect(seen.opened).toBe(1));
  expect(isHeard()).toBe(false);
  await vi.waitFor(() => expect(isHeard()).toBe(true), 3000);
  expect(seen.log.filter((line) => line.includes('video-only'))).toHaveLength(1);
  expect(store.getState().screenShares[0]?.hasAudio).toBe(true);
});

test('a window that is away and back while its lost sound is being opened again does not stay silent', async () => {
  let fail = () => {};
  const isSlow = () =>
    new Promise<void>((_open, reject) => {
      fail = () => reject(new Error('The sound capture did not start in time.'));
    });
  const { captured, seen } = start([share('1')], (attempt) => attempt === 2 && isSlow());
  await vi.waitFor(() => expect(seen.opened).toBe(1));
  seen.end();
  await vi.waitFor(() => expect(seen.opened).toBe(2));
  const pictures = captured.getState();
  for (const now of [{}, pictures]) {
    captured.update(() => now);
    // Lets the queued sync run for each state. Without this pause both changes would merge into
    // one sync that sees the window present, and the mark of its lost sound would not be cleared.
    await Promise.resolve();
  }
  // Attempt 2 was still pending, so the window's return started no other. Its failure has to mark
  // the origin anew, or the retry would end here.
  fail();
  await vi.waitFor(() => expect(seen.opened).toBe(3), 3000);
});
