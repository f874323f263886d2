import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import type { HeardChannels } from '../graph/routes';
import type { SoundInput } from '../graph/soundInputs';
import { createSilentVeroGuard } from './silentVeroGuard';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  { where: 'on Vero', isInPreview: false, warns: true },
  { where: 'waiting on Preview', isInPreview: true, warns: false },
])("a guest's shared film that is $where has stopped: warning $warns", ({ isInPreview, warns }) => {
  const film = 'guest:Ana:share';
  const open = { gain: 75, muted: false };
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    channels: { Mic: open, [film]: { ...open, type: 'guest' }, Master: open },
  });
  const inputs = new Map([
    ['Mic', { isProducing: () => true }],
    [film, { isProducing: () => false }],
  ]) as unknown as ReadonlyMap<string, SoundInput>;
  const onVero = { sends: ['master'], isHeldBack: false, isInPreview: false };
  let seconds = 0;
  const guard = createSilentVeroGuard({
    store,
    inputs,
    mix: {
      heard: createStore<HeardChannels>({ Mic: onVero, [film]: { ...onVero, isInPreview } }),
      levels: { takePeakActivity: () => 0 },
      engine: () => ({ context: { currentTime: ++seconds } }),
    } as unknown as Parameters<typeof createSilentVeroGuard>[0]['mix'],
    addLog: () => {},
  });
  patch(store, { isVero: true });
  vi.advanceTimersByTime(10_000);
  expect(store.getState().silentVeroWarning !== null).toBe(warns);
  guard.dispose();
});
