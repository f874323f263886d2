/*
 * Exercises the camera handling of a whole Studio against simulated devices: operator actions and
 * device events go in, and layers, notices, log lines and the ids of open devices come out. The
 * helpers build device entries and saved layers, and `started` hands them to the capture fixture
 * and lets the first openings finish. A test then changes the very device objects or list it
 * passed in, moves the fake clock on with `pass`, and only then reads the result. Opening,
 * retrying and rescanning are asynchronous, so an expectation placed before `pass` would see the
 * state before the reaction.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { patch } from '../../../store';
import { emptyComposition, restoreCameraSources } from '../../composition';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { captureWith } from '../capture.fixture';
import { cameraConstraints } from './cameraDevices';

// Some tests cover minutes of waiting, so the clock must be fake before a Studio starts its first
// timer.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The async variant also lets promises settle between timers. With the synchronous one, chains
 * such as refresh, match, open and fill would stop at their first await.
 */
const pass = (ms = 100) => vi.advanceTimersByTimeAsync(ms);
/**
 * `failsWith` is the name of the error that opening this camera raises. Tests keep the returned
 * object and clear the field later to free the camera, so each call has to return a new object.
 */
const table = (fields = {}) => ({ deviceId: 'table', label: 'Table', failsWith: '', ...fields });
const stage = (fields = {}) => ({ deviceId: 'stage', label: 'Stage', failsWith: '', ...fields });
/**
 * Position, size and crop are all distinctive, so matching against BOX shows that a layer kept its
 * place and was not replaced by a newly placed one.
 */
const BOX = { x: 100, y: 50, w: 320, h: 180, crop: { x: 0.1, y: 0.1, w: 0.5, h: 0.5 } };
/**
 * The layer id comes from the saved device id and stays the same when the camera returns under
 * another one: `slot-stage` may end up fed by `other socket`.
 */
const saved = (...devices: { deviceId: string; label: string }[]) => ({
  cameraSources: restoreCameraSources(
    devices.map(({ deviceId, label }) => ({ ...BOX, id: `slot-${deviceId}`, deviceId, deviceLabel: label })),
  ),
});
/**
 * Use this when the saved cameras should have been tried already. A test that has to act while a
 * camera is still opening calls `captureWith` directly.
 */
const started = async (...given: Parameters<typeof captureWith>) => {
  const studio = captureWith(...given);
  await pass();
  return studio;
};

// The long side comes first whatever the orientation: portrait 1920x1080 still asks for 1920 by
// 1080, and 720x1280 becomes 1280 by 720. The rate is held between 1 and 60, so 120 gives 60 and 0
// gives 1, while NaN falls back to 30.
test.each([
  [{ resolution: '1920x1080', orientation: 'landscape', fps: 60 }, [1920, 1080, 60]],
  [{ resolution: '1920x1080', orientation: 'portrait', fps: 120 }, [1920, 1080, 60]],
  [{ resolution: '720x1280', orientation: 'landscape', fps: Number.NaN }, [1280, 720, 30]],
  [{ resolution: '', orientation: 'landscape', fps: 0 }, [1280, 720, 1]],
] as const)('an output of %j asks a camera for %j', (quality, expected) => {
  const { width, height, frameRate } = cameraConstraints({ ...createDefaultStudioState(null).quality, ...quality });
  const [long, short, rate] = expected;
  expect([width, height]).toMatchObject([{ ideal: long }, { ideal: short }]);
  // The exact comparison makes the rate a ceiling as well as a wish, whereas the size above is
  // checked for its ideal value.
  expect(frameRate).toEqual({ ideal: rate, max: rate });
});

test('an open camera follows the size of the output, but not on air', async () => {
  const { store, constraintsOf } = await started([table()], saved(table()));
  const choose = (resolution: string) => ({ quality: { ...store.getState().quality, resolution } });
  patch(store, choose('1280x720'));
  expect(constraintsOf('table')?.width).toMatchObject({ ideal: 1280 });
  // On air the watched value is false, so the new size is not applied. Going off air turns it back
  // into a size string, and that change alone makes the camera catch up with 1920.
  patch(store, { isVero: true, ...choose('1920x1080') });
  expect(constraintsOf('table')?.width).toMatchObject({ ideal: 1280 });
  patch(store, { isVero: false });
  expect(constraintsOf('table')?.width).toMatchObject({ ideal: 1920 });
});

describe('adding', () => {
  test('layers of one camera share its capture, however they asked for it, until the last has gone', async () => {
    const { actions, layers, openIds } = await started([table({ hasOneSize: true })]);
    // Both requests start before either has opened: one asks for the default camera, the other
    // names the same device. They must still end up on a single capture.
    void actions.addCamera('');
    void actions.addCamera('table');
    await pass();
    expect(layers().map(({ deviceId }) => deviceId)).toEqual(['table', 'table']);
    for (const { id } of layers()) {
      // Checked before each removal: with two layers and then with one, the device is still open.
      // Only the removal of the second may close it.
      expect(openIds()).toEqual(['table']);
      actions.removeCamera(id);
      await pass();
    }
    expect(openIds()).toEqual([]);
  });

  test('a camera runs on while Vero or a waiting scene has it', async () => {
    const { actions, store, layers, openIds, take } = await started([table(), stage()]);
    actions.createScene('Talk');
    const talk = store.getState().activeScene;
    void actions.addCamera('table');
    await pass();
    actions.createScene('Wide');
    void actions.addCamera('stage');
    await pass();
    // Wide, with the stage camera, is now on Vero, while Talk holds the table camera without being
    // shown anywhere.
    take();
    // No scene has this id, so the call must leave Wide on the canvas; the next line relies on its
    // first layer being the stage camera.
    actions.duplicateScene('gone');
    actions.removeCamera(layers()[0]?.id ?? '');
    await pass();
    expect(openIds()).toEqual(['table', 'stage']);
    // Vero was the last user of the stage camera, which had already left the canvas. Taking the
    // emptied canvas releases it, while Talk still keeps the table camera open.
    take();
    await pass();
    expect(openIds()).toEqual(['table']);
    actions.deleteScene(talk);
    await pass();
    expect(openIds()).toEqual([]);
  });

  test.each([
    ['NotAllowedError', /allow .* to use the camera/i],
    ['NotFoundError', /It may have been disconnected/],
  ])('%s adds nothing and says what to do', async (failsWith, advice) => {
    const { actions, layers, notice } = await started([table({ failsWith })]);
    void actions.addCamera('table');
    await pass();
    expect(layers()).toEqual([]);
    expect(notice()).toMatchObject({ title: 'Camera unavailable', text: expect.stringMatching(advice) });
  });

  test.each([
    ['is added once free', 0, 1],
    ['is added by "Try again" also after the waiting has ended', 200_000, 1],
    ['is left alone once the notice is closed', 0, 0],
  ])('a busy camera %s', async (_what, busyForMs, added) => {
    const camera = table({ failsWith: 'NotReadableError' });
    const { actions, page, layers, notice, openIds } = await started([camera]);
    void actions.addCamera('table');
    // In the second case 203 seconds pass, after which automatic retries have ended and only the
    // retry event can open the camera.
    await pass(3000 + busyForMs);
    expect(notice()?.text).toMatch(/^Your camera is being used by Video Call\./);
    // A new camera has no layer yet, so closing its notice withdraws the request. A saved layer,
    // by contrast, goes on waiting without its notice.
    if (added === 0) actions.closeNoticeModal('Camera is busy');
    camera.failsWith = '';
    if (busyForMs > 0) page.dispatchEvent(new CustomEvent('varnelo:device-retry', { detail: { device: 'camera' } }));
    await pass(3000);
    expect([layers().length, openIds().length, notice()]).toEqual([added, added, null]);
  });

  test('a busy camera is added although another notice has taken the place of its own', async () => {
    const camera = table({ failsWith: 'NotReadableError' });
    const { actions, layers, notice } = await started([camera]);
    void actions.addCamera('table');
    await pass(3000);
    // Being replaced by another notice is not the same as being closed by the operator, so the
    // request stays alive. Its success must not close the notice now on display either.
    actions.showNoticeModal({ title: 'Recording saved', text: '' });
    camera.failsWith = '';
    await pass(3000);
    expect([layers().length, notice()?.title]).toEqual([1, 'Recording saved']);
  });

  test('a busy camera is not added to another scene than the one that it was meant for', async () => {
    const camera = table({ failsWith: 'NotReadableError' });
    const { actions, layers, notice, openIds } = await started([camera]);
    void actions.addCamera('table');
    await pass();
    // The request remembers the scene that was active when it was made. Once the camera is free
    // the active scene differs, so no layer is added and the capture, having no user, is closed
    // again.
    actions.createScene('Break');
    camera.failsWith = '';
    await pass(3000);
    expect([layers(), openIds(), notice()?.title]).toEqual([[], [], 'Camera not added']);
  });

  test('the copy of a camera that is away opens no other one', async () => {
    const { actions, layers, openIds } = await started([stage()]);
    void actions.addCamera('table', { ...BOX, id: 'gone', deviceLabel: 'Table' });
    // The id is connected but belongs to a camera labelled Stage. A copy needs both id and label
    // to match, otherwise it would show a different picture.
    void actions.addCamera('stage', { ...BOX, id: 'gone', deviceLabel: 'Table' });
    await pass();
    expect([layers(), openIds()]).toEqual([[], []]);
  });

  test('the copy of a camera hides what the original hides, beside it, and in its place in another scene', async () => {
    const { actions, layers } = await started([table()], saved(table()));
    actions.toggleCamera(layers()[0]?.id ?? '');
    const [original] = layers();
    await actions.addCamera('table', original);
    const copy = layers()[1];
    expect(copy).toMatchObject({ crop: original?.crop, visible: false });
    // Beside the original the copy may have another size, so only the proportions are compared. In
    // another scene, below, the exact box is expected.
    expect((copy?.w ?? 0) / (copy?.h ?? 1)).toBeCloseTo(320 / 180);
    for (const scene of ['First', 'Empty']) actions.createScene(scene);
    await actions.addCamera('table', original);
    const { x, y, w, h, crop } = original ?? {};
    expect(layers()).toMatchObject([{ x, y, w, h, crop, visible: false }]);
  });

  test('a camera that answers after the Studio has ended is closed', async () => {
    const { actions, dispose, openIds } = await started([table(), stage()], saved(table()));
    void actions.addCamera('stage');
    // The stage camera is still opening here. Its late answer must be closed, as must the saved
    // table camera that is already running.
    dispose();
    await pass();
    expect(openIds()).toEqual([]);
  });
});

describe('a saved camera', () => {
  test('that came with a project waits for the operator, also after a restart', async () => {
    const slot = { ...BOX, id: 'slot', deviceId: 'table', deviceLabel: 'Table', waitsForChoice: true };
    const { actions, layers, openIds } = await started([table()], { cameraSources: restoreCameraSources([slot]) });
    await pass(10_000);
    // The connected camera matches by id and label, yet it is not opened until the operator has
    // chosen it.
    expect([layers()[0]?.unresolved, openIds()]).toEqual([true, []]);
    // The next `addCamera` takes up this pending relink and fills the existing slot, which is why
    // id and box survive.
    actions.beginRelink({ kind: 'camera', slotId: 'slot' });
    void actions.addCamera('table');
    await pass();
    expect(layers()).toMatchObject([{ ...BOX, id: 'slot', enabled: true, waitsForChoice: undefined }]);
  });

  test.each([
    ['off air', false, 'stage'],
    ['on air, but not in another scene that viewers see', true, undefined],
  ])('is reconnected in all scenes that wait for it: %s', async (_when, isVero, expected) => {
    const [notHere] = saved(table()).cameraSources;
    const scene = (id: string) => ({
      id,
      name: id,
      composition: { ...emptyComposition(createDefaultStudioState(null)), cameraSources: [{ ...notHere, id }] },
      createdAt: 0,
      updatedAt: 0,
    });
    const scenes = ['close-up', 'overview'].map(scene) as StudioState['scenes'];
    const given = { ...scenes[1]?.composition, scenes, activeScene: 'overview', isVero };
    const { actions, store, fedWith, take } = await started([stage()], given);
    // This puts `overview` on Vero before the next line moves `close-up` onto the canvas, so the
    // two waiting layers are in different places when the camera is picked.
    take();
    store.update((state) => ({ ...state, ...scenes[0]?.composition, activeScene: 'close-up' }));
    actions.beginRelink({ kind: 'camera', slotId: 'close-up' });
    void actions.addCamera('stage');
    await pass();
    expect(['close-up', 'overview'].map(fedWith)).toEqual(['stage', expected]);
    // On air, the layer on Vero must keep its old label and stay without a picture, since viewers
    // would see the change. Off air, the scene's stored record takes the new label too.
    const deviceLabel = isVero ? 'Table' : 'Stage';
    expect(store.getState().scenes[1]?.composition.cameraSources).toMatchObject([{ ...BOX, deviceLabel }]);
  });

  test('that the system reports only when asked is found when the operator returns to the window', async () => {
    const cameras = [stage()];
    const { page, fedWith } = await started(cameras, saved(table()));
    // The list is changed without any device event, so nothing triggers a scan. Focus does,
    // because one slot is still empty.
    cameras.push(table());
    await pass(5000);
    expect(fedWith('slot-table')).toBeUndefined();
    page.dispatchEvent(new Event('focus'));
    await pass();
    expect(fedWith('slot-table')).toBe('table');
  });

  test('comes back in its place, by its id or by its label', async () => {
    const { layers, fedWith } = await started([table(), stage({ deviceId: 'other socket' })], saved(table(), stage()));
    expect(layers()).toMatchObject([
      { ...BOX, id: 'slot-table', enabled: true, unresolved: undefined, error: undefined },
      { ...BOX, id: 'slot-stage', enabled: true, deviceId: 'other socket' },
    ]);
    expect(fedWith('slot-stage')).toBe('other socket');
  });

  test('comes back in its place when the computer has exchanged its id with that of another', async () => {
    // The labels decide here. Matching by id alone would put each camera's picture in the other's
    // place.
    const cameras = [table({ deviceId: 'stage' }), stage({ deviceId: 'table' })];
    const { layers } = await started(cameras, saved(table(), stage()));
    expect(layers()).toMatchObject([
      { id: 'slot-table', enabled: true, deviceLabel: 'Table', deviceId: 'stage' },
      { id: 'slot-stage', enabled: true, deviceLabel: 'Stage', deviceId: 'table' },
    ]);
  });

  test('that is busy is not reported as back, and fills its slot once free, also without the notice', async () => {
    const cameras = [table({ failsWith: 'NotReadableError' }), stage({ failsWith: 'NotReadableError' })];
    const { actions, layers, logged, notice } = await started(cameras, saved(table(), stage()));
    expect(notice()?.title).toBe('Camera is busy');
    actions.closeNoticeModal('Camera is busy');
    await pass(10_000);
    expect(notice()).toBeNull();
    expect(layers()[0]).toMatchObject({
      ...BOX,
      unresolved: true,
      error: expect.stringMatching(/“Table” is being used/),
    });
    // Waiting must not count as success: the log may speak of a reopened camera only after it has
    // really opened.
    expect(logged.join()).not.toContain('reopened a saved camera');
    for (const camera of cameras) camera.failsWith = '';
    await pass(3000);
    expect(layers().map(({ enabled }) => enabled)).toEqual([true, true]);
  });

  test('that is removed while it opens leaves no device open', async () => {
    const { actions, openIds } = captureWith([table()], saved(table()));
    // Five milliseconds leave the opening under way, so the layer disappears before its camera
    // arrives.
    await pass(5);
    actions.removeCamera('slot-table');
    await pass();
    expect(openIds()).toEqual([]);
  });

  test.each([
    ['takes the camera that the operator picks, after that was busy', false, 'slot-table'],
    ['that is removed meanwhile leaves the picked camera as a new source', true, expect.stringMatching(/^camera-/)],
  ])('%s', async (_what, isRemoved, id) => {
    const camera = stage({ failsWith: 'NotReadableError' });
    const { actions, page, layers, logged } = await started([camera], saved(table()));
    // The scene's record still has the camera after it has been removed from the canvas.
    actions.createScene();
    const resolved = vi.fn();
    page.addEventListener('varnelo:relink-resolved', resolved);
    actions.beginRelink({ kind: 'camera', slotId: 'slot-table' });
    void actions.addCamera('stage');
    await pass();
    expect(resolved).not.toHaveBeenCalled();
    // The picked camera then finds no slot. As the scene has not changed since the request, it
    // becomes a new layer with a `camera-` id; the relink is still reported as resolved, but not
    // logged as relinked.
    if (isRemoved) actions.removeCamera('slot-table');
    camera.failsWith = '';
    await pass(3000);
    expect(layers()).toMatchObject([{ id, deviceId: 'stage', enabled: true }]);
    expect(resolved).toHaveBeenCalledOnce();
    expect(logged.some((line) => line.startsWith('[projects] relinked'))).toBe(!isRemoved);
  });
});

describe('a camera that is lost', () => {
  type Studio = ReturnType<typeof captureWith>;
  test.each<[string, (studio: Studio) => unknown]>([
    ['its track ends as it leaves the list', ({ pull }) => pull('table')],
    ['it only leaves the list', ({ unlist }) => unlist('table')],
    [
      'its track ends before it leaves the list',
      ({ endTracks, unlist }) => {
        // The ended track starts a recovery first, and the list confirms the loss 50 ms later.
        // Both paths must lead to one report.
        endTracks('table');
        setTimeout(unlist, 50, 'table');
      },
    ],
  ])('keeps its place and returns by itself when %s', async (_how, lose) => {
    const studio = await started([table(), stage()], saved(table()));
    const { layers, logged, notice, fedWith, openIds, plug } = studio;
    lose(studio);
    await pass(20_000);
    expect(layers()).toMatchObject([
      { ...BOX, unresolved: true, error: expect.stringMatching(/“Table” is not connected/) },
    ]);
    expect(notice()).toMatchObject({ title: 'Camera Disconnected', text: expect.stringContaining('Camera 1 (Table)') });
    // Only layers still marked `dropped` are reported, and reporting marks them `missing`, so
    // later scans do not repeat it.
    expect(logged.filter((line) => line.includes('active camera disconnected'))).toHaveLength(1);
    expect(openIds()).toEqual([]);
    plug(table());
    await pass(500);
    expect(layers()).toMatchObject([{ ...BOX, enabled: true }]);
    expect([fedWith('slot-table'), notice()]).toEqual(['table', null]);
  });

  test('returns under another id before its track has ended', async () => {
    const { unlist, plug, fedWith } = await started([table()], saved(table()));
    unlist('table');
    // The old track never ends by itself, so no recovery is started for it. The scan has to
    // release the old capture and match the layer to the new id by label.
    plug(table({ deviceId: 'new' }));
    await pass(1000);
    expect(fedWith('slot-table')).toBe('new');
  });

  test('is reported also when one scan of the devices overtakes another', async () => {
    const { host, pull, notice } = await started([table()], saved(table()));
    // Slow answers make scans overlap, and the loss must still be noticed whichever of them
    // finishes first.
    host.answersAfterMs = 400;
    pull('table');
    await pass(2000);
    expect(notice()?.title).toBe('Camera Disconnected');
  });

  test('is not replaced by a spare one that gets its id', async () => {
    const { pull, plug, layers, fedWith } = await started([table()], saved(table()));
    pull('table');
    // The id is the same but the label is not, so the layer stays empty.
    plug({ deviceId: 'table', label: 'Spare' });
    await pass(20_000);
    expect([layers()[0]?.error, fedWith('slot-table')]).toEqual([
      expect.stringMatching(/“Table” is not connected/),
      undefined,
    ]);
  });

  test('returns on Vero although it has left the Preview', async () => {
    const { actions, take, pull, plug, fedWith } = await started([table()], saved(table()));
    take();
    // The layer now exists only on Vero, which must be enough for it to be tracked and refilled.
    actions.removeCamera('slot-table');
    pull('table');
    await pass(1000);
    plug(table());
    await pass(500);
    expect(fedWith('slot-table')).toBe('table');
  });

  test('is not replaced by its twin, and says what to do', async () => {
    const { pull, layers, fedWith } = await started([table(), table({ deviceId: 'twin' })], saved(table()));
    pull('table');
    await pass(1000);
    expect(fedWith('slot-table')).toBeUndefined();
    // Two cameras with one label cannot be told apart once the id is gone, so the choice is left
    // to the operator.
    expect(layers()[0]?.error).toBe('Another “Table” is connected. Press “Reconnect” if it belongs here.');
  });

  test.each([
    [3000, undefined],
    [12_000, 'Camera is busy'],
  ])('while attached is opened again for all its layers after %i ms; the notice meanwhile: %s', async (ms, title) => {
    const camera = table();
    const { actions, endTracks, layers, notice, openIds } = await started([camera], saved(table()));
    await actions.addCamera('table');
    // Set before the track ends, so that the first attempt to reopen already fails. After 3
    // seconds the operator is not yet bothered; after 12 the busy notice is up.
    camera.failsWith = 'NotReadableError';
    endTracks('table');
    await pass(ms);
    expect(notice()?.title).toBe(title);
    camera.failsWith = '';
    await pass(6000);
    // Both layers return on one shared capture, and the notice closes by itself.
    expect([layers().map(({ enabled }) => enabled), openIds(), notice()]).toEqual([[true, true], ['table'], null]);
  });
});
