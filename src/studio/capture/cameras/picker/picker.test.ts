/*
 * Checks the rules of the camera picker without a browser: how rows are described, which row and
 * which camera to reconnect are selected, and that a late preview is dropped. The row and
 * selection tests share one list of a virtual and two physical cameras.
 */
import { expect, test, vi } from 'vitest';
import { openCameraPreview } from './cameraPreview';
import { cameraRows, likelyCamera, selectedRow } from './cameraRows';

/**
 * `My V-Cam` counts as virtual by its label alone, so `table` is the first physical camera.
 */
const CAMERAS = [
  { deviceId: 'soft', label: 'My V-Cam' },
  { deviceId: 'table', label: 'Table' },
  { deviceId: 'stage', label: 'Stage' },
];

test('a row tells its kind and how many layers have it', () => {
  // `camera 1` occurs twice, as in a copied scene, and counts once: three entries give 2 in use.
  const layers = ['camera 1', 'camera 2', 'camera 1'].map((id) => ({ id, deviceId: 'table' }));
  const rows = cameraRows(CAMERAS, layers, false);
  expect(rows.map(({ detail }) => detail)).toEqual(['Virtual camera', 'Physical camera · 2 in use', 'Physical camera']);
});

// In the third case neither `gone` nor the empty id has a row, so the first physical camera wins.
// In the last, the filter has removed the only row.
test.each([
  [CAMERAS, false, 'stage', 'soft', 'stage'],
  [CAMERAS, false, null, 'soft', 'soft'],
  [CAMERAS, false, 'gone', '', 'table'],
  [CAMERAS, true, 'soft', 'soft', 'table'],
  [CAMERAS.slice(0, 1), false, null, '', 'soft'],
  [CAMERAS.slice(0, 1), true, 'soft', '', undefined],
])('the selection, case %#', (cameras, isPhysicalOnly, picked, preferred, expected) => {
  expect(selectedRow(cameraRows(cameras, [], isPhysicalOnly), picked, preferred)?.deviceId).toBe(expected);
});

test.each([
  ['one that no scene shows', ['one'], ['one', 'two'], 'three'],
  ['one that this scene does not show', ['one'], ['one', 'two', 'three'], 'two'],
  ['none, if this scene shows all of them', ['one', 'two', 'three'], ['one', 'two', 'three'], undefined],
])('"Reconnect" selects among equal cameras %s', (_which, here, inScenes, expected) => {
  const cameras = ['one', 'two', 'three'].map((deviceId) => ({ deviceId, label: 'HD Cam' }));
  const shown = (ids: string[]) => ids.map((deviceId) => ({ deviceId }));
  const likely = likelyCamera([...CAMERAS, ...cameras], 'HD Cam', { here: shown(here), inScenes: shown(inScenes) });
  expect(likely?.deviceId).toBe(expected);
});

test('a preview that answers after it was closed is stopped, and never shown', async () => {
  const stop = vi.fn();
  const show = vi.fn();
  // The close function runs at once, before the promise of the stream can settle.
  const mediaDevices = { getUserMedia: async () => ({ getTracks: () => [{ stop }] }) } as unknown as MediaDevices;
  await openCameraPreview(mediaDevices, 'table', show)();
  expect([stop.mock.calls.length, show.mock.calls.length]).toEqual([1, 0]);
});
