import { expect } from 'vitest';
import { addRtmpServer, airClock, destinationChips, goVero, pressEndVero } from './harness/broadcast';
import { test } from './harness/enter';
import { createGuestLink, letIn } from './harness/guests';
import { freePort, startDestination } from './harness/media/server';
import { runtimeOf, take, watchProgram } from './harness/program';
import { reload, SMALL_PICTURE } from './harness/signedIn';
import { eventually } from './harness/studio';

test('a show to a platform and to an own server', async ({ enter }) => {
  const port = await freePort();
  const { page, service, computer } = await enter(
    { production: SMALL_PICTURE, plain: 'all' },
    { rtmpAddress: `rtmp://127.0.0.1:${port}/live` },
  );
  const hall = await addRtmpServer(page, computer, 'Hall');
  await page.locator('.destinations__manage').click();
  await page.getByRole('button', { name: 'Manage YouTube' }).click();
  await page.getByRole('button', { name: 'Add: Harbour Radio Extra' }).click();
  await page.getByRole('button', { name: 'Close Destinations' }).click();
  const platform = await startDestination(port, `${computer.home}/platform.flv`);
  const server = await hall.listen();
  await goVero(page);
  await server.arrives();
  await eventually(
    () => destinationChips(page),
    (chips) => chips.includes('Vero'),
  );
  expect(await service.requests('webrtc/owner-ingest')).toHaveLength(1);
  expect(platform.process.exitCode).toBeNull();
  await pressEndVero(page);
  await airClock(page).waitFor({ state: 'detached', timeout: 60_000 });
});

test('a guest on Vero, who is muted, is still there after a crash of the page, and comes back as somebody new', async ({
  enter,
}) => {
  const { page, service } = await enter({ plain: 'all' });
  let runtime = await runtimeOf(page);
  const link = await createGuestLink(runtime, 2);
  const [ada] = await letIn(runtime, service, link, [{ name: 'Ada', color: '#f0f0f0' }]);
  if (!ada) throw new Error('Nobody has come.');
  const shown = () =>
    runtime.evaluate(({ store }) => store.getState().remoteSources.flatMap((one) => (one.visible ? one.relayId : [])));
  const { x, y, w, h } = await eventually(() =>
    runtime.evaluate(({ store }) => store.getState().remoteSources.find(({ videoWidth }) => videoWidth)),
  );
  await take(page);
  const program = await watchProgram(page, { tile: [x + w - 12, y + h / 2] });
  const isSeen = ({ tile }: { tile: number[] }) => Math.min(...tile) > 150;
  await program.until(isSeen);
  await eventually(ada.state, ({ tallyState }) => tallyState === 'program', 20_000);

  // Her Studio sends anew after this, and the last picture stays until then.
  const countReplaced = () =>
    runtime.evaluate(({ logs }) => logs.lines.getState().filter(({ text }) => text.includes('replacing')).length);
  const before = await countReplaced();
  await runtime.evaluate(
    ({ actions }, id) => actions.setRemoteContributionAudioMuted(`production:${id}`, true),
    ada.id,
  );
  await page.waitForTimeout(20_000);
  expect((await program.until(isSeen)).filter((frame) => !isSeen(frame))).toEqual([]);
  expect((await countReplaced()) - before).toBeLessThanOrEqual(1);

  await reload(page);
  runtime = await runtimeOf(page);
  const isReceived = (id: string) =>
    eventually(
      () =>
        runtime.evaluate(
          ({ store }, wanted) =>
            store.getState().relays.some((one) => one.id === wanted && one.subscribeStatus === 'connected'),
          `production:${id}`,
        ),
      Boolean,
      40_000,
    );
  await isReceived(ada.id);
  expect(await shown()).toEqual([`production:${ada.id}`]);

  await ada.vanish();
  const [back] = await letIn(runtime, service, link, [{ name: 'Ada', color: '#f0f0f0' }]);
  expect(back?.id).not.toBe(ada.id);
  await eventually(shown, (ids) => ids.join() === `production:${back?.id}`);
});
