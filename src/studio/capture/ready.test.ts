import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { type Composition, emptyComposition, restoreCameraSources } from '../composition';
import { createDefaultStudioState } from '../studioState';
import { withSystem } from '../systems';
import { captureWith } from './capture.fixture';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pass = (ms = 2000) => vi.advanceTimersByTimeAsync(ms);
const BOX = { x: 100, y: 50, w: 320, h: 180 };

const cameraLayer = (deviceId: string, id = `${deviceId} camera`) => ({ ...BOX, id, deviceId, deviceLabel: deviceId });

/** A production with these scenes as it is after a start: the first is on the canvas, and nothing is open yet. */
const production = (...compositions: Partial<Composition>[]) => {
  const blank = emptyComposition(createDefaultStudioState(null));
  const scenes = compositions.map((layers, index) => ({
    id: `scene ${index}`,
    name: `Scene ${index}`,
    composition: { ...blank, ...layers },
    createdAt: 0,
    updatedAt: 0,
  }));
  return { ...compositions[0], scenes, activeScene: 'scene 0' };
};
const withCameras = (...layers: ReturnType<typeof cameraLayer>[]) => ({ cameraSources: restoreCameraSources(layers) });

describe('the cameras of all scenes', () => {
  const devices = () => ['a', 'b', 'c'].map((deviceId) => ({ deviceId, label: deviceId }));
  const threeScenes = production(...['c', 'b', 'a'].map((deviceId) => withCameras(cameraLayer(deviceId))));

  test.each(['single', 'studio'] as const)('are open before their scene is chosen, in mode %s', async (mode) => {
    const { requested, fedWith } = captureWith(devices(), { ...threeScenes, studioScreenMode: mode });
    await pass();
    expect(requested).toEqual(['c', 'b', 'a']);
    expect(['a camera', 'b camera', 'c camera'].map(fedWith)).toEqual(['a', 'b', 'c']);
  });

  test('are opened with one request for all the layers of a camera', async () => {
    const eight = Array.from({ length: 8 }, (_, index) => withCameras(cameraLayer('a', `layer ${index}`)));
    const { requested, fedWith } = captureWith(devices(), production(...eight));
    await pass();
    expect([requested, fedWith('layer 0'), fedWith('layer 7')]).toEqual([['a'], 'a', 'a']);
  });

  test('are off during a webinar, and all on again after it', async () => {
    const { store, openIds } = captureWith(devices(), threeScenes);
    await pass();
    store.update((state) => withSystem(state, 'varbinar'));
    await pass();
    expect(openIds()).toEqual([]);
    store.update((state) => withSystem(state, 'studio'));
    await pass();
    expect(openIds().toSorted()).toEqual(['a', 'b', 'c']);
  });

  test('that is pulled out is told once, without those that are away for longer', async () => {
    const both = withCameras(cameraLayer('a'), cameraLayer('at home'));
    const { pull, plug, notice } = captureWith(devices(), production(both, withCameras(cameraLayer('a', 'other'))));
    await pass();
    pull('a');
    await pass();
    expect(notice()?.text).toMatch(/Missing: Camera 1 \(a\)\.$/);
    plug({ deviceId: 'a', label: 'a' });
    await pass();
    expect(notice()).toBeNull();
  });
});
