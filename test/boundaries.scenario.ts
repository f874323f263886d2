/*
 * Checks the borders of the running Studio from both sides. From outside, plain requests and
 * sockets try its local server with wrong hosts, origins and paths. From inside, the page plays a
 * local film, reads its pixels, and tries to navigate away and to open a window. Each test starts
 * a Studio of its own.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { expect } from 'vitest';
import { WebSocket } from 'ws';
import { type Computer, test } from './harness/studio';

const serverPort = (computer: Computer): number => {
  const commands = computer.processes().map(({ command }) => command);
  // The port is found in the rule by which the browser maps *.localhost to the local server.
  // Without such a process the result is NaN, so the Studio has to be running first.
  return Number(commands.join('\n').match(/MAP \*\.localhost:80 127\.0\.0\.1:(\d+)/)?.[1]);
};
const statusOf = (port: number, path: string, headers: Record<string, string>): Promise<number | undefined> =>
  new Promise((resolve, reject) => {
    // Connects to the address directly and sends the Host header as given, so that the two can
    // differ.
    request({ port, host: '127.0.0.1', path, headers }, (response) => {
      // The body is not needed, but it has to be read for the response to finish.
      response.resume();
      resolve(response.statusCode);
    })
      .on('error', reject)
      .end();
  });
const opens = (address: string, headers: Record<string, string>): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = new WebSocket(address, { headers });
    socket.on('open', () => resolve(true));
    // A refused handshake arrives as an error, which is an answer here and not a failure of the
    // test.
    socket.on('error', () => resolve(false));
  });

test('no other program and no web page reaches the bridge or local media', async ({ computer }) => {
  const page = await computer.start().page();
  await page.waitForFunction(() => 'varnelo' in window);
  const port = serverPort(computer);
  const host = 'studio.localhost';
  const origin = `http://${host}`;
  // Shows that the server answers the right host, so the refusals below come from the changed
  // header. Even the right name is refused when a port follows it.
  expect(await statusOf(port, '/', { host })).toBe(200);
  expect(await statusOf(port, '/', { host: `127.0.0.1:${port}` })).toBe(403);
  expect(await statusOf(port, '/', { host: `${host}:${port}` })).toBe(403);
  expect(await statusOf(port, '/', { host, origin: 'https://evil.example' })).toBe(403);

  const clip = join(computer.home, 'clip.mp4');
  writeFileSync(clip, 'film');
  const mediaPath = await page.evaluate(() => (window as { varneloLocalMediaPath?: string }).varneloLocalMediaPath);
  // Both requests name the same existing file. Only the part before it differs, so the 404 is due
  // to the guessed path.
  expect(await statusOf(port, `${mediaPath}${encodeURIComponent(clip)}`, { host })).toBe(200);
  expect(await statusOf(port, `/media/guess/${encodeURIComponent(clip)}`, { host })).toBe(404);

  // Host and origin are right here, which leaves the guessed path as the reason for the refusal.
  expect(await opens(`ws://127.0.0.1:${port}/socket/guess`, { host, origin })).toBe(false);
  expect(await opens(`ws://127.0.0.1:${port}/socket/`, { host, origin: 'https://evil.example' })).toBe(false);
});

test('a long film from the disk jumps anywhere at once, and a canvas can read its picture', async ({ computer }) => {
  // The space and the umlaut check that the path survives being encoded in an address.
  const film = join(computer.home, 'film ü.mp4');
  const picture = ['-f', 'lavfi', '-i', 'color=red:size=640x360:rate=10:duration=600'];
  const sound = ['-f', 'lavfi', '-i', 'sine=duration=600'];
  execFileSync('ffmpeg', [
    '-v',
    'error',
    ...picture,
    ...sound,
    '-c:v',
    'libx264',
    '-preset',
    'ultrafast',
    '-shortest',
    film,
  ]);
  const page = await computer.start().page();
  await page.waitForFunction(() => 'varnelo' in window);

  const seen = await page.evaluate(async (path) => {
    const video = document.createElement('video');
    const { varneloLocalMediaPath } = window as { varneloLocalMediaPath?: string };
    video.src = `${varneloLocalMediaPath}${encodeURIComponent(path)}`;
    await video.play();
    const asked = performance.now();
    video.currentTime = 540;
    // The event is sent later and not during the assignment above, so listening now is early
    // enough.
    await new Promise((resolve) => video.addEventListener('seeked', resolve, { once: true }));
    const jumpedAfterMs = performance.now() - asked;
    const context = document.createElement('canvas').getContext('2d');
    context?.drawImage(video, 0, 0);
    // The browser throws here if the video's origin does not let the page read its pixels.
    return { jumpedAfterMs, time: video.currentTime, pixel: [...(context?.getImageData(9, 9, 1, 1).data ?? [])] };
  }, film);
  expect(seen.time).toBeGreaterThanOrEqual(540);
  expect(seen.jumpedAfterMs).toBeLessThan(5000);
  // The film is plain red, but encoding shifts colours slightly, so the test asks for much red and
  // little green instead of exact values.
  expect(seen.pixel[0]).toBeGreaterThan(200);
  expect(seen.pixel[1]).toBeLessThan(50);
});

test('a page cannot leave the Studio, and its links open outside', async ({ computer }) => {
  const page = await computer.start().page();
  // An attempt to leave ends a page that is still loading.
  await page.getByLabel('Email').waitFor();
  await page.evaluate(() => {
    location.href = 'http://studio.localhost/varnelo-wordmark.svg';
  });
  // Gives a navigation time to happen; without the pause, the address would be unchanged in any
  // case.
  await page.waitForTimeout(500);
  expect(page.url()).toBe('http://studio.localhost/');
  expect(await page.evaluate(() => window.open('https://varnelo.example/'))).toBeNull();
  await expect.poll(computer.windows, { timeout: 20_000 }).toHaveLength(1);
});
