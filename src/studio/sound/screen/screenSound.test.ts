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

test('three windows feed one channel, which then changes only when they do', async () => {
  const screenShares = [share('1'), share('2'), share('3')];
  const store = createStore({ ...createDefaultStudioState(null), screenShares });
  const transition = { number: 1, kind: 'cut', startedAtMs: 0, durationMs: 0 } as const;
  const onAir = createStore<OnAir>({
    composition: cloneComposition(store.getState()),
    sceneId: '',
    outgoing: [],
    transition,
  });
  const tools = {
    store,
    channels: createChannelBook(store),
    inputs: createSoundInputs(),
    notices: createNotices(store),
    addLog: () => {},
    ended: new AbortController().signal,
  } as unknown as InputTools;
  let opened = 0;
  const reconcile = vi.fn();
  createScreenSound({
    ...tools,
    guard: createRouteGuard(tools),
    onAir,
    captured: createStore(Object.fromEntries(screenShares.map(({ id }) => [id, {}]))),
    soundOfShare: () => undefined,
    reconcile,
    capture: async () => {
      opened += 1;
      return { id: `${opened}`, processId: opened, plugInto: vi.fn(), isProducing: () => true, stop: () => {} };
    },
  });
  patch(store, { screenShares: [...screenShares] });
  await vi.waitFor(() => expect(store.getState().channels['System Audio']?.sourceId).toBe('1 2 3'));
  await new Promise((rested) => setTimeout(rested, 20));
  const changed = vi.fn();
  store.subscribe(changed);
  reconcile.mockClear();
  await new Promise((rested) => setTimeout(rested, 50));
  expect([opened, changed.mock.calls.length, reconcile.mock.calls.length]).toEqual([3, 0, 0]);
  expect(tools.inputs.get('System Audio')?.ofShare?.()).toEqual({ isOnAir: true, audioScope: 'source' });
});
