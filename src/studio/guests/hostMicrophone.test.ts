/*
 * Runs the microphone reporter against a real store, a fake host that records each report, and
 * fake timers. Every `splice(0)` empties the record, so each expectation covers only what was
 * reported since the previous one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createStore, patch } from '../../store';
import type { StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { reportHostMicrophone } from './hostMicrophone';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('guests are told of a mute immediately, and only of the last of several', async () => {
  const store = createStore<StudioState>(createDefaultStudioState(null));
  const told: unknown[] = [];
  const setHostMic = async (request: { productionId: string; micMuted: boolean }) => {
    told.push([request.productionId, request.micMuted]);
    return { ok: true };
  };
  const host = { setHostMic } as unknown as VarNeloBridge['production'];
  const stop = reportHostMicrophone({ store, host, token: () => 'token' });
  const mute = (muted: boolean) => patch(store, { channels: { Mic: { gain: 75, muted } } });
  const open = (id: string) => patch(store, { remoteProduction: { id, status: 'draft' } });

  mute(false);
  open('p1');
  await vi.advanceTimersByTimeAsync(0);
  expect(told.splice(0)).toEqual([['p1', false]]);
  // 21 presses end on an odd number, so the microphone ends up muted. That differs from the
  // reported `false`; an even count would end on the same state and leave nothing to report.
  for (let press = 1; press <= 21; press += 1) mute(press % 2 === 1);
  await vi.advanceTimersByTimeAsync(5000);
  expect(told.splice(0)).toEqual([['p1', true]]);
  open('p2');
  mute(false);
  mute(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(told.splice(0)).toEqual([['p2', true]]);
  mute(false);
  await vi.advanceTimersByTimeAsync(0);
  expect(told.splice(0)).toEqual([['p2', false]]);
  // Falls within the rest after the previous report, so `stop` must also cancel news that is still
  // waiting.
  mute(true);
  stop();
  await vi.advanceTimersByTimeAsync(5000);
  expect(told).toEqual([]);
});
