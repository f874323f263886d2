/*
 * Moves a clip in one scene, switches to another, and checks which boxes the media library saves.
 * The host, feeds and mixer are stubs, so the store drives everything and the calls to
 * rememberFile are the result.
 */
import { expect, test } from 'vitest';
import type { VarNeloBridge } from '../../bridge/mainWindow';
import { patch } from '../store';
import type { MediaSource } from './composition';
import { createMedia } from './media/createMedia';
import { createTakes } from './program/takes';
import { canvasWith } from './scenes/canvas.fixture';

test('the library remembers where a clip was put, and keeps its order when another scene shows the clip elsewhere', () => {
  const banner: MediaSource = {
    id: 'banner',
    name: 'Banner',
    kind: 'video',
    filePath: '/banner.mp4',
    // Without its file it needs no player.
    missing: true,
    x: 0,
    y: 0,
    w: 960,
    h: 540,
  };
  const { store, actions, changeHistory } = canvasWith({ mediaSources: [banner] });
  const remembered: unknown[] = [];
  const media = createMedia({
    store,
    host: {
      // Keeps the box of each call, so the list tells both how often the library saved and what.
      rememberFile: async ({ box }: { box: unknown }) => remembered.push(box),
      fileExists: async () => ({ ok: true, exists: false }),
    } as unknown as VarNeloBridge['media'],
    program: {
      ...createTakes({ store, isSeen: () => false, trace: () => {}, addLog: () => {} }),
      untilShown: async () => {},
    },
    feeds: { setTrack: () => {}, setResting: () => {} },
    mixer: { reconcile: () => {} } as Parameters<typeof createMedia>[0]['mixer'],
    changeHistory,
    notices: {} as Parameters<typeof createMedia>[0]['notices'],
    addLog: () => {},
  });
  actions.createScene('Game');
  actions.duplicateScene(store.getState().activeScene);
  // The move belongs to the scene that is active now; the first scene still has the clip at x 0.
  patch(store, { mediaSources: [{ ...banner, x: 480 }] });
  expect(remembered).toMatchObject([{ x: 480 }]);
  actions.setActiveScene(store.getState().scenes[0]?.id ?? '');
  expect(store.getState().mediaSources[0]?.x).toBe(0);
  // The switch took x from 480 back to 0 in the store, yet no second box was saved.
  expect(remembered).toHaveLength(1);
  media.dispose();
});
