/*
 * Checks the pure rules of web overlays with worked numbers, without a browser page or a worker.
 * Settings and boxes come first, then pointer, key and wheel input on its way to the page, then
 * the cutting and recolouring of painted pixels. The tests share a landscape design frame, which a
 * 1920 by 1080 page fills as 960 by 540. Order matters in the test of the steady part, because
 * that function remembers boxes between calls.
 */
import { expect, test } from 'vitest';
import { designFrameFor } from '../composition';
import {
  mapPointToPage,
  toOverlayKeyEvents,
  toOverlayMouseEvent,
  toOverlayWheelEvent,
} from './interaction/inputEvents';
import { fitPageInFrame, needsRefreshConfirmation, refitOverlayBox, validateWebOverlaySettings } from './overlayRules';
import { copyStraight, createSteadyPart, seenPart } from './pictures/seenPart';

const frame = designFrameFor('landscape');
const size = (width: number, height: number) => ({ width, height });

test('only the given settings are returned, corrected to their limits', () => {
  // Width 10 rises to the minimum of 16, a height that is no number becomes 1080, and 3 seconds
  // rise to 5.
  const { value } = validateWebOverlaySettings({
    width: 10,
    height: Number.NaN,
    refreshSeconds: 3,
    name: ' Left   key ',
  });
  expect(value).toEqual({ width: 16, height: 1080, refreshSeconds: 5, name: 'Left key' });
  // A negative refresh becomes 0 and not 5, so the minimum of 5 does not apply to it. A blank name
  // yields no name at all.
  expect(validateWebOverlaySettings({ width: 5000, refreshSeconds: -1, name: '  ' }).value).toEqual({
    width: 3840,
    refreshSeconds: 0,
  });
  // A refused address does not discard the rest: the valid setting comes back beside the error.
  expect(validateWebOverlaySettings({ url: 'http://a.test', interactive: true })).toMatchObject({
    value: { interactive: true },
    error: expect.stringContaining('requires https'),
  });
});

test('a page keeps its shape in the frame, and a new shape its place', () => {
  expect(fitPageInFrame(frame, size(1920, 1080))).toEqual({ x: 0, y: 0, w: 960, h: 540 });
  // 540 * 1080 / 1920 is 303.75, rounded to 304, and (960 - 304) / 2 leaves 328 on the left.
  expect(fitPageInFrame(frame, size(1080, 1920))).toEqual({ x: 328, y: 0, w: 304, h: 540 });
  const filling = { x: 0, y: 0, w: 960, h: 540 };
  // The square keeps the old height and the old centre: 480 - 540 / 2 is 210.
  expect(refitOverlayBox(filling, size(1080, 1080), frame)).toEqual({ x: 210, y: 0, w: 540, h: 540 });
});

test.each([
  { isLive: true, visible: true, asks: true },
  { isLive: true, visible: false, asks: false },
  { isLive: false, visible: true, asks: false },
])('a reload asks first only if the audience may see it: $isLive $visible', ({ isLive, visible, asks }) => {
  const source = { id: 'a', name: '', url: '', ...size(1, 1), x: 0, y: 0, w: 1, h: 1, visible };
  expect(needsRefreshConfirmation(isLive, source)).toBe(asks);
});

// In the third row the left half of the page, 960 by 1080, is fitted into 480 by 360 at a third of
// its size. It is 320 wide with 80 empty on either side, so x 400 is its right edge, which is 960
// on the page. The last row shows that points outside are clamped to the page's edges.
test.each([
  { at: [320, 180], shown: size(640, 360), crop: undefined, page: [960, 540] },
  { at: [640, 0], shown: size(640, 360), crop: undefined, page: [1920, 0] },
  { at: [400, 180], shown: size(480, 360), crop: { x: 0, y: 0, w: 0.5, h: 1 }, page: [960, 540] },
  { at: [-50, 900], shown: size(640, 360), crop: undefined, page: [0, 1080] },
])('a pointer at $at of the picture is at $page of the page', ({ at: [x = 0, y = 0], shown, crop, page }) => {
  const point = mapPointToPage({ x, y }, shown, { ...size(1920, 1080), crop });
  expect([point.x, point.y]).toEqual(page);
});

const held = { shiftKey: false, ctrlKey: false, altKey: false, metaKey: false };

// A `char` event is what types text, so a shortcut with control has none. The space bar is called
// Space when it goes down and up, but its `char` carries the space itself.
test.each([
  { key: 'A', with: { shiftKey: true }, events: ['keyDown A', 'char A', 'keyUp A'], modifiers: ['shift'] },
  { key: 'c', with: { ctrlKey: true }, events: ['keyDown c', 'keyUp c'], modifiers: ['control'] },
  { key: ' ', with: {}, events: ['keyDown Space', 'char  ', 'keyUp Space'], modifiers: [] },
  { key: 'ArrowLeft', with: {}, events: ['keyDown Left', 'keyUp Left'], modifiers: [] },
  { key: '', with: {}, events: [], modifiers: [] },
])('the key "$key" is handed on as $events', ({ key, with: more, events, modifiers }) => {
  const sent = toOverlayKeyEvents({ ...held, ...more, key });
  expect(sent.map(({ type, keyCode }) => `${type} ${keyCode}`)).toEqual(events);
  for (const event of sent) expect(event.modifiers).toEqual(modifiers);
});

test('a press names its button, and scrolling up is positive', () => {
  const point = { x: 1, y: 2 };
  // A button number without a name counts as the left one, and a `detail` of 0 still makes one
  // click.
  expect(toOverlayMouseEvent('mouseDown', point, { ...held, button: 7, detail: 0 })).toMatchObject({
    button: 'left',
    clickCount: 1,
  });
  const { deltaX, deltaY } = toOverlayWheelEvent(point, { ...held, deltaX: 0, deltaY: 100.4 });
  // `Object.is` tells 0 from -0, which merely flipping the sign of 0 would give.
  expect([Object.is(deltaX, 0), deltaY]).toEqual([true, -100]);
});

test('only the visible part of a page is passed on, and its size stays steady', () => {
  const picture = size(200, 100);
  const words = new Uint32Array(200 * 100);
  expect(seenPart(words, picture)).toBeUndefined();
  // The top byte is alpha, so this is the faintest pixel that still counts as seen, at x 70 and y
  // 40. The next one is at x 150 and y 41, hence the width of 150 - 70 + 1.
  words[40 * 200 + 70] = 1 << 24;
  words[41 * 200 + 150] = 1 << 24;
  const seen = seenPart(words, picture);
  expect(seen).toEqual({ x: 70, y: 40, w: 81, h: 2 });

  const steadyPart = createSteadyPart();
  const first = steadyPart(seen, picture, 0);
  // Edges move outwards to multiples of 32: 70 becomes 64, and 151 becomes 160, which makes 96.
  expect(first).toEqual({ x: 64, y: 32, w: 96, h: 32 });
  expect(steadyPart({ x: 70, y: 40, w: 1, h: 1 }, picture, 500)).toEqual(first);
  // The right edge would be 224 on the grid, but the picture ends at 200, so 136 remain.
  expect(steadyPart({ x: 190, y: 40, w: 10, h: 1 }, picture, 600)).toEqual({ x: 64, y: 32, w: 136, h: 32 });
  // More than two remembered spans have passed, so both old boxes are dropped, and one grid cell
  // at the corner stands for an empty picture.
  expect(steadyPart(undefined, picture, 9000)).toEqual({ x: 0, y: 0, w: 32, h: 32 });
});

test('soft edges get their full colour back, so that they have no dark rim', () => {
  const clear = 0;
  // Alpha 128, red 100, green 16 and blue 8, already multiplied by alpha. Reversed with 255 / 128,
  // red becomes 199, green 32 and blue 16.
  const half = 0x80_64_10_08;
  const whole = 0xff_01_02_03;
  const copy = new Uint32Array(2);
  copyStraight(Uint32Array.of(clear, clear, half, whole), 2, { x: 0, y: 1, w: 2, h: 1 }, copy, false);
  expect([...new Uint8Array(copy.buffer)]).toEqual([199, 32, 16, 128, 1, 2, 3, 255]);
  // With exact colours, the channels change their order but keep their values.
  copyStraight(Uint32Array.of(half, whole), 2, { x: 0, y: 0, w: 2, h: 1 }, copy, true);
  expect([...new Uint8Array(copy.buffer)]).toEqual([100, 16, 8, 128, 1, 2, 3, 255]);
});
