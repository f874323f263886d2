/*
 * Follows one desk through two runs of the Studio on the same computer. The first run chooses a
 * microphone, options and a fullscreen window on the right display. Microphone and display are
 * then unplugged while nothing runs, and the second run has to manage without them and take both
 * back once they return. The steps build on each other, so their order matters.
 */
import { expect } from 'vitest';
import { test } from './harness/onTwoDisplays';
import { runtimeOf } from './harness/program';
import { startSignedIn } from './harness/signedIn';
import { press, soundAlert } from './harness/sound';
import { type Computer, eventually } from './harness/studio';
import { openStudioWindow } from './harness/windows';

const VERO = 'VarNelo Vero Monitor';
const SECOND = { x: 1920, width: 1920 };
/**
 * Undefined while no window has this title, which is why the checks below use optional access.
 */
const monitorOf = (computer: Computer) => computer.windows().find(({ title }) => title === VERO);

test('the desk is as it was left. It says which microphone is missing, and takes it and the display again', async ({
  computer,
  display,
}) => {
  await computer.startKeyring();
  const sound = await computer.startSound();
  sound.addMicrophone('Webcam', { hertz: 1000 });
  const desk = sound.addMicrophone('Desk');
  const { studio, page, service } = await startSignedIn(computer);
  await (await runtimeOf(page)).evaluate(async ({ store, actions, studioWindows }) => {
    const { microphones } = store.getState();
    await actions.setSelectedMicrophoneId(microphones.find(({ label }) => label === 'Desk')?.deviceId ?? '');
    actions.setVeroSyncTransition('cut');
    actions.setFadeSeconds(1.5);
    actions.updateScreenShareOptions({ sound: false });
    actions.setVeroSync(true);
    const displayId = studioWindows.registry.getState().displays[1]?.id ?? '';
    await actions.openStudioWindow('program', { displayId, mode: 'fullscreen' });
  });
  // An x of 1920 means that the window has reached the right display.
  await eventually(() => monitorOf(computer)?.x === SECOND.x);
  await page.waitForTimeout(1000);
  studio.host.kill('SIGTERM');
  // The second run uses the same home folder, so the first has to be gone before it starts.
  await studio.ended;
  desk.unplug();
  display.unplug();

  const again = await computer.start({ env: service.studioEnvironment }).page();
  await again.locator('.cover').waitFor({ state: 'detached' });
  const runtime = await runtimeOf(again);
  const state = await runtime.evaluate(({ store }) => store.getState());
  // Three settings return as they were set. The fourth, veroSync, was switched on above and is
  // expected to be off after a new start.
  expect(state).toMatchObject({
    veroSyncTransition: 'cut',
    fadeSeconds: 1.5,
    screenShareSound: false,
    veroSync: false,
  });
  const missing = soundAlert(again, '“Webcam” is used, not “Desk”.');
  await missing.waitFor();
  await openStudioWindow(again, 'program');
  // With the right display gone, the window still opens, but narrower than a whole display.
  await eventually(
    () => monitorOf(computer),
    (window) => window !== undefined && window.width < SECOND.width,
  );

  // The microphone is live when the chosen one returns, so the Studio has to ask instead of
  // changing it at once.
  await press(again, 'Unmute Mic');
  desk.plugIn();
  // Beside "Audio", and in the corner, where it does not cover the key.
  const asks = again
    .locator(':is(.mixer-alert, .notices)')
    .getByText('“Webcam” is used, not “Desk”. Mute the Mic to change.');
  // The two are one text in the mixer and one among the notices.
  await eventually(
    () => asks.count(),
    (count) => count === 2,
  );
  // Muting is what the text asked for, and the alert about the missing microphone goes away after
  // it.
  await press(again, 'Mute Mic');
  await eventually(
    () => missing.count(),
    (count) => count === 0,
  );
  display.plugIn();
  // Nothing here moves the window. It has to return to x 1920 and fill the width of 1920 by
  // itself.
  await eventually(
    () => monitorOf(computer),
    (window) => window?.x === SECOND.x && window.width === SECOND.width,
  );
});
