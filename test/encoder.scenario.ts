/*
 * Sends video from an encoder to the studio's RTMP input and follows it into the program. The
 * dialog gives the address, startEncoder sends to it, and watchProgram samples the colors at
 * chosen points, which tell one encoder's picture from another's or from none. The scenarios then
 * stop the encoder, the page or the whole studio, and check that the source keeps its place and
 * whether its key still works. An encoder or studio must have ended before its successor takes
 * over the same address.
 */
import { expect } from 'vitest';
import { addRtmpServer, airClock, goVero } from './harness/broadcast';
import { openRtmpInput, plain, startEncoder } from './harness/encoder';
import { test } from './harness/enter';
import { runtimeOf, take, watchProgram } from './harness/program';
import { eventually, PAGES } from './harness/studio';

test('an encoder is a source like any camera, and survives its own restart and the page', async ({ enter }) => {
  const { page, studio, computer } = await enter();
  const { dialog, address } = await openRtmpInput(page);
  const target = await address();
  const foreign = startEncoder(target, { codec: ['flv'] });
  await dialog.getByText('Set OBS video to H.264/AVC').waitFor();
  // The address must be free again before the next encoder uses it.
  await foreign.stop();
  const first = startEncoder(target);
  await dialog.getByRole('img', { name: 'What the encoder sends' }).waitFor();
  await dialog.getByRole('button', { name: 'Add' }).click();
  await take(page);
  // A source without a video width has no picture yet, so its place is not read before there is
  // one.
  const { x, y, w, h } = await eventually(async () =>
    (await runtimeOf(page)).evaluate(({ store }) =>
      store.getState().remoteSources.find(({ videoWidth }) => videoWidth),
    ),
  );
  // An upright picture is in the same corner of the frame, and as high.
  const uprightWidth = (h * 720) / 1280;
  // Keeps the share of free space on the left. For a source of 320 by 180 at x 640, the upright
  // picture is 101.25 wide and starts at 858.75, still at the right edge. The source must be
  // narrower than the frame, or this divides by zero.
  const uprightLeft = (x * (960 - uprightWidth)) / (960 - w);
  // A point 8 units inside the edge that faces the middle of the frame. The wide picture covers it
  // and the upright one does not, so it tells which of them is on air.
  const farSide = x + w / 2 < 480 ? x + w - 8 : x + 8;
  const points = {
    middle: [uprightLeft + uprightWidth / 2, y + h / 2],
    edge: [farSide, y + h / 2],
  } satisfies Record<string, [number, number]>;
  const program = await watchProgram(page, points);
  await program.until(({ edge: [red] }) => red > 200);
  const hall = await addRtmpServer(page, computer, 'Hall');
  const reception = await hall.listen();
  await goVero(page);

  // It returns in portrait. Until then, the audience sees its last picture.
  await first.stop();
  const second = startEncoder(target, { picture: plain('lime', '720x1280') });
  const meanwhile = await program.until(({ middle: [, green], edge }) => green > 200 && Math.max(...edge) < 30);
  // No sample between the two encoders may be dark in the middle, which proves that the last
  // picture stayed.
  expect(meanwhile.filter(({ middle }) => Math.max(...middle) < 200)).toEqual([]);

  // Refreshing the profile and opening the dialog change nothing on air.
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Refresh profile' }).click();
  const again = await openRtmpInput(page);
  await again.dialog.getByRole('button', { name: 'Added' }).waitFor();
  await again.dialog.getByRole('button', { name: 'Close' }).last().click();

  computer.signal(PAGES);
  // The first reception has to be over before the server can listen again for the returning
  // broadcast.
  await eventually(() => reception.process.exitCode !== null);
  await hall.listen();
  const next = await studio.page();
  await airClock(next).waitFor();
  const after = await watchProgram(next, points);
  await after.until(({ middle: [, green] }) => green > 200);
  // The same encoder as before the page went down, so it never had to reconnect.
  expect(second.isSending()).toBe(true);

  await next.getByRole('button', { name: 'More actions for OBS RTMP 1' }).click();
  await next.getByRole('menuitem', { name: 'Delete' }).click();
  const question = next.getByRole('alertdialog', { name: 'Delete source?' });
  await question.getByText('server and stream key will stop working').waitFor();
  await question.getByRole('button', { name: 'Delete' }).click();
  await second.ended;
  // Lime has far more green than red, so a small difference means that the picture has left the
  // program.
  await after.until(({ middle: [red, green] }) => green - red < 50);
  expect(await startEncoder(target).ended).toContain('This stream key is not valid');
  // The last part of the address is the stream key, which must not show up in either log.
  expect(computer.log() + studio.output()).not.toContain(target.split('/').at(-1));
});

test('the next day, an encoder sends with the same key and has its place in the scene', async ({ enter }) => {
  const { page, service, studio, computer } = await enter();
  const { dialog, address } = await openRtmpInput(page);
  const target = await address();
  await dialog.getByText('For encoders on this computer').waitFor();
  const encoder = startEncoder(target);
  await dialog.getByRole('img', { name: 'What the encoder sends' }).waitFor();
  await dialog.getByRole('button', { name: 'Add' }).click();
  const layers = async (on: typeof page) =>
    (await runtimeOf(on)).evaluate(({ store }) =>
      store.getState().remoteSources.map(({ id, x, y, w, h }) => [id, x, y, w, h]),
    );
  const placed = await eventually(
    async () => layers(page),
    (found) => found.length === 1,
  );
  await service.stopDiffering('fresh');
  studio.host.kill('SIGTERM');
  await studio.ended;
  await encoder.ended;

  const next = await computer.start().page();
  await next.getByRole('button', { name: 'Account menu' }).waitFor();
  // The operator only presses "Start streaming" in the encoder.
  await eventually(async () => {
    const again = startEncoder(target);
    // A refused encoder ends by itself. One that still runs after two seconds counts as accepted,
    // otherwise the next round starts another.
    const isOver = await Promise.race([again.ended.then(() => true), next.waitForTimeout(2000).then(() => false)]);
    return !isOver;
  });
  const [[, x, y, w, h] = []] = placed as [string, number, number, number, number][];
  const program = await watchProgram(next, { middle: [Number(x) + Number(w) / 2, Number(y) + Number(h) / 2] });
  await take(next);
  await program.until(({ middle: [red] }) => red > 200);
  // The id is compared as well, so this is the same source and not a new one in the same place.
  expect(await layers(next)).toEqual(placed);
});

test('a service that shows an input only while it gets one, and has another key the next day', async ({ enter }) => {
  const { page, studio, computer } = await enter({ plain: ['fields', 'input', 'fresh'] });
  const { dialog, address } = await openRtmpInput(page);
  const target = await address();
  // The operator types the key into the encoder.
  await page.waitForTimeout(6000);
  expect(await dialog.innerText()).not.toContain('could not be opened');
  const encoder = startEncoder(target);
  await dialog.getByRole('img', { name: 'What the encoder sends' }).waitFor({ timeout: 10_000 });
  await dialog.getByRole('button', { name: 'Add' }).click();
  studio.host.kill('SIGTERM');
  await studio.ended;
  await encoder.ended;

  const next = await computer.start().page();
  await next.getByText('The RTMP input has a new stream key').waitFor();
  const again = await openRtmpInput(next);
  const replaced = await again.address();
  // The old key is of no use now, so the encoder starts with the new address.
  expect(replaced).not.toBe(target);
  startEncoder(replaced);
  await again.dialog.getByRole('img', { name: 'What the encoder sends' }).waitFor({ timeout: 10_000 });
});
