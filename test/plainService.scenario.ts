import { expect } from 'vitest';
import { addRtmpServer, airClock, destinationChips, goVero, pressEndVero } from './harness/broadcast';
import { test } from './harness/enter';
import { freePort, startDestination } from './harness/media/server';
import { SMALL_PICTURE } from './harness/signedIn';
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
