/*
 * Checks where a window ends up when a remembered position, a requested one and the connected
 * displays disagree. The fixtures describe two displays side by side, and describeDisplays
 * converts them before placeWindow reads them. The functions are checked by their return values
 * alone, so no window or timer is needed.
 */
import { expect, test } from 'vitest';
import { describeDisplays } from './studioDisplays';
import { displayOf, keptInside, type PlacedWindow, placeWindow } from './windowPlacement';

const area = (x: number, height = 1080) => ({ x, y: 0, width: 1920, height });
/**
 * The work area is 40 pixels shorter than the display, so centring in the wrong rectangle shows
 * up: a height of 600 gives y 220 here, but 240 in the full bounds.
 */
const display = (id: string, x: number) => ({
  id,
  connector: id,
  bounds: area(x),
  workArea: area(x, 1040),
  isPrimary: x === 0,
});
const [desk, projector] = describeDisplays([display('desk', 0), display('projector', 1920)]);
const both = [desk, projector].filter((each) => each !== undefined);
const mixer = { size: { width: 900, height: 600 }, minimumSize: { width: 720, height: 480 } };
const left = (displayId: string, x: number): PlacedWindow => ({
  displayId,
  bounds: { x, y: 80, width: 800, height: 500 },
  mode: 'windowed',
  alwaysOnTop: true,
});

// In the third row, the remembered size is centred on the projector: 1920 + (1920 - 800) / 2 =
// 2480 and (1040 - 500) / 2 = 270. In the fourth, x 4000 is clamped to 1920 - 800 = 1120.
test.each([
  { name: 'for the first time, in the middle', given: {}, bounds: [510, 220, 900, 600] },
  { name: 'where it was left', given: { remembered: left('projector', 2000) }, bounds: [2000, 80, 800, 500] },
  {
    name: 'on another display, in its size',
    given: { remembered: left('desk', 100), requested: { displayId: 'projector' } },
    bounds: [2480, 270, 800, 500],
  },
  {
    name: 'on a display that has gone, inside another one',
    given: { remembered: left('beamer', 4000) },
    bounds: [1120, 80, 800, 500],
    home: left('beamer', 4000),
  },
  { name: 'larger than the display', given: { requested: { bounds: { width: 5000 } } }, bounds: [0, 220, 1920, 600] },
  {
    name: 'with a damaged memory',
    given: { remembered: { displayId: 7, bounds: { x: 'left', width: -3 }, mode: 'huge' } as unknown as PlacedWindow },
    bounds: [510, 220, 900, 600],
  },
  {
    name: 'in its usual size if the file has no bounds',
    given: { remembered: { bounds: null } as unknown as PlacedWindow },
    bounds: [510, 220, 900, 600],
  },
])('a window opens $name', ({ given, bounds: [x, y, width, height], home }) => {
  const place = placeWindow({ displays: both, ...mixer, ...given });
  expect(place).toMatchObject({ bounds: { x, y, width, height }, mode: 'windowed' });
  // Rows without a home expect undefined, so they also prove that no return position is kept when
  // the wanted display is present.
  expect(place.home).toEqual(home);
});

test('a full-screen window does not cover another display when its own is missing', () => {
  const remembered = { ...left('beamer', 4000), mode: 'fullscreen' as const };
  // Only the mode in use changes to windowed. The home keeps full screen and x 4000, so nothing is
  // lost for the display's return.
  expect(placeWindow({ displays: both, ...mixer, remembered })).toMatchObject({
    displayId: 'desk',
    mode: 'windowed',
    home: remembered,
  });
});

test('a window that an older version has left on a projector fills it again', () => {
  const connected = describeDisplays([
    display('desk', 0),
    { ...display('HDMI-1-5f0c9a1e', 1920), connector: 'HDMI-1' },
  ]);
  const remembered = { ...left('HDMI-1', 2000), mode: 'fullscreen' as const };
  const place = placeWindow({ displays: connected, ...mixer, remembered });
  // The old id matches the display's label, and the result carries the new id. Strict equality in
  // shape also rules out a home.
  expect(place).toEqual({ ...remembered, displayId: 'HDMI-1-5f0c9a1e' });
});

test('a requested position takes precedence over the remembered one', () => {
  const remembered = { ...left('projector', 2000), mode: 'fullscreen' as const };
  const asked = { displays: both, ...mixer, remembered };
  expect(placeWindow(asked)).toMatchObject({ mode: 'fullscreen', alwaysOnTop: true, displayId: 'projector' });
  // An explicit false must beat the remembered true, so the fallback may only apply to undefined
  // or null.
  expect(placeWindow({ ...asked, requested: { mode: 'windowed', alwaysOnTop: false } })).toMatchObject({
    mode: 'windowed',
    alwaysOnTop: false,
  });
});

test('a window stays inside its display, even if that is too small', () => {
  const small = { workArea: { x: 0, y: 0, width: 640, height: 480 } };
  // The width is min(640, max(900, 720, 160)) = 640. That leaves no room to shift, so x 900
  // becomes 0.
  expect(keptInside(small, { x: 900, y: -50, width: 900, height: 600 }, mixer.minimumSize)).toEqual(small.workArea);
  // The window spans x 1800 to 2400: 120 pixels on the desk, 480 on the projector.
  expect(displayOf(both, { x: 1800, y: 0, width: 600, height: 400 })?.id).toBe('projector');
  // Without any overlap, the primary display is the fallback.
  expect(displayOf(both, { x: 9000, y: 0, width: 600, height: 400 })?.id).toBe('desk');
});
