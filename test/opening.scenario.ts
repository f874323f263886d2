/*
 * Starts, closes and restarts the whole Studio on a test display, and looks at its windows, exit
 * codes and processes from outside. Small local servers stand in for the page where a scenario
 * needs one that is slow, never ready or gone. Several scenarios start the Studio twice, and
 * whether the first one has ended decides if the second opens a window or just hands over its
 * link. For that reason they wait for a window or an exit before the next step.
 */
import { mkdirSync, readlinkSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { createDeferred } from '../shell/deferred';
import { answerFileDialogs } from './harness/fileDialogs';
import { type Computer, eventually, test } from './harness/studio';

/**
 * Also serves as the wait for the window: it returns when there is exactly one, so several callers
 * ignore the place itself.
 */
const placeOf = async (computer: Computer) => {
  const [window] = await eventually(computer.windows, ({ length }) => length === 1, 30_000);
  const { x, y, width, height } = window ?? {};
  return { x, y, width, height };
};
/**
 * Asks the window to close, as its own button would, so the Studio can end in its regular way and
 * save what it has to.
 */
const closeWindow = ({ display }: Computer) => display.run('wmctrl', '-c', 'VarNelo');

/** Watches the messages to the page for the code, because nobody is signed in. */
const watchPushes = async (page: Page): Promise<string[]> => {
  // Returned while it is still being filled, so callers ask it again and again. Frames from before
  // this call are not in it, so it has to be called before the link is sent.
  const pushed: string[] = [];
  const wire = await page.context().newCDPSession(page);
  wire.on('Network.webSocketFrameReceived', ({ response }) => pushed.push(response.payloadData));
  await wire.send('Network.enable');
  return pushed;
};
const INVITATION = 'varnelo-studio://production/join?code=ABC123';
const isInvitation = (frame: string) => /production:join-link.*ABC123/.test(frame);

test('the Studio opens maximized, and the next time where it was left', async ({ computer }) => {
  const first = computer.start();
  expect(await placeOf(computer)).toMatchObject({ x: 0, width: 1920 });

  // A maximized window would not take the new size, so that state is removed first.
  computer.display.run('wmctrl', '-r', 'VarNelo', '-b', 'remove,maximized_vert,maximized_horz');
  computer.display.run('wmctrl', '-r', 'VarNelo', '-e', '0,200,120,1300,800');
  // The place is measured, not assumed, because the window manager may shift the window for its
  // frame. The second start is compared with this result.
  const left = await eventually(
    () => placeOf(computer),
    ({ width, height }) => width === 1300 && height === 800,
  );
  closeWindow(computer);
  // The first Studio must have ended, or the second start would only bring its window to the
  // front.
  expect(await first.ended).toBe(0);

  const second = computer.start();
  expect(await placeOf(computer)).toEqual(left);
  closeWindow(computer);
  expect(await second.ended).toBe(0);
  expect(computer.processes()).toEqual([]);
});

test('a window whose display is gone opens in the middle', async ({ computer }) => {
  const first = computer.start();
  await placeOf(computer);
  closeWindow(computer);
  await first.ended;
  const gone = { x: 4000, y: 100, width: 1200, height: 800, maximized: false, hasLaunched: true };
  writeFileSync(join(computer.profile, 'varnelo-window-state.json'), JSON.stringify(gone));
  computer.start();
  const { x = 0, y = 0 } = await placeOf(computer);
  // The display is 1920 wide, so a window of 1200 has (1920 - 1200) / 2 = 360 on its left. The
  // saved x of 4000 lies far beyond the edge.
  expect(Math.abs(x - 360)).toBeLessThan(5);
  expect(Math.abs(y - 150)).toBeLessThan(25);
});

test('a page that never gets ready is replaced by one that says so, and its window can be closed', async ({
  computer,
}) => {
  // This page never calls rendererReady, unlike the one in the next scenario, so the Studio waits
  // for it until the timeout.
  const server = createServer((_request, response) => {
    response.setHeader('content-type', 'text/html');
    response.end('<!doctype html><title>VarNelo Vero</title>');
  }).listen(0, '127.0.0.1');
  await eventually(() => server.listening);
  const { port } = server.address() as AddressInfo;
  const studio = computer.start({
    env: { VARNELO_DEV_SERVER_URL: `http://127.0.0.1:${port}`, VARNELO_READY_TIMEOUT: '15000' },
  });
  const page = await studio.page();
  // The page exists already, but its window must stay hidden until there is something to show.
  expect(computer.windows()).toEqual([]);
  await page.getByRole('link', { name: 'Reload Studio' }).waitFor({ timeout: 60_000 });
  await placeOf(computer);
  closeWindow(computer);
  expect(await studio.ended).toBe(0);
  server.close();
});

test('a page that fails to reload leaves a window that can be closed', async ({ computer }) => {
  const server = createServer((_request, response) => {
    response.setHeader('content-type', 'text/html');
    response.end(
      '<!doctype html><title>VarNelo Vero</title><script type="module">varnelo.app.rendererReady()</script>',
    );
  }).listen(0, '127.0.0.1');
  await eventually(() => server.listening);
  const { port } = server.address() as AddressInfo;
  const studio = computer.start({ env: { VARNELO_DEV_SERVER_URL: `http://127.0.0.1:${port}` } });
  const page = await studio.page();
  await placeOf(computer);
  server.close();
  // close() refuses new connections, but one that is still open could serve the reload; with all
  // of them cut, the reload has to fail.
  server.closeAllConnections();
  await page.evaluate(() => location.reload());
  await page.getByRole('link', { name: 'Reload Studio' }).waitFor();
  closeWindow(computer);
  await eventually(() => studio.host.exitCode === 0);
});

test('a second start brings the first window to the front, passes on its link and ends', async ({ computer }) => {
  const first = computer.start();
  const page = await first.page();
  await placeOf(computer);
  const pushed = await watchPushes(page);
  const isInFront = () => computer.activeWindow().includes('VarNelo');
  await eventually(isInFront);
  computer.display.run('xdotool', 'getactivewindow', 'windowminimize');
  // Without this wait, the check after the second start could pass on a window that had not been
  // minimized yet.
  await eventually(() => !isInFront());

  const second = computer.start({ given: [INVITATION] });
  expect(await second.ended).toBe(0);
  await eventually(isInFront);
  await eventually(() => pushed.some(isInvitation));
  expect(computer.windows()).toHaveLength(1);
});

test('a link that comes while the Studio opens waits for its page', async ({ computer }) => {
  // The two answers are held back, which lets the test decide how far the Studio gets with
  // opening.
  const documentAsked = createDeferred<ServerResponse>();
  const pictureAsked = createDeferred<ServerResponse>();
  const server = createServer(({ url }, response) => {
    if (url === '/') documentAsked.resolve(response);
    if (url === '/picture') pictureAsked.resolve(response);
  }).listen(0, '127.0.0.1');
  await eventually(() => server.listening);
  const { port } = server.address() as AddressInfo;
  const env = { VARNELO_DEV_SERVER_URL: `http://127.0.0.1:${port}` };
  const studio = computer.start({ env });
  // The Studio has asked for its page and gets no answer yet, so the link surely comes while it
  // opens.
  const document = await documentAsked.promise;
  expect(await computer.start({ env, given: [INVITATION] }).ended).toBe(0);

  document.setHeader('content-type', 'text/html');
  // The unanswered picture keeps the page loading until the frames are being watched. Otherwise
  // the link could be passed on unseen.
  document.end('<!doctype html><title>VarNelo Vero</title><img src="/picture" alt="">');
  const pushed = await watchPushes(await studio.page());
  (await pictureAsked.promise).end();
  await eventually(() => pushed.some(isInvitation));
  server.close();
});

type Missing = { missing: string; env: Record<string, string>; reason: string };
test.for<Missing>([
  { missing: 'Chromium', env: { VARNELO_CHROMIUM: '/nonexistent/chromium' }, reason: 'Chromium did not start' },
  { missing: 'a display', env: { DISPLAY: '' }, reason: 'There is no display' },
  { missing: 'a folder that can be written', env: { XDG_CONFIG_HOME: '/dev/null' }, reason: 'It cannot save anything' },
  { missing: 'a folder for temporary files', env: { TMPDIR: '/dev/null' }, reason: 'save anything in /dev/null' },
])('without $missing the Studio says so, and ends', async ({ env, reason }, { computer }) => {
  const dialogs = answerFileDialogs(computer);
  // The case's own variables come last, so they win over those of the dialogs.
  const studio = computer.start({ env: { ...dialogs.env, ...env } });
  expect(await studio.ended).toBe(1);
  expect(studio.output()).toContain(reason);
  // The reason must be shown in a dialog as well, since whoever starts the Studio from a menu does
  // not see its output.
  await eventually(() => dialogs.shown().includes(reason));
  await eventually(() => computer.processes().length === 0);
});

test('a start while the Studio ends opens it again', async ({ computer }) => {
  const first = computer.start();
  await placeOf(computer);
  first.host.kill('SIGTERM');
  // Started without waiting for the first to end, so that the two overlap.
  const second = computer.start();
  expect(await first.ended).toBe(0);
  await placeOf(computer);
  // The second one is still running: it has opened a window of its own instead of handing over to
  // the Studio that was ending.
  expect(second.host.exitCode).toBeNull();
});

test('a profile that another computer seems to use is opened only after a confirmation', async ({ computer }) => {
  const dialogs = answerFileDialogs(computer);
  const mark = join(computer.profile, 'Browser', 'SingletonLock');
  mkdirSync(dirname(mark), { recursive: true });
  // Chromium marks a profile in use with a link whose target is host and process id, here
  // laptop.home and 4711. The target need not exist.
  symlinkSync('laptop.home-4711', mark);
  expect(await computer.start({ env: dialogs.env }).ended).toBe(0);
  expect(dialogs.shown()).toContain('laptop.home');
  // Without a confirmation the foreign mark must stay as it was.
  expect(readlinkSync(mark)).toBe('laptop.home-4711');

  dialogs.choose('yes');
  computer.start({ env: dialogs.env });
  await placeOf(computer);
});

test('keys and wheel of the browser open, reload and zoom nothing', async ({ computer }) => {
  const page = await computer.start().page();
  await placeOf(computer);
  // The title is the mark of this very page: a reload would lose it, and so the check of the
  // window's title would fail.
  await page.evaluate(() => {
    document.title = 'VarNelo untouched';
  });
  computer.display.run('xdotool', 'mousemove', '900', '500', 'keydown', 'ctrl', 'click', '4', 'keyup', 'ctrl');
  for (const key of ['ctrl+n', 'ctrl+shift+n', 'ctrl+t', 'ctrl+h', 'ctrl+j', 'ctrl+u', 'F1', 'F5', 'ctrl+r', 'F12'])
    computer.display.run('xdotool', 'key', key);
  // These layouts have plus and minus on other keys than a US keyboard.
  for (const layout of ['de', 'se', 'us(dvorak)']) {
    computer.display.run('setxkbmap', layout);
    // One step in and two steps out, so that a zoom that works does not cancel itself and shows in
    // devicePixelRatio.
    computer.display.run('xdotool', 'key', 'ctrl+plus', 'ctrl+minus', 'ctrl+minus');
  }
  await page.waitForTimeout(1000);
  const windows = computer.windows();
  expect(windows).toHaveLength(1);
  expect(windows[0]?.title).toContain('VarNelo untouched');
  expect(await page.evaluate(() => devicePixelRatio)).toBe(1);
});
