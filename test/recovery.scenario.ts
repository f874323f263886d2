import { setTimeout as sleep } from 'node:timers/promises';
import { expect } from 'vitest';
import { type Computer, eventually, type Studio, test } from './harness/studio';

const withCommand = (computer: Computer, part: string) =>
  computer.processes().filter(({ command }) => command.includes(part));
const kill = (processes: { id: number }[], signal: NodeJS.Signals = 'SIGKILL') => {
  for (const { id } of processes) process.kill(id, signal);
};
const ready = async (studio: Studio) => {
  const page = await studio.page();
  await page.getByRole('img', { name: 'VarNelo Studio' }).waitFor();
  return page;
};

test('a page that stops is loaded again three times within a minute, then gives way', async ({ computer }) => {
  const studio = computer.start();
  await ready(studio);
  // A page that stops before its window is shown has never started, which is another story.
  await eventually(computer.windows, ({ length }) => length === 1);
  for (const [attempt, delay] of [400, 1500, 4000].entries()) {
    kill(withCommand(computer, '--type=renderer'));
    await eventually(() => computer.log().includes(`(attempt ${attempt + 1} of 3)`));
    const stoppedAt = performance.now();
    await eventually(() => withCommand(computer, '--type=renderer').length > 0);
    expect(performance.now() - stoppedAt).toBeGreaterThan(delay - 200);
    await ready(studio);
    await sleep(200);
  }
  kill(withCommand(computer, '--type=renderer'));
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
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
  computer.display.run('wmctrl', '-c', 'VarNelo');
  expect(await studio.ended).toBe(0);
});

test('a browser that dies is started again and shows the Studio', async ({ computer }) => {
  const studio = computer.start();
  await ready(studio);
  kill(withCommand(computer, '--remote-debugging-pipe').filter(({ command }) => !command.includes('--type=')));
  await eventually(() => computer.log().includes('(attempt 1 of 3)'));
  await ready(studio);
  await eventually(() => computer.windows().length === 1);
});

test('a killed host leaves nothing behind, and the next start works', async ({ computer }) => {
  const studio = computer.start();
  await ready(studio);
  studio.host.kill('SIGKILL');
  const next = computer.start();
  await ready(next);
  next.host.kill('SIGTERM');
  expect(await next.ended).toBe(0);
  await eventually(() => computer.processes().length === 0, Boolean, 2000);
});

test('a quit ends within 8 seconds though the browser hangs', async ({ computer }) => {
  const studio = computer.start();
  await ready(studio);
  kill(withCommand(computer, 'chromium/chromium'), 'SIGSTOP');
  const asked = performance.now();
  studio.host.kill('SIGTERM');
  expect(await studio.ended).toBe(0);
  expect(performance.now() - asked).toBeLessThan(8000);
  await eventually(() => computer.processes().length === 0, Boolean, 1000);
});
