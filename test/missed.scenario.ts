/*
 * Lets one of three microphones sound at a time during a recording, and expects a notice with the
 * reason why it is not heard: a muted input, muted Vero audio or a closed fader. The reasons are
 * set up and removed in turn, since one that is left over could hide the next.
 */
import { test } from './harness/enter';
import { startRecording } from './harness/recording';
import { SMALL_PICTURE } from './harness/signedIn';
import { addAudioInput, press, soundAlert, strip, switchToMusicMode } from './harness/sound';

test('while the show is recorded, the operator reads which input is not heard, and which key helps', async ({
  enter,
}) => {
  const { page, sound } = await enter({
    production: SMALL_PICTURE,
    microphones: { Desk: 300, 'USB Audio': 1000, Hall: 1700 },
  });
  // Mutes in the sound server, not in the Studio, so the strips keep their own state while just
  // one microphone has a signal. The server's name for "USB Audio" is USB_Audio.
  const play = (playing: string) => {
    for (const name of ['Desk', 'USB Audio', 'Hall'])
      sound.pactl('set-source-mute', name.replace(' ', '_'), name === playing ? '0' : '1');
  };
  await switchToMusicMode(page);
  for (const name of ['USB Audio', 'Hall']) await addAudioInput(page, name);
  play('Desk');
  await press(page, 'Mute USB Audio');
  await startRecording(page);
  const notice = page.locator('.notices');
  const reads = (text: string) => notice.getByText(text, { exact: true }).waitFor({ timeout: 20_000 });

  // This one stays: the operator wants it so.
  await reads("You're muted");
  play('USB Audio');
  await reads('“USB Audio” is muted');
  await notice.getByRole('button', { name: 'Unmute', exact: true }).click();
  // The button in the notice must really unmute the input, which the strip confirms.
  await strip(page, 'USB Audio').getByText('Off air').waitFor({ state: 'detached' });

  // A closed session: one "Close" is enough for everybody who speaks.
  await page.getByRole('button', { name: 'Mute Vero audio' }).click();
  await reads('Vero audio is muted');
  const closed = page.locator('.notice', { hasText: 'Vero audio is muted' });
  await closed.getByRole('button', { name: 'Dismiss notification' }).click();
  await notice.getByText('Vero audio is muted').waitFor({ state: 'detached' });
  play('Hall');
  // This alert shows that Hall has been noticed as unheard. Counting the notices earlier would
  // prove nothing, as one could still come.
  await soundAlert(page, 'Vero audio is muted.').waitFor();
  if (await notice.getByText('Vero audio is muted').count()) throw new Error('The closed notice has come back.');
  await page.getByRole('button', { name: 'Unmute Vero audio' }).click();

  // Vero audio is on again by now, so the fader is the one reason left.
  await page.getByRole('slider', { name: 'Hall gain' }).fill('0');
  await reads('The fader of “Hall” is at the bottom');
});
