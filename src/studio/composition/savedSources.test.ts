/*
 * Checks that cameras, scenes and pictures survive saving and restoring, and that data from old
 * workspaces is brought into the present form. The inputs are deliberately untidy, with padded
 * ids, wrong types and repeats, because the functions take values of unknown shape.
 */
import { expect, test } from 'vitest';
import { addSourceFilter } from '../filters';
import {
  CAMERA_RECONNECT_MESSAGE,
  cameraSourcesForSave,
  imageLayersForSave,
  migrateLegacyCamera,
  migrateSceneCameras,
  restoreCameraSources,
  restoreImageLayers,
} from '.';

test('a camera comes back with its filters, its lock and its place, waiting for its device', () => {
  const filters = addSourceFilter([], 'chromaKey');
  const camera = { id: ' a ', deviceId: 'd', name: 'Desk', x: 1, y: 2, w: 10, h: 90, locked: true, filters };
  const saved = cameraSourcesForSave([{ ...camera, enabled: true, crop: { x: 0.5 }, error: 'Gone' }]);
  expect(saved[0]).not.toHaveProperty('error');
  // The trip through JSON stands for real storage. The width of 10 is raised to 32, the height of
  // 90 stays, and the crop that only had x = 0.5 gets the remaining width of 0.5.
  expect(restoreCameraSources(JSON.parse(JSON.stringify(saved)))).toEqual([
    {
      ...camera,
      id: 'a',
      w: 32,
      rotation: 0,
      crop: { x: 0.5, y: 0, w: 0.5, h: 1 },
      visible: true,
      enabled: false,
      unresolved: true,
      error: CAMERA_RECONNECT_MESSAGE,
    },
  ]);
});

test('unreadable cameras and repeated ones are dropped, and the others keep their numbers', () => {
  const cameras = restoreCameraSources([{ id: ' ' }, 7, { id: 'a' }, { id: 'a', name: 'Second' }, { id: 'b' }]);
  // `a` is the third entry and `b` the fifth, so the names count the dropped entries as well.
  expect(cameras.map(({ id, name }) => `${id} ${name}`)).toEqual(['a Camera 3', 'b Camera 5']);
  expect(restoreCameraSources('none')).toEqual([]);
});

// In both cases the old layer order names the main camera twice; it must end up once, under the id
// of whichever camera is first.
test.each([
  { name: 'joins an empty list', cameraSources: [], first: 'camera-migrated-main' },
  { name: 'gives way to a list of cameras', cameraSources: [{ id: 'a' }, { id: 'b' }], first: 'a' },
])('the main camera of an old workspace $name', ({ cameraSources, first }) => {
  const migrated = migrateLegacyCamera({
    cameraSources,
    mainCamera: { enabled: true, visible: false },
    selectedCameraId: ' cam ',
    layerOrder: ['legacy-camera', 'text', 'legacy-camera', null],
  });
  expect(migrated.cameraSources[0]).toMatchObject({ id: first, enabled: false, error: CAMERA_RECONNECT_MESSAGE });
  expect(migrated.layerOrder).toEqual([first, 'text']);
});

test('the scenes of an old workspace get their cameras, and keep all other fields', () => {
  const sources = { mainCamera: { enabled: true, locked: true }, chatBox: { enabled: true } };
  const options = { mainCameraName: 'Desk', orientation: 'portrait' as const };
  // The `null` scene is filtered out, so two remain. The second has no composition at all and must
  // still get empty lists.
  const [scene, broken] = migrateSceneCameras(
    [null, { id: 's', durationSec: 5, composition: { sources, textSources: [1], imageLayers: 3 } }, { id: 'broken' }],
    options,
  );
  expect(scene).toMatchObject({ id: 's', durationSec: 5 });
  // The portrait frame comes from the options, as the scene has none, and holds the default x of
  // 589 at 540 - 254 = 286.
  expect(scene?.composition).toMatchObject({
    orientation: 'portrait',
    imageLayers: [],
    textSources: [1],
    cameraSources: [{ name: 'Desk', x: 286 }],
    sources: { mainCamera: { enabled: false, visible: false, locked: true }, chatBox: { enabled: true } },
  });
  expect(broken?.composition.cameraSources).toEqual([]);
});

test('a large picture that is also a file is saved as a path, and is restored', () => {
  const layer = { id: 'i', name: 'I', x: 0, y: 0, w: 1, h: 1, url: `data:image/png;base64,${'A'.repeat(5000)}` };
  const [saved] = imageLayersForSave([{ ...layer, assetPath: ' /a b.png ' }]);
  expect(saved).toMatchObject({ url: '', assetPath: '/a b.png' });
  // The path is encoded as a whole, so its slash becomes %2F too.
  expect(restoreImageLayers([saved])[0]?.url).toBe('vn-media://local/%2Fa%20b.png');
  // One has no file to fall back on and the other is short, so both keep their inline data.
  const kept = [layer, { ...layer, url: 'data:,short', assetPath: '/a.png' }];
  expect(restoreImageLayers(imageLayersForSave(kept))).toEqual(kept);
});
