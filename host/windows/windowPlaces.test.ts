/*
 * Runs createWindowPlaces against simulated windows and a display list that can change during a
 * test. Commands alter the simulated window's state, and its reports reach the code through
 * follow, or through listeners where a move has to wait for them. Timing matters: a position
 * settles after 300 ms and a returning display is used after 1000 ms, so the tests with delayed
 * events run on fake timers and advance them in deliberate steps.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { StudioWindow } from '../../shell/index';
import type { PlacedWindow } from './windowPlacement';
import { createWindowPlaces, type StandingWindow } from './windowPlaces';

const area = (x: number) => ({ x, y: 0, width: 1920, height: 1080 });
const display = (id: string, x: number) => ({
  id,
  connector: id,
  bounds: area(x),
  workArea: area(x),
  isPrimary: x === 0,
});

// Some tests switch to fake timers, and without this the next test would inherit a clock that
// stands still.
afterEach(() => void vi.useRealTimers());

/** Carries out every command immediately. */
const createWindow = (normal: PlacedWindow['bounds'], fills: PlacedWindow['bounds']) => {
  let isFull = true;
  const window = {
    bounds: () => (isFull ? fills : normal),
    normalBounds: () => normal,
    isFullScreen: () => isFull,
    isMaximized: () => false,
    isMinimized: () => false,
    setAlwaysOnTop: vi.fn(),
    restore: vi.fn(() => {
      isFull = false;
    }),
    setBounds: vi.fn((wanted: PlacedWindow['bounds']) => {
      normal = wanted;
    }),
    setFullScreen: vi.fn(() => {
      isFull = true;
      // Full screen fills the display on which the normal bounds lie, so a window that was not
      // moved first fills the wrong one.
      fills = area(normal.x < 1920 ? 0 : 1920);
    }),
  };
  return window;
};

/** Puts a window on a desk whose displays can change. */
const stand = (window: object, place: Omit<PlacedWindow, 'alwaysOnTop'>) => {
  const entry: StandingWindow = {
    placeKey: 'program:default',
    request: { minimumSize: { width: 420, height: 260 } },
    window: window as StudioWindow,
    place: { ...place, alwaysOnTop: false },
    warning: '',
  };
  const both = [display('desk', 0), display('projector', 1920)];
  let known = both;
  // Replaced as soon as createWindowPlaces subscribes, which it does while it is being created.
  let tellDisplays = () => {};
  const remembered = vi.fn();
  const places = createWindowPlaces({
    displays: {
      list: () => known,
      onChanged: (listener) => {
        tellDisplays = listener;
        return () => {};
      },
    },
    places: { get: () => undefined, set: remembered, flush: () => {} },
    windows: () => [entry],
    onChanged: () => {},
  });
  const showDisplays = (now: typeof both) => {
    // The list has to change before the listener runs, because the listener reads it again at
    // once.
    known = now;
    tellDisplays();
  };
  return {
    entry,
    places,
    remembered,
    unplug: () => showDisplays(both.slice(0, 1)),
    plugIn: () => showDisplays(both),
  };
};

// For the desk, the window is centred at x (1920 - 960) / 2 = 480, which is below 1920, so full
// screen then fills the display at 0. For the projector, its bounds stay as they are and no
// restore may happen.
test.each([
  { name: 'that it fills already, without a flicker', displayId: 'projector', restored: 0, x: 1920 },
  { name: 'that is another one', displayId: 'desk', restored: 1, x: 0 },
])('a full-screen window is sent to a display $name', async ({ displayId, restored, x }) => {
  const window = createWindow({ x: 2000, y: 300, width: 960, height: 578 }, area(1920));
  const { entry, places } = stand(window, {
    displayId: 'projector',
    bounds: window.normalBounds(),
    mode: 'fullscreen',
  });
  await places.change(entry, { displayId, mode: 'fullscreen' });
  // A change leaves a settling timer running. Leaving settles the position at once and clears that
  // timer.
  places.leave(entry);
  expect(window.restore).toHaveBeenCalledTimes(restored);
  expect([window.isFullScreen(), window.bounds().x]).toEqual([true, x]);
});

test('a maximized window is still maximized after being minimised', () => {
  const window = createWindow({ x: 100, y: 100, width: 960, height: 578 }, area(0));
  let isMinimized = false;
  // These replacements go into the same object that the entry receives. The minimised state is
  // read from the variable at each call, so the loop below can switch it.
  Object.assign(window, { isFullScreen: () => false, isMaximized: () => true, isMinimized: () => isMinimized });
  const { entry, places } = stand(window, { displayId: 'desk', bounds: window.normalBounds(), mode: 'windowed' });
  for (const now of [true, false]) {
    isMinimized = now;
    places.follow(entry);
  }
  // The last follow started the settling timer, so this really runs the settling step instead of
  // doing nothing.
  places.leave(entry);
  expect(window.restore).not.toHaveBeenCalled();
});

test.each([
  {
    name: 'the later of two moves wins',
    first: { displayId: 'desk', mode: 'windowed' as const },
    second: {
      displayId: 'projector',
      bounds: { x: 2000, y: 300, width: 960, height: 578 },
      mode: 'fullscreen' as const,
    },
  },
  {
    name: 'full screen fills the display to which the window is moving',
    from: { x: 100, y: 100, width: 960, height: 578 },
    first: { displayId: 'projector', mode: 'windowed' as const },
    second: { mode: 'fullscreen' as const },
  },
])('$name, even if the window manager has not finished the first move', async ({ from, first, second }) => {
  vi.useFakeTimers();
  const bounds = from ?? { x: 2000, y: 300, width: 960, height: 578 };
  const window = createWindow(bounds, area(from ? 0 : 1920));
  const listeners = new Set<() => void>();
  // Each command takes effect 100 ms after it is given, and only then are the listeners told.
  const later = (act: (given: never) => void) => (given: never) =>
    setTimeout(() => {
      act(given);
      for (const listener of listeners) listener();
    }, 100);
  // The delayed commands still act on the state inside the original window, so the final check can
  // read it there.
  const slow = {
    ...window,
    restore: later(window.restore),
    setBounds: later(window.setBounds),
    setFullScreen: later(window.setFullScreen),
    onBoundsChanged: (listener: () => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  const { entry, places } = stand(slow, { displayId: from ? 'desk' : 'projector', bounds, mode: 'fullscreen' });
  // Not awaited, because the move can only end when the test advances the clock.
  places.change(entry, first);
  // By 150 ms one delayed command has finished, but two in sequence would need 200 ms, so the
  // second choice arrives in between.
  await vi.advanceTimersByTimeAsync(150);
  places.change(entry, second);
  await vi.advanceTimersByTimeAsync(5000);
  // In the second row, full screen names no display. It takes the unfinished move's target,
  // centred at x 1920 + 480 = 2400, and therefore fills the projector instead of the desk.
  expect([window.isFullScreen(), window.bounds().x]).toEqual([true, 1920]);
});

/** The Vero monitor on a projector beside the desk's display. */
const startProjector = (mode: PlacedWindow['mode']) => {
  vi.useFakeTimers();
  const normal = { x: 2400, y: 251, width: 960, height: 578 };
  const listeners = new Set<() => void>();
  let state = {
    bounds: mode === 'fullscreen' ? area(1920) : normal,
    isFull: mode === 'fullscreen',
    isMinimized: false,
  };
  const change = (now: Partial<typeof state>) => {
    state = { ...state, ...now };
    for (const listener of listeners) listener();
  };
  const window = {
    bounds: () => state.bounds,
    normalBounds: () => (state.isFull ? normal : state.bounds),
    // A minimised window reports that it is not full screen even if it was, so the code under test
    // has to rely on the last known mode.
    isFullScreen: () => state.isFull && !state.isMinimized,
    isMaximized: () => false,
    isMinimized: () => state.isMinimized,
    restore: () => change({ isFull: false, bounds: normal }),
    setBounds: (bounds: PlacedWindow['bounds']) => change({ bounds }),
    setFullScreen: () => change({ isFull: true, bounds: area(state.bounds.x < 1920 ? 0 : 1920) }),
    onBoundsChanged: (listener: () => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  const { entry, places, ...desk } = stand(window, { displayId: 'projector', bounds: normal, mode });
  // From here on, every simulated change is also reported to follow, in the same call that makes
  // it.
  listeners.add(() => places.follow(entry));
  // The warning is read through a function because the entry changes after this returns.
  return { window, change, ...desk, warning: () => entry.warning };
};

test('a window that the operator moves while its display is being removed stays there', async () => {
  const { window, change, warning, unplug, plugIn } = startProjector('windowed');
  const dragged = { x: 60, y: 400, width: 960, height: 578 };
  // Ignores the requested position and reports the operator's one instead. The automatic target is
  // x 960, y 251, so the distance is 900 + 149 = 1049, far beyond the tolerance of 64, and the
  // home is given up.
  window.setBounds = () => void setTimeout(change, 50, { bounds: dragged });
  unplug();
  await vi.advanceTimersByTimeAsync(100);
  // Watched only from here, so that the automatic move after the removal does not count.
  const moveAgain = vi.spyOn(window, 'setBounds');
  await vi.advanceTimersByTimeAsync(2000);
  expect(warning()).toBe('');
  plugIn();
  await vi.advanceTimersByTimeAsync(5000);
  expect(moveAgain).not.toHaveBeenCalled();
});

test.each([
  { reported: 'before', isFirst: true },
  { reported: 'after', isFirst: false },
])('a window that is minimised just $reported its display is removed returns there', async ({ isFirst }) => {
  const { window, change, unplug, plugIn } = startProjector('fullscreen');
  // Changes nothing, but the report starts the settling timer, so a position is still pending when
  // the display goes.
  change({});
  // The window manager also moves it.
  const minimise = () => change({ isMinimized: true, bounds: area(0) });
  // In the second case, the window is minimised in the middle of the automatic move, when that
  // move tries to restore it.
  if (isFirst) minimise();
  else vi.spyOn(window, 'restore').mockImplementationOnce(minimise);
  unplug();
  // Longer than the 300 ms of settling. A timer that the removal had not cancelled would by now
  // have recorded the desk as the operator's choice.
  await vi.advanceTimersByTimeAsync(400);
  plugIn();
  // Shorter than the 1000 ms before the return, so the window reappears first, makes its overdue
  // move to the desk and is then brought home.
  await vi.advanceTimersByTimeAsync(400);
  change({ isMinimized: false });
  await vi.advanceTimersByTimeAsync(5000);
  expect([window.isFullScreen(), window.bounds()]).toEqual([true, area(1920)]);
});

test('a projector gets its picture back, although the window was pushed aside on the desk while it was off', async () => {
  const { window, change, unplug, plugIn, remembered } = startProjector('fullscreen');
  unplug();
  await vi.advanceTimersByTimeAsync(2000);
  // Far enough from the automatic position to count as a move by hand, but it is still windowed on
  // the same display, so the full-screen home survives.
  change({ bounds: { x: 60, y: 400, width: 960, height: 578 } });
  await vi.advanceTimersByTimeAsync(60_000);
  // The next start opens it on the projector, too.
  expect(remembered).not.toHaveBeenCalled();
  // Comes after the check above, because a settled return to the projector does store a position.
  plugIn();
  await vi.advanceTimersByTimeAsync(5000);
  expect([window.isFullScreen(), window.bounds()]).toEqual([true, area(1920)]);
});
