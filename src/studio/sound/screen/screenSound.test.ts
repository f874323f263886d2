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

const share = (id: string, withSound = true) =>
  ({ id, desktopSourceId: `window:${id}:0`, withSound, visible: true, x: 0, y: 0, w: 960, h: 540 }) as ScreenSource;

const start = (screenShares: ScreenSource[], failures = 0) => {
  const store = createStore({ ...createDefaultStudioState(null), screenShares });
  const transition = { number: 1, kind: 'cut', startedAtMs: 0, durationMs: 0 } as const;
  const onAir = createStore<OnAir>({
    composition: cloneComposition(store.getState()),
    sceneId: '',
    outgoing: [],
    transition,
  });
  const seen = { opened: 0, log: [] as string[] };
  const tools = {
    store,
    channels: createChannelBook(store),
    inputs: createSoundInputs(),
    notices: createNotices(store),
    addLog: (line: string) => seen.log.push(line),
    ended: new AbortController().signal,
  } as unknown as InputTools;
  const reconcile = vi.fn();
  createScreenSound({
    ...tools,
    guard: createRouteGuard(tools),
    onAir,
    captured: createStore(Object.fromEntries(screenShares.map(({ id }) => [id, {}]))),
    soundOfShare: () => undefined,
    reconcile,
    capture: async () => {
      seen.opened += 1;
      if (seen.opened <= failures) throw new Error('The sound capture did not start in time.');
      return {
        id: `${seen.opened}`,
        processId: seen.opened,
        plugInto: vi.fn(),
        isProducing: () => true,
        stop: () => {},
      };
    },
  });
  patch(store, { screenShares: [...screenShares] });
  return { store, inputs: tools.inputs, seen, reconcile };
};

test('three windows feed one channel, which then changes only when they do', async () => {
  const { store, inputs, seen, reconcile } = start([share('1'), share('2'), share('3')]);
  await vi.waitFor(() => expect(store.getState().channels['System Audio']?.sourceId).toBe('1 2 3'));
  await new Promise((rested) => setTimeout(rested, 20));
  const changed = vi.fn();
  store.subscribe(changed);
  reconcile.mockClear();
  await new Promise((rested) => setTimeout(rested, 50));
  expect([seen.opened, changed.mock.calls.length, reconcile.mock.calls.length]).toEqual([3, 0, 0]);
  expect(inputs.get('System Audio')?.ofShare?.()).toEqual({ isOnAir: true, audioScope: 'source' });
});

test('a window whose sound does not start in time is heard as soon as it comes', async () => {
  const { store, seen } = start([share('1')], 2);
  const isHeard = () => store.getState().channels['System Audio']?.sourceId === '1';
  await vi.waitFor(() => expect(seen.opened).toBe(1));
  expect(isHeard()).toBe(false);
  await vi.waitFor(() => expect(isHeard()).toBe(true), 3000);
  expect(seen.log.filter((line) => line.includes('video-only'))).toHaveLength(1);
  expect(store.getState().screenShares[0]?.hasAudio).toBe(true);
});
