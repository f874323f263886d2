/*
 * Edits a production by mouse and keyboard in a running page, then checks what is saved, where a
 * layer is on the page, or its pixels. The editing helper opens the page and measures the frame,
 * whose width stands for 960 design units, so that distances in the scenarios are independent of
 * the window. A pull leaves the mouse button down for a key press or a check in mid-drag, and the
 * scenario releases it. Results come later than the input, so they are mostly polled. For pixels,
 * ffmpeg turns screenshots into raw RGB, which is compared byte by byte.
 */
import { execFileSync } from 'node:child_process';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { drag, layerOf, middleOf, type Point, placeOf, pull, savedProduction } from './harness/canvas';
import { makeClip } from './harness/clips';
import { type Enter, test } from './harness/enter';
import { runtimeOf } from './harness/program';
import { chooseForSource } from './harness/sources';
import { eventually } from './harness/studio';

type Layer = { x: number; y: number; w: number; h: number; rotation?: number; style?: { fontSize: number } };
type Production = { imageLayers: Layer[]; textSources: Layer[]; cameraSources: Layer[]; drawingStrokes: unknown[] };

/**
 * Arguments are split at single spaces, so none may contain one. The added dash sends the output
 * to stdout, which is returned, and "-i -" reads the given input. The buffer of 64 MiB leaves room
 * for raw pixels, and a failing ffmpeg throws.
 */
const ffmpeg = (given: string, input?: Buffer) =>
  execFileSync('ffmpeg', ['-v', 'error', ...given.split(' '), '-'], { input, maxBuffer: 2 ** 26 });

const bars = ffmpeg('-f lavfi -i smptebars=size=640x360 -frames:v 1 -c:v png -f image2pipe');
const url = `data:image/png;base64,${bars.toString('base64')}`;
const picture = { id: 'bars', name: 'Bars', url, x: 300, y: 150, w: 320, h: 180 };
const title = { id: 'title', name: 'Title', content: 'Welcome', style: { fontSize: 40 }, x: 60, y: 400, w: 300, h: 48 };

const editing = async (enter: Enter, production: object) => {
  const { page } = await enter({ production });
  const frame = await placeOf(page.locator('.canvas__frame'));
  // Measured once, so the distances hold only while the frame keeps its size on the page.
  const scale = frame.width / 960;
  return {
    page,
    frame,
    /** Converts a distance in design units to one for the pointer. */
    by: (x: number, y: number): Point => ({ x: x * scale, y: y * scale }),
    saved: () => expect.poll(() => savedProduction<Production>(page)),
  };
};

const handle = (page: Page, name: string): Locator => page.getByRole('button', { name, exact: true });
/**
 * A precision of -0.7 accepts a difference below 10^0.7 / 2, about 2.5 units, since resizing by
 * pointer is not exact.
 */
const about = (value: number) => expect.closeTo(value, -0.7);

/** The RGB values of the pixels in a square around a point of the page. */
const pixelsAround = async (page: Page, { x, y }: Point, side: number): Promise<Buffer> => {
  const clip = { x: Math.round(x - side / 2), y: Math.round(y - side / 2), width: side, height: side };
  return ffmpeg('-i - -f rawvideo -pix_fmt rgb24', await page.screenshot({ clip }));
};
/**
 * From 0 for equal pictures to 255. Bytes that b lacks count as 0, and an empty a gives NaN, which
 * passes no limit.
 */
const meanDifference = (a: Buffer, b: Buffer) =>
  a.reduce((sum, value, at) => sum + Math.abs(value - (b[at] ?? 0)), 0) / a.length;

test('an operator moves sources, thinks better of it, and finds one that has left the frame', async ({ enter }) => {
  const camera = { id: 'stage', name: 'Stage', deviceId: 'pulled', locked: true, x: 640, y: 20, w: 300, h: 170 };
  const { page, by, saved } = await editing(enter, {
    imageLayers: [picture],
    textSources: [title],
    cameraSources: [camera],
  });
  const bars = layerOf(page, 'image:bars');
  const start = await placeOf(bars);

  // This would put the picture at 325, 4. It snaps to 320, where its middle is at 320 + 320 / 2 =
  // 480, half the frame, and to 0 at the top. The guides are awaited before the button is
  // released.
  await pull(bars, by(25, -146));
  await page.locator('[data-guide="v"]').waitFor();
  await page.locator('[data-guide="top"]').waitFor();
  await page.mouse.up();
  await saved().toMatchObject({ imageLayers: [{ x: 320, y: 0 }] });
  await page.keyboard.press('Control+z');
  await expect.poll(() => placeOf(bars)).toEqual(start);

  await pull(bars, by(-100, 60));
  // Without this wait, the check after Escape could pass before the picture had moved at all. The
  // release that follows Escape must not bring the move back.
  await expect.poll(() => placeOf(bars)).not.toEqual(start);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await expect.poll(() => placeOf(bars)).toEqual(start);

  await bars.click();
  // In the mixer, an arrow key moves no source.
  await handle(page, 'Mute Master').focus();
  await page.keyboard.press('ArrowLeft');
  await bars.click();
  // One step left and a larger one down lead from 300, 150 to 299, 160. An x of 298 would mean
  // that the key pressed in the mixer had counted, too.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Shift+ArrowDown');
  await saved().toMatchObject({ imageLayers: [{ x: 299, y: 160 }] });

  const stage = layerOf(page, 'camera:stage');
  await stage.getByText('Stage').waitFor();
  await drag(stage, by(-100, 100));
  await page.keyboard.press('ArrowLeft');
  // Once these controls are there, a missing resize handle is due to the lock and not to a page
  // that is still rendering. That the camera has not moved is checked with the title below.
  await page.getByRole('group', { name: 'Selected source transform controls' }).waitFor();
  expect(await handle(page, 'Resize se').count()).toBe(0);

  // The title lands at 60 + 950 = 1010, past the right edge. It comes back just far enough to be
  // whole, at 960 - 300 = 660, with its y unchanged.
  await drag(layerOf(page, 'text:title'), by(950, 0));
  await handle(page, 'Bring back').click();
  await saved().toMatchObject({ textSources: [{ x: 660, y: 400 }], cameraSources: [{ x: 640, y: 20 }] });

  // Twice as wide and high, from 300 by 48 to 600 by 96, so the font size doubles from 40 to 80.
  // The left edge moves to 660 - 300 = 360.
  await drag(handle(page, 'Resize nw'), by(-300, -48));
  await saved().toMatchObject({ textSources: [{ x: about(360), h: about(96), style: { fontSize: about(80) } }] });

  // From 299 to -401, so that even the right edge, at -81, is outside. It returns to the nearer
  // side, x 0.
  await drag(bars, by(-700, 0));
  await handle(page, 'Bring back').click();
  await saved().toMatchObject({ imageLayers: [{ x: 0, y: 160 }] });
});

test('moving a picture changes no other scene, and undo does not interrupt the drag', async ({ enter }) => {
  const composition = { imageLayers: [picture], layerOrder: ['bars'] };
  const scenes = ['One', 'Two'].map((name) => ({ id: name, name, composition }));
  const { page, by, saved } = await editing(enter, { ...composition, scenes, activeScene: 'One' });
  const bars = layerOf(page, 'image:bars');
  const at = (x: number, y: number) => [{ x: expect.closeTo(x, 0), y: expect.closeTo(y, 0) }];
  await drag(bars, by(-100, 0));
  await saved().toMatchObject({ imageLayers: at(200, 150) });
  // A faster change would belong to the same undo step.
  await page.waitForTimeout(1500);

  await pull(bars, by(0, 50));
  // Pressed in mid-drag, undo must have no effect: the drag still ends at y 200. The next undo
  // takes back this drag alone and stops at 200, 150, not at the 300, 150 of the start.
  await page.keyboard.press('Control+z');
  await page.mouse.up();
  await saved().toMatchObject({ imageLayers: at(200, 200) });
  await page.keyboard.press('Control+z');
  await saved().toMatchObject({ imageLayers: at(200, 150) });

  await pull(bars, by(0, 80));
  // Changing the scene with the button down drops the drag. Neither the later mouse move nor the
  // release may reach scene Two, and scene One keeps y 150 instead of 230.
  await page.keyboard.press('Control+Alt+PageDown');
  await page.mouse.move(0, 0);
  await page.mouse.up();
  await saved().toMatchObject({ activeScene: 'Two' });
  await page.keyboard.press('Control+Alt+PageUp');
  // A scene is saved when the operator leaves it.
  const left = { id: 'Two', composition: { imageLayers: [{ x: 300, y: 150 }] } };
  await saved().toMatchObject({ activeScene: 'One', imageLayers: at(200, 150), scenes: [{ id: 'One' }, left] });
});

test('a rotated picture stops at the frame, and does not move while it is cropped', async ({ enter }) => {
  const { page, frame, by, saved } = await editing(enter, { imageLayers: [{ ...picture, y: 140, w: 256, h: 144 }] });
  const bars = layerOf(page, 'image:bars');
  const select = () => bars.click();

  await select();
  const rotate = page.getByRole('button', { name: 'Rotate' });
  const center = await middleOf(bars);
  const grip = await middleOf(rotate);
  // The grip is straight above the center, at this radius. Turning it by 0.75 radians, about 43
  // degrees, moves it right by the sine and down by one minus the cosine of that angle. The
  // picture then snaps to 45.
  const reach = center.y - grip.y;
  // Two degrees before it snaps.
  await drag(rotate, { x: reach * Math.sin(0.75), y: reach * (1 - Math.cos(0.75)) });
  await saved().toMatchObject({ imageLayers: [{ rotation: 45 }] });

  const opposite = await middleOf(handle(page, 'Resize nw'));
  // Far more than there is room for. The picture grows until its lowest corner meets the bottom of
  // the frame, while the opposite corner stays where it was.
  await drag(handle(page, 'Resize se'), by(100, 400));
  await select();
  const grown = await placeOf(bars);
  expect(grown.y + grown.height).toBeCloseTo(frame.y + frame.height, 0);
  expect(await middleOf(handle(page, 'Resize nw'))).toEqual({
    x: expect.closeTo(opposite.x, 0),
    y: expect.closeTo(opposite.y, 0),
  });

  const middle = await middleOf(bars);
  await page.keyboard.press('Escape');
  const before = await pixelsAround(page, middle, 40);
  await select();
  // At 45 degrees, equal steps right and down run along the picture's own width, here 60 × √2,
  // about 85 units. The picture has grown to about 425 wide, hence a crop of 0.2.
  await drag(handle(page, 'Crop w'), by(60, 60));
  await saved().toMatchObject({ imageLayers: [{ crop: { x: expect.closeTo(0.2, 1) } }] });
  expect(meanDifference(before, await pixelsAround(page, middle, 40))).toBeLessThan(3);

  await select();
  await handle(page, 'Reset crop').click();
  await rotate.dblclick();
  // Still at 45 degrees, the box around the picture would be square, and still cropped, it would
  // be narrower. Only a reset of both gives 16:9.
  await expect.poll(() => placeOf(bars).then(({ width, height }) => width / height)).toBeCloseTo(16 / 9, 1);
});

test('an operator draws over a picture, and the eraser leaves the picture whole', async ({ enter }) => {
  const { page, by, saved } = await editing(enter, { imageLayers: [{ ...picture, x: 160, y: 90, w: 640, h: 360 }] });
  const surface = page.locator('.drawing canvas');
  const middle = await middleOf(surface);
  const look = async () => {
    // Moves the pointer off the surface, so that nothing shown at the pointer gets into the
    // pixels.
    await page.mouse.move(0, 0);
    return pixelsAround(page, middle, 4);
  };
  const untouched = await look();

  await handle(page, 'Draw').click();
  await page.getByLabel('Drawing line and eraser width').fill('32');
  expect(await handle(page, 'Erase all').count()).toBe(0);
  // A click without movement draws nothing.
  await surface.click();
  await drag(surface, by(200, 0));
  expect([...(await look()).subarray(0, 3)]).toEqual([0xb9, 0x80, 0xff]);

  await handle(page, 'Erase').click();
  await drag(surface, by(0, 100));
  expect(await look()).toEqual(untouched);
  // The eraser is saved as a stroke of its own, after the line it covers. Exactly two strokes also
  // prove that the click without movement left none.
  await saved().toMatchObject({
    drawingStrokes: [{ tool: 'draw', brush: 'pen', size: 32 }, { tool: 'erase' }],
    imageLayers: [{ x: 160, y: 90 }],
  });

  await page.getByRole('radio', { name: 'Marker' }).click();
  expect(await handle(page, 'Erase').getAttribute('aria-pressed')).toBe('false');
  await handle(page, 'Erase all').click();
  await saved().toMatchObject({ drawingStrokes: [] });
});

test('titles in three scripts go out as they were edited, even after a switch to portrait and back', async ({
  enter,
}) => {
  const style = { fontSize: 52, outlineWidth: 3, outlineColor: '#7020c0', shadowBlur: 8, shadowColor: '#00c0ff' };
  const titles = ['Good evening, Ærøskøbing', 'שלום וברוכים הבאים לשידור', 'مرحبا بكم في البث المباشر'];
  // The height of 1 is wrong on purpose, so that a saved height must come from the laid-out text.
  // The first title wraps to two lines, 125 high, and still ends at 155, above the next one at
  // 200.
  const textSources = titles.map((content, row) => ({
    id: `title-${row}`,
    name: `Title ${row}`,
    content,
    x: 90,
    y: 30 + row * 170,
    w: 780,
    h: 1,
    style: { ...style, letterSpacing: row === 0 ? 6 : 0, align: row === 0 ? 'center' : 'right' },
  }));
  const { page, frame, saved } = await editing(enter, { textSources });
  // The boxes have adapted to the heights of their lines.
  await saved().toMatchObject({ textSources: [{ h: 125 }, { h: 62 }, { h: 62 }] });
  const landscape = (await savedProduction<Production>(page)).textSources;

  await page.getByRole('radio', { name: '9:16' }).click();
  // The width shrinks from 780 to 540 and the font size with it: 52 × 540 / 780 = 36. Going back
  // must restore the saved landscape values, without rounding left over.
  await saved().toMatchObject({ textSources: titles.map(() => ({ w: 540, style: { fontSize: 36 } })) });
  await page.getByRole('radio', { name: '16:9' }).click();
  await saved().toMatchObject({ textSources: landscape });

  await page.getByRole('button', { name: 'Take' }).click();
  const side = Math.floor(frame.height) - 12;
  const [preview, vero] = await Promise.all((await page.locator('.stage__frame').all()).map(middleOf));
  if (!preview || !vero) throw new Error('The Studio shows one monitor only.');
  const edited = await pixelsAround(page, preview, side);
  const black = Buffer.alloc(edited.length);
  // Two black monitors would also be equal, so the titles must first be visible on Preview.
  expect(meanDifference(edited, black)).toBeGreaterThan(20);
  await expect.poll(async () => meanDifference(edited, await pixelsAround(page, vero, side))).toBeLessThan(3);
});

test('when the driver of the graphics card has restarted, nothing is missing on Preview, in the mixer and in a filmstrip', async ({
  enter,
}) => {
  // A graphics card in software, in a process of its own.
  const browserSwitches = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--ignore-gpu-blocklist'];
  // Fractions of the frame: the line runs from x 48 to 288 at y 227. With a width of 32, it fills
  // the whole area that is compared below, from y 217 to 237.
  const points = [0.05, 0.3].map((x) => ({ x, y: 0.42 }));
  const { page, computer } = await enter({
    browserSwitches,
    production: {
      textSources: [{ ...title, x: 20, y: 120 }],
      drawingStrokes: [{ id: 'line', tool: 'draw', color: '#ff0000', size: 32, points }],
    },
  });
  const files = {
    song: makeClip(computer, 'song.wav', { seconds: 170, sound: 'sine=1000', given: ['-vn'] }),
    film: makeClip(computer, 'film.mp4', { size: '640x360' }),
  };
  await (await runtimeOf(page)).evaluate(async ({ store, actions }, { song, film }) => {
    // The song is added first because the play command goes to the first media source.
    await actions.addMediaSource({ filePath: song, name: 'Song' });
    actions.sendMediaCommand(store.getState().mediaSources[0]?.id ?? '', { type: 'play' });
    await actions.addMediaSource({ filePath: film, name: 'Film', box: { x: 600, y: 300, w: 256, h: 144 } });
  }, files);
  await chooseForSource(page, 'Film', 'Edit');

  const frame = await placeOf(page.locator('.canvas__frame'));
  const scale = frame.width / 960;
  const onPreview = (x: number, y: number, width: number, height: number) => ({
    x: frame.x + x * scale,
    y: frame.y + y * scale,
    width: width * scale,
    height: height * scale,
  });
  const filmstrip = await placeOf(page.locator('.filmstrip__frames'));
  const frameWidth = filmstrip.width / 15;
  // The dialog with the filmstrip covers none of the others.
  const places = {
    title: onPreview(20, 120, 200, 48),
    drawing: onPreview(60, 217, 200, 20),
    meter: await placeOf(page.getByRole('meter', { name: 'Song level' })),
    // The last frame, so that the others are there, too.
    filmstrip: { ...filmstrip, x: filmstrip.x + filmstrip.width - frameWidth, width: frameWidth },
  };
  const look = async () => {
    // One screenshot serves all places, so they show the same moment. The crop filter takes width
    // and height before x and y.
    const whole = await page.screenshot();
    return Object.entries(places).map(([name, { x, y, width, height }]) => {
      const part = [width, height, x, y].map(Math.round).join(':');
      return { name, pixels: ffmpeg(`-i - -vf crop=${part} -f rawvideo -pix_fmt rgb24`, whole) };
    });
  };
  // Waits until each place has something brighter than 60, as a blank place in the reference could
  // never be found missing later.
  const before = await eventually(look, (seen) => seen.every(({ pixels }) => pixels.some((value) => value > 60)));
  computer.signal(/--type=gpu-process/);
  const missing = async () => {
    const seen = await look();
    return before.filter(({ pixels }, at) => meanDifference(pixels, seen[at]?.pixels ?? pixels) > 3);
  };
  // Compares names, so that a failure tells which places stayed blank.
  await expect.poll(async () => (await missing()).map(({ name }) => name)).toEqual([]);
});
