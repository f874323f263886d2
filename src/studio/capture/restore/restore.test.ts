/*
 * Checks how saved cameras and shares find their devices again after a start. Two tables try the
 * matching functions alone, on small lists with equal names and reused ids. The rest runs
 * `createScreenRestore` against a fake desktop: it lists the sources at intervals and starts a
 * share for a waiting slot, and the fake start then clears `unresolved` on that slot and its
 * duplicates. Tests change the `desktop` object or the store, advance the fake time and read
 * `started`, which holds pairs of slot and source.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DesktopSourceName } from '../../../../bridge/devices/desktop';
import { createStore, patch } from '../../../store';
import { cloneComposition, type ScreenSource } from '../../composition';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createRelink } from '../relink';
import { matchCamerasToDevices } from './matchCameras';
import { matchScreensToSources } from './matchScreens';
import { createScreenRestore } from './restoreScreens';

// An id counts only if the name does not contradict it. Id `b` with label `Stage` meets a device
// `b` called `Twin`, so the label decides and finds `c`. With `Spare` neither fits, and nothing is
// matched. ` stage ` shows that spaces and capitals do not matter.
test.each([
  ['by its id among twins', { deviceId: 'b', deviceLabel: 'Twin' }, 'b'],
  ['by its id when its label is not known', { deviceId: 'b' }, 'b'],
  ['by its label when another camera has its id', { deviceId: 'b', deviceLabel: 'Stage' }, 'c'],
  ['not in another camera that has its id', { deviceId: 'b', deviceLabel: 'Spare' }, undefined],
  ['by a label that one camera has', { deviceId: 'gone', deviceLabel: ' stage ' }, 'c'],
  ['not by a label that two have', { deviceId: '', deviceLabel: 'Twin' }, undefined],
  ['not by the empty id of a refused camera', { deviceId: '' }, undefined],
])('a saved camera is found %s', (_how, saved, expected) => {
  // The entry with an empty id and label is how a browser lists a camera before access is granted.
  // It must not match a saved empty id.
  const devices = Object.entries({ a: 'Twin', b: 'Twin', c: 'Stage', '': '' });
  const present = devices.map(([deviceId, label]) => ({ deviceId, label }));
  expect(matchCamerasToDevices([{ id: 'slot', ...saved }], present)[0]?.device.deviceId).toBe(expected);
});

/**
 * `Slides` is the name of both a display and a window, and `Notes` that of two windows, so a name
 * alone can be ambiguous in two ways.
 */
const DESKTOP: DesktopSourceName[] = [
  { id: 'screen:1', name: 'Slides', type: 'screen' },
  { id: 'window:1', name: 'Slides', type: 'window' },
  { id: 'window:2', name: 'Notes', type: 'window' },
  { id: 'window:3', name: 'Notes', type: 'window' },
];
const slot = (id: string, name: string, hint: string, fields: Partial<ScreenSource> = {}): ScreenSource => ({
  x: 0,
  y: 0,
  w: 960,
  h: 540,
  id,
  name: id,
  unresolved: true,
  desktopSourceName: name,
  desktopSourceIdHint: hint,
  ...fields,
});

// A name is enough only if one candidate is left. For `Notes` with `window:9` there are two, so
// none is chosen. If an earlier slot has already taken `window:3`, only `window:2` remains and is
// used. A display is compared by its id alone, a window needs its name as well.
test.each<[string, [name: string, hint: string][], string[]]>([
  ['by its name, among its own kind', [['Slides', 'window:9']], ['window:1']],
  ['not by a name of both kinds', [['Slides', '']], []],
  ['among equal names only by its id', [['Notes', 'window:9']], []],
  [
    'as the one that is left',
    [
      ['Notes', 'window:3'],
      ['Notes', 'window:9'],
    ],
    ['window:3', 'window:2'],
  ],
  [
    'only once',
    [
      ['Slides', 'window:1'],
      ['Slides', 'window:1'],
    ],
    ['window:1'],
  ],
  [
    'by its id alone only if it is a display',
    [
      ['', 'screen:1'],
      ['', 'window:1'],
    ],
    ['screen:1'],
  ],
  ['not in another window that has got its id', [['Mail', 'window:1']], []],
  ['as the same display, whatever it is called now', [['Entire screen', 'screen:1']], ['screen:1']],
  ['not in another display of the same name', [['Slides', 'screen:9']], []],
])('a saved share is found %s', (_how, saved, expected) => {
  // The order of the slots matters, since each match removes its source from the choice of the
  // later ones.
  const slots = saved.map(([name, hint], index) => slot(`${index}`, name, hint));
  expect(matchScreensToSources(slots, DESKTOP).map(({ desktopSourceId }) => desktopSourceId)).toEqual(expected);
});

describe('saved shares', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  // `fields` changes the fake desktop, `onlyOnAir` gives the shares on Vero, and the last argument
  // holds the state of the show.
  const restoring = (
    screenShares: ScreenSource[],
    fields = {},
    onlyOnAir: ScreenSource[] = [],
    { isTakingOver = false, ...now }: Partial<StudioState> & { isTakingOver?: boolean } = {},
  ) => {
    // The fakes below read this object at each call, so a test can change the desktop while the
    // restore is running.
    const desktop = { isStarting: false, sources: DESKTOP, isFailing: false, ...fields };
    const state = createDefaultStudioState(null);
    const onAir = { ...cloneComposition(state), screenShares: onlyOnAir };
    const scene = { id: 'on air', name: 'On air', composition: onAir, createdAt: 0, updatedAt: 0 };
    const store = createStore({ ...state, screenShares, scenes: [scene], ...now });
    const shares = () => store.getState().screenShares;
    const logged: string[] = [];
    const started: unknown[] = [];
    const addLog = (line: string) => logged.push(line);
    const relink = createRelink({ page: new EventTarget(), addLog });
    const { restoreSavedScreens } = createScreenRestore({
      store,
      onAir: { getState: () => ({ composition: onAir, outgoing: [], sceneId: scene.id }) },
      relink,
      isTakingOver,
      addLog,
      screens: {
        isStarting: () => desktop.isStarting,
        hasLostWindow: () => false,
        listDesktopSources: async () => desktop.sources,
        startScreenShare: async (sourceId) => {
          // Must be read before anything is awaited. `startInto` sets its target only while this
          // function is being called, and puts the operator's own choice back as soon as the
          // promise is returned.
          const slotId = relink.takePendingRelink('screen')?.slotId;
          started.push([slotId, sourceId]);
          const fill = (share: ScreenSource) =>
            [share.id, share.mediaOwnerId].includes(slotId) ? { ...share, unresolved: undefined } : share;
          // A failed start does not throw. It only leaves the slot `unresolved`, which is how the
          // restore can tell.
          if (!desktop.isFailing) patch(store, { screenShares: shares().map(fill) });
        },
      },
    });
    // Not awaited: the restore goes on by timers, which advance only when the test moves the time.
    void restoreSavedScreens();
    return { store, desktop, relink, shares, logged, started };
  };

  test('are reopened once with their duplicates, and wait when they are gone or unclear', async () => {
    // `copy` belongs to `notes` and is filled by the same start. `renamed` finds its old id under
    // another title, so it waits. `project` waits although its display is present, because
    // `waitsForChoice` leaves it to the operator.
    const { shares, started, logged, relink } = restoring([
      slot('notes', 'Notes', 'window:2'),
      slot('copy', 'Notes', 'window:2', { mediaOwnerId: 'notes' }),
      slot('mail', 'Mail', 'window:9'),
      slot('renamed', 'Old title', 'window:1'),
      slot('project', '', 'screen:1', { waitsForChoice: true }),
      slot('elsewhere', 'Mail', 'window:9', { waitsForChoice: true }),
    ]);
    const chosenByHand = { kind: 'camera', slotId: 'table' } as const;
    relink.beginRelink(chosenByHand);
    await vi.advanceTimersByTimeAsync(10_000);
    // Ten seconds leave time for several looks, and still the window was started just once.
    expect(started).toEqual([['notes', 'window:2']]);
    expect(shares().map(({ id, unresolved }) => `${id}${unresolved ? '?' : ''}`)).toEqual([
      'notes',
      'copy',
      'mail?',
      'renamed?',
      'project?',
      'elsewhere?',
    ]);
    expect(logged.filter((line) => line.startsWith('[restore] waiting'))).toHaveLength(2);
    // The title of a window that nobody has shared is private.
    expect(logged.join()).not.toContain('Slides');
    // The operator was choosing a camera for `table` meanwhile. Starting `notes` must leave that
    // very object pending.
    expect(relink.takePendingRelink('camera')).toBe(chosenByHand);
  });

  test('are reopened for Vero as well, which shows another scene with the same screen', async () => {
    const [onCanvas, onVero] = ['canvas', 'vero'].map((id) => slot(id, 'Slides', 'screen:1'));
    if (!onCanvas || !onVero) throw new Error('There are two slots.');
    const { started } = restoring([onCanvas], {}, [onVero, slot('gone', 'Mail', 'window:9')]);
    await vi.advanceTimersByTimeAsync(10_000);
    // Both slots mean the same display but are different layers, so each gets its own start.
    // `gone` has no window and gets none.
    expect(started).toEqual([
      ['canvas', 'screen:1'],
      ['vero', 'screen:1'],
    ]);
  });

  const PLANNED = { id: 'p', webinar: { enabled: true, state: 'rehearsal' } } as StudioState['remoteProduction'];
  // The title fits `window:1`, but the saved id is `window:9`, so this may be a different window.
  // It is opened by itself only while no viewer could see it. A webinar counts as possibly open
  // unless its room is known to be in rehearsal.
  test.each([
    ['before the show', true, {}],
    ['on air', false, { isVero: true }],
    ['on a page that goes on with a show', false, { isTakingOver: true }],
    ['in a webinar that may be open', false, { system: 'varbinar' }],
    ['in a webinar that is not open', true, { system: 'varbinar', remoteProduction: PLANNED }],
  ] as const)('are seen again in another window with their title %s: %s', async (_when, isSeen, now) => {
    const share = slot('slides', 'Slides', 'window:9', { visible: true });
    const { started } = restoring([share], {}, [share], now);
    await vi.advanceTimersByTimeAsync(4000);
    // The share is on the canvas and on Vero under one id, and is started once for both.
    expect(started).toHaveLength(isSeen ? 1 : 0);
  });

  test('are seen again in another window once the show is over that this page has gone on with', async () => {
    const share = slot('slides', 'Slides', 'window:9', { visible: true });
    const { store, started } = restoring([share], {}, [share], { isTakingOver: true });
    patch(store, { isVero: true });
    await vi.advanceTimersByTimeAsync(4000);
    expect(started).toEqual([]);
    // The end of the show lifts the restriction, also for a page that began by taking a show over.
    patch(store, { isVero: false });
    await vi.advanceTimersByTimeAsync(4000);
    expect(started).toHaveLength(1);
  });

  test('come back when their display is switched on, or their window is opened', async () => {
    // Only the two `Notes` windows are listed, both minimised. `notes` is matched by its id but
    // has no picture yet, and the display is missing, so nothing may start.
    const windows = DESKTOP.slice(2).map((source) => ({ ...source, isHidden: true }));
    const missing = [slot('slides', 'Entire screen', 'screen:1'), slot('notes', 'Notes', 'window:2')];
    const { desktop, shares, started } = restoring(missing, { sources: windows });
    await vi.advanceTimersByTimeAsync(10_000);
    expect([shares().length, started]).toEqual([2, []]);
    desktop.sources = DESKTOP;
    // Long enough for the next look, which finds both sources without any action by the operator.
    await vi.advanceTimersByTimeAsync(1500);
    expect(started).toEqual([
      ['slides', 'screen:1'],
      ['notes', 'window:2'],
    ]);
  });

  test.each([
    ['another capture starts', { isStarting: true }],
    ['the desktop does not answer', { sources: [] }],
  ])('are kept for later while %s', async (_why, trouble) => {
    const { desktop, started } = restoring([slot('slides', 'Slides', 'screen:1')], trouble);
    await vi.advanceTimersByTimeAsync(4000);
    expect(started).toEqual([]);
    Object.assign(desktop, { isStarting: false, sources: DESKTOP });
    await vi.advanceTimersByTimeAsync(1500);
    expect(started).toEqual([['slides', 'screen:1']]);
  });

  test('whose capture fails are not reported as back, and not tried again and again', async () => {
    const { logged } = restoring([slot('slides', 'Slides', 'screen:1')], { isFailing: true });
    await vi.advanceTimersByTimeAsync(10_000);
    // One line after ten seconds shows both things: success was not reported, and no second
    // attempt was logged. The line does not give the name of the share.
    expect(logged).toEqual(['[restore] a saved screen source could not be reopened and waits to be reconnected']);
  });
});
