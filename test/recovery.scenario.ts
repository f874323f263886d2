/*
 * Disturbs a running Studio and checks how it recovers or ends. Each test first waits in ready
 * until the logo shows, because a fault during the start is a different case. After that the log,
 * the process list and the open windows tell what happened, since much of the recovery takes place
 * outside the page.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect } from 'vitest';
import { BROWSER, eventually, PAGES, type Studio, test } from './harness/studio';

/**
 * Asks for the page anew on each call, so that after a crash it does not hold on to the page that
 * is gone.
 */
const ready = async (studio: Studio) => {
  const page = await studio.page();
  await page.getByRole('img', { name: 'VarNelo Studio' }).waitFor();
  return page;
};

test('a page that stops is loaded again three times within a minute, then replaced by one that says so', async ({
  computer,
}) => {
  const studio = computer.start();
  await ready(studio);
  // A page that stops before its window is shown counts as never started, which is another case.
  await eventually(computer.windows, ({ length }) => length === 1);
  for (const attempt of [1, 2, 3]) {
    computer.signal(PAGES);
    await eventually(() => computer.log().includes(`(attempt ${attempt} of 3)`));
    // The log line alone does not prove that a new page process runs. A signal sent before there
    // is one would hit nothing, and the next attempt would not be logged.
    await eventually(() => computer.processes().some(({ command }) => PAGES.test(command)));
    await ready(studio);
    await sleep(200);
  }
  computer.signal(PAGES);
  const page = await studio.page();
  await page.getByRole('heading', { name: 'Studio needs to reload' }).waitFor();
  await page.getByRole('link', { name: 'Reload Studio' }).click();
  await page.getByRole('img', { name: 'VarNelo Studio' }).waitFor();
});

test('a page that loads itself again and never gets ready does not keep its window open', async ({ computer }) => {
  const studio = computer.start();
  const page = await ready(studio);
  await eventually(computer.windows, ({ length }) => length === 1);
  await page.route('**/assets/*.js', (route) => route.abort());
  // The scripts are blocked only from here on, so the page loads but its code does not run. The
  // wait for the event begins before the reload, or the event could be missed.
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
  computer.display.run('wmctrl', '-c', 'VarNelo');
  expect(await studio.ended).toBe(0);
});

test('a browser that dies is started again and shows the Studio', async ({ computer }) => {
  const studio = computer.start();
  await ready(studio);
  computer.signal(BROWSER);
  await eventually(() => computer.log().includes('(attempt 1 of 3)'));
  await ready(studio);
  await eventually(() => computer.windows().length === 1);
});

test('a killed host leaves nothing behind, and the next start works', async ({ computer }) => {
  const studio = computer.start();
  await ready(studio);
  studio.host.kill('SIGKILL');
  // Started without waiting for the killed host to end, so it meets whatever that one left behind.
  const next = computer.start();
  await ready(next);
  next.host.kill('SIGTERM');
  expect(await next.ended).toBe(0);
  await eventually(() => computer.processes().length === 0);
});

test('quitting takes at most 8 seconds, even if the browser hangs', async ({ computer }) => {
  const studio = computer.start();
  await ready(studio);
  // A stopped process cannot answer or react to a request to quit, so the host has to finish
  // without its help.
  computer.signal(/ --(app|type)=/, 'SIGSTOP');
  const asked = performance.now();
  studio.host.kill('SIGTERM');
  expect(await studio.ended).toBe(0);
  expect(performance.now() - asked).toBeLessThan(8000);
  await eventually(() => computer.processes().length === 0);
});
