/*
 * Kills the pages of a running broadcast twice and checks the levels on the master each time, once
 * with "Talk" held down and once during a solo. The number given to each microphone is also the
 * key under which its level is expected, so the two inputs are judged apart. The steps build on
 * each other: the page that returns after the first loss begins the solo, and the page after the
 * second loss inherits it.
 */
import { addRtmpServer, airClock, goVero } from './harness/broadcast';
import { test } from './harness/enter';
import { createGuestLink, letIn } from './harness/guests';
import { runtimeOf } from './harness/program';
import { SMALL_PICTURE } from './harness/signedIn';
import { addAudioInput, expectMaster, press, SILENT, soundAlert, switchToMusicMode } from './harness/sound';
import { eventually, PAGES } from './harness/studio';

const [MIC, PIANO] = [300, 1000];

test('a page that dies during "Talk" leaves the microphone on air; one that dies during a solo opens none', {
  timeout: 300_000,
}, async ({ enter }) => {
  const { page, service, studio, computer } = await enter({
    production: SMALL_PICTURE,
    microphones: { Desk: MIC, Piano: PIANO },
  });
  await switchToMusicMode(page);
  await addAudioInput(page, 'Piano');
  await press(page, 'Unmute Mic');
  await page.getByRole('slider', { name: 'Mic gain' }).fill('60');
  const runtime = await runtimeOf(page);
  const [ada] = await letIn(runtime, service, await createGuestLink(runtime, 1), [{ name: 'Ada' }]);
  // She waits backstage, out of the picture.
  await runtime.evaluate(({ actions }, id) => actions.toggleRemoteSource(`remote:production:${id}`), ada?.id);
  const hall = await addRtmpServer(page, computer, 'Hall');
  let receiver = await hall.listen();
  await goVero(page);
  // `receiver` is replaced on each call, so that the second loss waits for the receiver of the
  // current broadcast and not for one that has long exited. The new one must listen before the
  // returning page is expected on air.
  const losePage = async () => {
    computer.signal(PAGES);
    await eventually(() => receiver.process.exitCode !== null);
    receiver = await hall.listen();
    const next = await studio.page();
    await airClock(next).waitFor({ timeout: 60_000 });
    return next;
  };
  const [mic, piano] = [-12, -10];
  await expectMaster(page, { [MIC]: mic, [PIANO]: piano });
  await page.getByRole('button', { name: 'Hold to talk to Backstage' }).hover();
  // The button is never released, so the pages die while "Talk" still mutes Mic.
  await page.mouse.down();
  await soundAlert(page, '“Piano” is still heard.').waitFor();
  await expectMaster(page, { [MIC]: SILENT, [PIANO]: piano });

  const second = await losePage();
  await expectMaster(second, { [MIC]: mic, [PIANO]: piano });
  await press(second, 'Solo Piano');
  await expectMaster(second, { [MIC]: SILENT, [PIANO]: piano });

  const third = await losePage();
  await third.getByText('Solo is over. Mic is muted').waitFor();
  await expectMaster(third, { [MIC]: SILENT, [PIANO]: piano });
  await press(third, 'Unmute Mic');
  await expectMaster(third, { [MIC]: mic, [PIANO]: piano });
});
