/*
 * Takes one guest through a whole broadcast and compares three views of her: the pixels of the
 * program, the studio's store, and what her own side reports. Faults are set in the service and in
 * her network one after another, and each is cleared before the next begins. Later steps cover the
 * Talk key, muting with a service that refuses, and her removal. One program watcher runs from the
 * first TAKE to the end, so gaps in the picture are noticed.
 */
import { expect } from 'vitest';
import { test } from './harness/enter';
import { createGuestLink, letIn } from './harness/guests';
import { runtimeOf, take, watchProgram } from './harness/program';
import { eventually } from './harness/studio';

test('a guest goes to Vero like a camera, is muted once the service agrees, and leaves with the last layer', {
  tags: ['main'],
}, async ({ enter }) => {
  const { page, service } = await enter();
  const runtime = await runtimeOf(page);
  const link = await createGuestLink(runtime, 2);
  const [ada] = await letIn(runtime, service, link, [{ name: 'Ada' }]);
  if (!ada) throw new Error('Nobody has come.');
  await eventually(ada.state, ({ tallyState }) => tallyState === 'preview');
  // The size is 0 or absent until video has arrived. Waiting for it ensures that the box belongs
  // to a guest who can be seen.
  const { x, y, w, h } = await eventually(() =>
    runtime.evaluate(({ store }) => store.getState().remoteSources.find(({ videoWidth }) => videoWidth)),
  );
  await take(page);
  // The edge point lies 12 inside the right border of her box, at half its height, and the other
  // one 12 beyond it. A box from 100 to 500 gives 488 and 512.
  const program = await watchProgram(page, { edge: [x + w - 12, y + h / 2], outside: [x + w + 12, y + h / 2] });
  // One bright channel is enough, so a strongly colored picture counts as much as a white one.
  const isPicture = ({ edge: [red, green, blue] }: { edge: number[] }) =>
    Math.max(red ?? 0, green ?? 0, blue ?? 0) > 90;
  await program.until((frame) => isPicture(frame));
  await eventually(ada.state, ({ tallyState }) => tallyState === 'program');

  // The service no longer hears from the guests, but their picture and sound still arrive.
  const countAbsent = () => runtime.evaluate(({ store }) => store.getState().absentGuests.length);
  // The service stops answering her reports and soon lists her as disconnected, although her media
  // still flow.
  await service.hang({ path: 'productions/contributions', times: 100 });
  const isLost = () =>
    runtime.evaluate(async ({ store }) => {
      const productionId = store.getState().remoteProduction?.id ?? '';
      const listed = await window.varnelo?.production?.listContributions?.({ productionId });
      return listed?.ok === true && listed.contributions[0]?.status === 'disconnected';
    });
  await eventually(isLost);
  await runtime.evaluate(({ actions }) => actions.refreshMediaRelays());
  // The studio has just asked the service, which calls her disconnected. She must not be counted
  // as absent while her picture arrives.
  expect(await countAbsent()).toBe(0);
  await service.clearFaults();

  // Her network drops: the audience still sees her, and she is back without a gap.
  await ada.vanish();
  await eventually(countAbsent, (absent) => absent === 1, 20_000);
  expect(await page.getByText('Waiting for remote video').count()).toBe(0);
  await ada.comeBack();
  await eventually(countAbsent, (absent) => absent === 0);
  const isReceived = () =>
    runtime.evaluate(({ store }) => store.getState().relays.some((relay) => relay.subscribeStatus === 'connected'));
  await eventually(isReceived);
  const meanwhile = await program.until((frame) => isPicture(frame));
  // The frames gathered during the outage are judged here, and a single dark one among them fails
  // the test.
  expect(meanwhile.filter((frame) => !isPicture(frame))).toEqual([]);

  // The tile with the name is dark.
  await ada.change({ hasCamera: false });
  // The tile is darker than a picture, but not empty: a brightest channel of 30 passes, while 5
  // would mean that nothing is drawn.
  await program.until((frame) => !isPicture(frame) && Math.max(...frame.edge) > 8);
  await ada.change({ hasCamera: true });
  await program.until((frame) => isPicture(frame));

  // Anything that interrupts Talk gives the microphone back to the broadcast.
  const isOnAir = () =>
    runtime.evaluate(({ sound }) => sound.hearing.getState().channels.Mic?.sends.includes('master'));
  await page.getByRole('button', { name: 'Hold to talk to Backstage' }).hover();
  await page.mouse.down();
  await eventually(isOnAir, (isIt) => isIt === false);
  // The mouse button is still down here, so it is the lost focus, not a release, that must end
  // Talk. The button is let go only after the microphone is back.
  await page.evaluate(() => window.dispatchEvent(new Event('blur')));
  await eventually(isOnAir, (isIt) => isIt === true);
  await page.mouse.up();

  await page.getByRole('button', { name: 'Guest room' }).first().click();
  const card = page.getByRole('article', { name: 'Ada' });
  // She has muted herself. The operator cannot open her microphone, and does not mute her as well.
  await ada.change({ hasMicrophone: false });
  // Her microphone is closed by herself, so this click must not change the operator's own mute,
  // which the check below finds still off.
  await card.getByRole('button', { name: 'Restore audio for Ada' }).click();
  await ada.change({ hasMicrophone: true });
  await card.getByRole('button', { name: 'Mute audio for Ada' }).waitFor();
  expect((await ada.state()).controls).toMatchObject({ audioMuted: false });
  // The next change is answered with an error. The card must show the reason, and her side must
  // not be told that she is muted.
  await service.refuse({ method: 'PATCH', path: 'productions' }, { status: 500, message: 'Not now.' });
  await card.getByRole('button', { name: 'Mute audio for Ada' }).click();
  await card.getByRole('alert').getByText('Not now.').waitFor();
  expect((await ada.state()).controls).toMatchObject({ audioMuted: false });
  // Here they are muted all the same.
  await card.getByRole('button', { name: 'Restore audio for Ada' }).click();
  await card.getByRole('button', { name: 'Mute audio for Ada' }).click();
  await eventually(ada.state, ({ controls }) => (controls as { audioMuted: boolean }).audioMuted);
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'More actions for Ada' }).click();
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  const question = page.getByRole('alertdialog', { name: 'Delete source?' });
  await question.getByText('will not let them back in').waitFor();
  await question.getByRole('button', { name: 'Delete' }).click();
  // Deleting the last layer ends her visit as well, so her side must learn of it and not just
  // vanish from the picture.
  await eventually(ada.state, ({ hasEnded }) => hasEnded);
  await program.until(({ edge }) => Math.max(...edge) < 8 || !isPicture({ edge }));
});
