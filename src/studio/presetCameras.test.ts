/*
 * Carries three camera layers through a portable preset to a computer with other device ids, then
 * relinks one layer by hand. All cameras have the same label, so the label cannot tell the twins
 * apart. The choice for one layer must reach the layers that shared its old device id, and no
 * others.
 */
import { expect, test, vi } from 'vitest';
import { captureWith } from './capture/capture.fixture';
import { restoredWorkspace } from './persistence';
import { presetToWorkspacePatch, workspaceToPortablePreset } from './projects/presetCanvas';
import { createDefaultStudioState, stateParts } from './studioState';

/** The camera that each layer showed where the preset was saved. Both are of one model. */
const SHOWN = { left: 'old-1', 'left, large': 'old-1', right: 'old-2' };
const box = { x: 0, y: 0, w: 960, h: 540, rotation: 0 };

test.each([
  ['one camera', ['new-1']],
  ['both cameras', ['new-1', 'new-2']],
])(
  'on a new computer with %s, a choice counts for all layers of that camera, and not for its twin',
  async (_what, ids) => {
    // Capture waits on timers, so the test moves the clock itself.
    vi.useFakeTimers();
    const cameraSources = Object.entries(SHOWN).map(([id, deviceId]) => {
      return { ...box, id, name: id, visible: true, enabled: true, deviceId, deviceLabel: 'HD Cam' };
    });
    const { workspace } = workspaceToPortablePreset({ ...createDefaultStudioState(null), cameraSources });
    // The round trip through JSON leaves only what a preset file could hold.
    const loaded = presetToWorkspacePatch(JSON.parse(JSON.stringify(workspace)), {
      files: {},
      restoredWorkspace: (saved) => restoredWorkspace(stateParts, saved),
    });

    const cameras = ids.map((deviceId) => ({ deviceId, label: 'HD Cam', port: deviceId }));
    const { actions, fedWith, dispose } = captureWith(cameras, { cameraSources: loaded.cameraSources });
    await vi.advanceTimersByTimeAsync(500);
    actions.beginRelink({ kind: 'camera', slotId: 'left' });
    void actions.addCamera('new-1');
    await vi.advanceTimersByTimeAsync(500);
    // The choice for 'left' (old-1) also feeds 'left, large'. 'right' was old-2 and stays without
    // a picture, even when new-2 is plugged in.
    expect(Object.keys(SHOWN).map(fedWith)).toEqual(['new-1', 'new-1', undefined]);
    dispose();
    vi.useRealTimers();
  },
);
