/*
 * Sends scale events to the diagnostics on a fake clock and compares the whole log at the end, so
 * a surplus line fails the test just like a missing one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../store';
import type { StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { createVeroDiagnostics } from './veroDiagnostics';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const event = { nativeW: 1920, cssW: 480, cssH: 270, programDestW: 480, committedToVero: false };

test('dragging a shared screen logs one line a second, and nothing is logged without a share or a broadcast', () => {
  const store = createStore<StudioState>(createDefaultStudioState(null));
  const lines: string[] = [];
  const { logScreenScale, dispose } = createVeroDiagnostics({ store, addLog: (line) => lines.push(line) });
  logScreenScale(event);
  patch(store, { screenShares: [{ id: 's', name: 'Slides', x: 0, y: 0, w: 1, h: 1 }] });
  // The scale is 480 / 1920 = 0.25, which is rounded to tenths and logged as 0.3.
  logScreenScale(event);
  logScreenScale({ ...event, cssW: 960.04, cssH: 540, programDestW: 1920, committedToVero: true });
  // Both events fall into the first second, so neither writes a line itself. The tick at 2000 ms
  // does.
  vi.advanceTimersByTime(2000);
  // Without a native width the scale is 0 and stays out of the minimum, which is then logged as 0.
  // The last size outlives the summary, so the way back from 960 to 480 gives a delta of 480
  // again.
  logScreenScale({ ...event, nativeW: 0 });
  vi.advanceTimersByTime(2000);
  patch(store, { screenShares: [] });
  logScreenScale(event);
  vi.advanceTimersByTime(4000);
  expect(lines).toEqual([
    '[diagnostics-test] VERO_TEST_STARTED',
    '[screen-scale:1s] events=2 maxDeltaPx=480 finalSize=960x540 minScale=0.3 maxScale=1 committedToVero=true',
    '[screen-scale:1s] events=1 maxDeltaPx=480 finalSize=480x270 minScale=0 maxScale=0 committedToVero=false',
    '[diagnostics-test] VERO_TEST_STOPPED',
  ]);
  dispose();
});
