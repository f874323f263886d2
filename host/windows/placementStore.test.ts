/*
 * Runs the placement store against a real file in a temporary folder, with fake timers in place of
 * its write delay. A second store on the same file stands for the next start.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createPlacementStore } from './placementStore';

const place = {
  displayId: 'desk',
  bounds: { x: 1, y: 2, width: 300, height: 200 },
  mode: 'windowed',
  alwaysOnTop: false,
} as const;
let folder: string;
let file: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'places-'));
  // The profile folder does not exist yet, so the store has to create it before its first write.
  file = join(folder, 'profile', 'windows.json');
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

test('the position after a drag is written once, and read at the next start', () => {
  const store = createPlacementStore(file, () => {});
  for (const x of [5, 6, 7]) {
    store.set('scenes:default', { ...place, bounds: { ...place.bounds, x } });
    vi.advanceTimersByTime(100);
  }
  // Each change restarts the delay of 250 ms. The last one came at 200 ms and the clock is at 300,
  // so nothing is written before 450.
  expect(() => readFileSync(file)).toThrow();
  vi.advanceTimersByTime(250);
  expect(createPlacementStore(file, () => {}).get('scenes:default')).toMatchObject({ bounds: { x: 7 } });
});

test.each(['{"version":2,"windows":{"a":{}}}', '{"version":1,"windows":{"a":7}}', 'no record', 'null'])(
  'a file that holds %s counts as none, and is replaced',
  (text) => {
    // This first write creates the folder, without which the bad text could not be put in place.
    createPlacementStore(file, () => {}).set('b', place);
    vi.runAllTimers();
    writeFileSync(file, text);
    const store = createPlacementStore(file, () => {});
    expect(store.get('a')).toBeUndefined();
    store.set('b', place);
    store.flush();
    expect(createPlacementStore(file, () => {}).get('b')).toEqual(place);
  },
);
