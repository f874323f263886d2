/*
 * Drives the dock with mouse and keyboard in a real browser and compares positions, focus and
 * counters. One server and one browser serve the whole run, while each test opens its own page and
 * so begins with an empty storage. The page counts how often panels are drawn, how often a frame
 * in the chat is loaded and how often the layout changes; the tests read these counters before and
 * after an action. A reload inside a test keeps the storage and stands for a restart.
 */
import react from '@vitejs/plugin-react';
import type { Browser, Page } from 'playwright-core';
import type { ViteDevServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { assemblyScript } from '../scripts/assemblyScript.mjs';
import type { Seen } from './dock/page';
import { launchBrowser, serveSources } from './harness/sourceServer';

/** Panels in a real browser, because only a browser can drag, measure and keep a page loaded. */

let server: ViteDevServer;
let browser: Browser;

beforeAll(async () => {
  // The entry lets Vite prepare the dependencies of the page at the start. If it discovered them
  // later, it could reload the page and spoil the counters and the typed text.
  server = await serveSources({
    plugins: [react(), assemblyScript()],
    optimizeDeps: { entries: ['test/dock/page.tsx'] },
  });
  browser = await launchBrowser();
});
afterAll(async () => {
  // If the setup fails early, either variable can still be empty, and the cleanup must not hide
  // the first error.
  await browser?.close();
  await server?.close();
});

const openDock = async (): Promise<Page> => {
  // A page opened directly from the browser has a context of its own, so a layout stored by one
  // test does not reach the next.
  const page = await browser.newPage({ viewport: { width: 1672, height: 941 } });
  const body = '<!doctype html><body><script type="module" src="/test/dock/page.tsx"></script>';
  // The server has no such document; the route answers in its place and must exist before the page
  // goes there. The address still belongs to the server, so the script loads from the same origin.
  await page.route('**/dock', (route) => route.fulfill({ contentType: 'text/html', body }));
  await page.goto(`${server.resolvedUrls?.local[0]}dock`);
  await page.getByRole('tab').first().waitFor();
  return page;
};

/**
 * Returns a copy of the counters at this moment, which later counting does not change.
 */
const seenIn = (page: Page) => page.evaluate(() => ({ ...(window as unknown as { seen: Seen }).seen }));
/** The visible panel: the last one, because a floating panel also keeps its place in the dock. */
const panel = (page: Page, title: string) => page.locator(`section[aria-label="${title}"]`).last();
const tab = (page: Page, title: string) => page.getByRole('tab', { name: title, exact: true });
const boxOf = async (page: Page, title: string) => {
  // A panel without a box counts as zeros. Rounding keeps fractions of a pixel out of the
  // comparisons.
  const { x = 0, y = 0, width = 0, height = 0 } = (await panel(page, title).boundingBox()) ?? {};
  return { left: Math.round(x), top: Math.round(y), width: Math.round(width), height: Math.round(height) };
};

/** The seam between two panels that are side by side at the same height. */
const seamBetween = async (page: Page, left: string, right: string) => {
  const one = await panel(page, left).boundingBox();
  const other = await panel(page, right).boundingBox();
  // Panels at different heights give undefined, so a check for 4 also fails when they are stacked.
  // A left panel at 100 with a width of 300 and a right one at 404 give 4.
  return one && other && one.y === other.y ? Math.round(other.x - one.x - one.width) : undefined;
};

/** Drags the tab of one panel to a place in another, given as fractions. */
const dragTab = async (page: Page, title: string, onto: string, across: number, down: number) => {
  await tab(page, title).hover();
  await page.mouse.down();
  // The target is measured after the press, in the layout in which the drop will happen. The
  // pointer first goes to its middle and then to the wanted place, in small steps, so that the
  // dock receives moves on the way.
  const { left, top, width, height } = await boxOf(page, onto);
  await page.mouse.move(left + width / 2, top + height / 2, { steps: 4 });
  await page.mouse.move(left + width * across, top + height * down, { steps: 4 });
  await page.mouse.up();
};

test('a panel that is dragged beside another keeps running, and is still there after a restart', async () => {
  const page = await openDock();
  const note = page.getByLabel('Note in chat');
  await note.fill('half a message');
  await dragTab(page, 'Chat', 'Audio', 0.9, 0.6);
  expect(await seamBetween(page, 'Audio', 'Chat')).toBe(4);

  // Dropped in the middle, the chat becomes a tab in the group of the sources. The clicks below
  // hide it, show it again and let it float.
  await dragTab(page, 'Chat', 'Sources', 0.5, 0.5);
  await tab(page, 'Sources').click();
  await tab(page, 'Chat').click();
  await page.getByLabel('Float Chat').click();
  expect(await note.inputValue()).toBe('half a message');
  // A browser loads a frame again when its element is taken out and put back. A count of 1
  // therefore proves that the chat was moved without being detached, and the typed text proves
  // that it was not built anew.
  expect((await seenIn(page)).loaded).toBe(1);

  const before = await boxOf(page, 'Chat');
  await page.reload();
  expect(await boxOf(page, 'Chat')).toEqual(before);
});

test('a resize does not redraw any panel, and changes the layout once', async () => {
  const page = await openDock();
  // The frame loads after the first drawing. Without this wait, its count could rise between the
  // two readings and look like an effect of the resize.
  await expect.poll(async () => (await seenIn(page)).loaded).toBe(1);
  const before = await seenIn(page);
  const { left, width } = await boxOf(page, 'Sources');
  // The seam is 4 pixels wide, so 2 pixels past the panel is its middle. The way from 2 to 102
  // makes the panel 100 wider.
  await page.mouse.move(left + width + 2, 300);
  await page.mouse.down();
  await page.mouse.move(left + width + 102, 300, { steps: 25 });
  expect((await boxOf(page, 'Sources')).width).toBe(width + 100);
  // The width already follows the pointer, but no counter has moved: the layout changes once, on
  // release.
  expect(await seenIn(page)).toEqual(before);
  await page.mouse.up();
  expect((await boxOf(page, 'Sources')).width).toBe(width + 100);
  expect(await seenIn(page)).toEqual({ ...before, changed: before.changed + 1 });
});

test('the dock can be arranged with the keyboard', async () => {
  const page = await openDock();
  await tab(page, 'Chat').focus();
  await page.keyboard.press('Control+Shift+ArrowLeft');
  await page.keyboard.press('Control+Shift+ArrowLeft');
  expect(await seamBetween(page, 'Chat', 'Audio')).toBe(4);

  await page.getByLabel('Resize workspace columns').first().focus();
  const { width } = await boxOf(page, 'Sources');
  await page.keyboard.press('ArrowRight');
  // One press of an arrow key moves a seam by 16 pixels.
  expect((await boxOf(page, 'Sources')).width).toBe(width + 16);
});

test('a second press at the same place opens a folded panel again', async () => {
  const page = await openDock();
  // The place is remembered as coordinates, because a locator would follow the button wherever
  // folding moves it. The second press must hit the button that opens the panel, at the very same
  // point.
  const { x = 0, y = 0 } = (await page.getByLabel('Minimize Sources').boundingBox()) ?? {};
  await page.mouse.click(x + 12, y + 12);
  await page.getByLabel('Show Sources').waitFor();
  await page.mouse.click(x + 12, y + 12);
  await page.getByLabel('Minimize Sources').waitFor();
});

test('a quick pull at a seam drags nothing else', async () => {
  const page = await openDock();
  // The press is 2 above the panel, inside the seam, and the release is 22 above it, so the top
  // edge moves up by 20.
  const { top, left } = await boxOf(page, 'Scenes');
  await page.mouse.move(left + 20, top - 2);
  await page.mouse.down();
  // In one step, the pointer leaves the seam and is over the tab below it.
  for (const y of [-18, -20, -22]) await page.mouse.move(left + 20, top + y);
  expect(await page.locator('[data-workspace-panel-state="dragging"]').count()).toBe(0);
  await page.mouse.up();
  expect((await boxOf(page, 'Scenes')).top).toBe(top - 20);
});

test('a floating panel comes to the front when it is used, and keeps the keyboard focus', async () => {
  const page = await openDock();
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);
  const inFront = async () => {
    const one = await panel(page, 'Chat').boundingBox();
    const other = await panel(page, 'Destinations').boundingBox();
    // The larger left and top edges mark the corner where two overlapping panels begin to share
    // space. Boxes at 500, 200 and 540, 240 give the point 580, 360, and the element found there
    // belongs to the panel in front.
    const x = Math.max(one?.x ?? 0, other?.x ?? 0) + 40;
    const y = Math.max(one?.y ?? 0, other?.y ?? 0) + 120;
    return page.evaluate((at) => document.elementFromPoint(...at)?.closest('section')?.ariaLabel, [x, y] as const);
  };
  await page.getByLabel('Float Chat').press('Enter');
  expect(await focused()).toBe('Move Chat');
  await page.getByLabel('Float Destinations').press('Enter');
  // The panel that was floated last is in front. Focus alone then brings the other one forward,
  // and that order must also survive the reload.
  expect(await inFront()).toBe('Destinations');

  await page.getByLabel('Note in chat').focus();
  expect(await inFront()).toBe('Chat');
  const { left } = await boxOf(page, 'Chat');
  await page.getByLabel('Move Chat').press('ArrowRight');
  expect((await boxOf(page, 'Chat')).left).toBe(left + 16);
  await page.reload();
  expect(await inFront()).toBe('Chat');

  await page.getByLabel('Return Chat to its previous position').press('Enter');
  expect(await focused()).toBe('Chat');
});

test('a panel that fails does not affect the others, and comes back', async () => {
  const page = await openDock();
  await page.getByLabel('Note in scenes').fill('still here');
  await page.getByText('Break sources').click();
  await page.getByText('Sources has stopped.').waitFor();
  // Retry has to build the content anew: its broken state starts as false again, while a kept
  // state would throw at once.
  await page.getByRole('button', { name: 'Retry' }).click();
  await page.getByText('Break sources').waitFor();
  expect(await page.getByLabel('Note in scenes').inputValue()).toBe('still here');
});
