/*
 * Calls the drawing code inside a browser page and checks the numbers and colors it returns. A
 * blank page on the address of the source server is shared by the tests, and each of them imports
 * the drawing module there and runs one of its functions. Only plain results come back: pictures
 * are drawn and compared within the page, so no pixels have to travel.
 */
import type { Browser, Page } from 'playwright-core';
import type { ViteDevServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { assemblyScript } from '../scripts/assemblyScript.mjs';
import type * as drawing from './drawing/page';
import { launchBrowser, serveSources } from './harness/sourceServer';

/** The drawing code in a real browser, because only a browser can measure text. */

let server: ViteDevServer;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  // Without discovery, Vite does not look for dependencies while the tests run, which could
  // otherwise reload the shared page in the middle of one.
  server = await serveSources({ plugins: [assemblyScript()], optimizeDeps: { noDiscovery: true } });
  const [address = ''] = server.resolvedUrls?.local ?? [];
  browser = await launchBrowser();
  page = await browser.newPage();
  // The blank document is answered by the route, but under the address of the server, so that
  // module paths resolve there.
  await page.route('**/blank', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
  await page.goto(`${address}blank`);
});
afterAll(async () => {
  await browser?.close();
  await server?.close();
});

/** The functions of drawing/page.ts, inside the page. */
const inPage = () => page.evaluateHandle<typeof drawing>('import("/test/drawing/page.ts")');

test('Latin, Hebrew and Arabic titles look the same in the editor and in the program', async () => {
  const { different, covered } = await (await inPage()).evaluate(({ compareTitles }) => compareTitles());
  // At least a tenth of the picture must be text, because two empty pictures would also be equal.
  // The limit below allows 460 of the 921,600 pixels to differ.
  expect(covered).toBeGreaterThan(0.1);
  expect(different).toBeLessThan(0.0005);
});

type Room = { left: number; right: number };

// For centered text, the distance is the difference between both sides. The spacing of 60 is much
// larger than the limit of 6, so a gap counted after the last letter would push the text visibly
// off its side.
test.each([
  { content: 'HHH', align: 'left' as const, distance: ({ left }: Room) => left },
  { content: 'HHH', align: 'center' as const, distance: ({ left, right }: Room) => Math.abs(left - right) },
  { content: 'HHH', align: 'right' as const, distance: ({ right }: Room) => right },
  { content: 'םםם', align: 'right' as const, distance: ({ right }: Room) => right },
  { content: 'مرحبا', align: 'right' as const, distance: ({ right }: Room) => right },
])('a widely spaced $content stands exactly $align', async ({ content, align, distance }) => {
  // A function in the page takes a single argument besides the module, hence the pair.
  const room = await (await inPage()).evaluate(
    ({ roomBeside }, [text, side]) => roomBeside(text, { align: side, letterSpacing: 60 }),
    [content, align] as const,
  );
  expect(distance(room)).toBeLessThan(6);
});

test('the eraser removes drawings, and leaves the picture beneath them whole', async () => {
  const colors = await (await inPage()).evaluate(({ eraseOverPicture }) => eraseOverPicture());
  // The erased place shows the opaque red beneath. Erasing directly on the picture would leave a
  // transparent hole there.
  expect(colors).toEqual({ line: '0 0 255 255', erased: '255 0 0 255' });
});

// Mirroring comes before the turn. Red starts on the left and a clockwise quarter turn brings it
// to the top; mirrored, it starts on the right and ends at the bottom.
test.each([
  { rotation: 0, isMirrored: false, expected: { left: 'red', right: 'green', above: 'nothing', below: 'nothing' } },
  { rotation: 0, isMirrored: true, expected: { left: 'green', right: 'red', above: 'nothing', below: 'nothing' } },
  { rotation: 90, isMirrored: false, expected: { left: 'nothing', right: 'nothing', above: 'red', below: 'green' } },
  { rotation: 90, isMirrored: true, expected: { left: 'nothing', right: 'nothing', above: 'green', below: 'red' } },
])('a picture turned by $rotation, mirrored: $isMirrored', async ({ rotation, isMirrored, expected }) => {
  // A bitmap that already has its final size and a larger source with a crop must give the same
  // result.
  for (const isScaled of [true, false])
    expect(
      await (await inPage()).evaluate(({ placeTwoColors }, given) => placeTwoColors(...given), [
        rotation,
        isMirrored,
        isScaled,
      ] as const),
    ).toEqual(expected);
});

test('a picture that cannot be drawn does not move the layers after it', async () => {
  const drawn = await (await inPage()).evaluate(({ drawAfterFailure }) => drawAfterFailure());
  // Green at the checked point means that the turn of the failed picture no longer applies to what
  // is drawn next.
  expect(drawn).toEqual({ hasFailed: true, color: '0 255 0 255' });
});

test.each([0, 30, 90, 200])(
  'a text turned by %d reaches over its box with outline, shadow and slant',
  async (rotation) => {
    // The four sides are measured on the upright text and prove that it does reach over its box.
    // The turn affects just the last value, where not a single pixel may differ.
    const { leftOut, ...sides } = await (await inPage()).evaluate(({ reachOver }, turn) => reachOver(turn), rotation);
    expect(sides).toEqual({ above: true, below: true, left: true, right: true });
    expect(leftOut).toBe(0);
  },
);
