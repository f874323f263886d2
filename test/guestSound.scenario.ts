/*
 * Puts two guests with different tones on stage and listens to what each of them receives. Each
 * must hear the other's tone and not their own, first in normal conditions, then after the media
 * server was down, and again after the studio page was reloaded. The same check serves all three
 * times.
 */
import { expect } from 'vitest';
import { test } from './harness/enter';
import { createGuestLink, decodeSound, letIn } from './harness/guests';
import { runtimeOf, take } from './harness/program';
import { reload } from './harness/signedIn';
import { toneDb } from './harness/sound';
import { RECORDED_RATE } from './harness/soundServer';
import { eventually } from './harness/studio';

test('guests hear each other and never themselves, even after the media server and the page have failed', async ({
  enter,
}) => {
  const { page, service } = await enter();
  const runtime = await runtimeOf(page);
  const link = await createGuestLink(runtime, 2);
  const [ada, ben] = await letIn(runtime, service, link, [
    { name: 'Ada', toneHz: 500 },
    { name: 'Ben', toneHz: 1500 },
  ]);
  if (!ada || !ben) throw new Error('Nobody has come.');
  for (const name of ['Ada', 'Ben']) {
    await page.getByRole('button', { name: `${name}, Backstage. Move or route` }).press('Enter');
    await page.getByRole('menuitem', { name: 'Move to On stage' }).press('Enter');
    // The focus is expected to follow the guest to the new place, so the focused button must carry
    // the new label.
    const focused = page.locator(':focus');
    await eventually(async () => (await focused.getAttribute('aria-label')) === `${name}, On stage. Move or route`);
  }
  await take(page);

  const hearEachOther = async () => {
    for (const guest of [ada, ben]) await eventually(guest.state, ({ hears, sees }) => hears && sees, 30_000);
    const hears = async (guest: typeof ada, other: number, own: number) => {
      // Only the end of the recording is judged, so sound from before a failure cannot count as
      // recovery.
      const heard = (await decodeSound(await guest.recording())).slice(-RECORDED_RATE);
      // Ada sends 500 Hz, so she must receive 1500 Hz above -30 dB and her own tone below -45 dB.
      return toneDb(heard, other) > -30 && toneDb(heard, own) < -45;
    };
    await eventually(async () => (await hears(ada, 1500, 500)) && (await hears(ben, 500, 1500)));
  };
  await hearEachOther();

  await service.setMediaDown(true);
  // The loss must be noticed first. Otherwise the next check could pass on the connection from
  // before the failure.
  await eventually(ada.state, ({ hears }) => !hears);
  await service.setMediaDown(false);
  await hearEachOther();

  await reload(page);
  await hearEachOther();
  expect(await ada.state()).toMatchObject({ tallyState: 'preview', admissionStatus: 'approved' });
});
