/*
 * Puts shows on air to local RTMP receivers, then kills the page or lets the account's service
 * refuse, and checks that the audience keeps its show. The page's state is read through its
 * runtime, so a snapshot from before a death can be compared with one from the page that follows.
 * Killing goes through computer.signal(PAGES), and studio.page() then yields the successor. A
 * receiver's process shows by its end that a stream has stopped.
 */
import { readdirSync, readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addRtmpServer, airClock, destinationChips, endVero, goVero, pressGoVero } from './harness/broadcast';
import { addCamera, fakeCameras } from './harness/cameras';
import { makeClip } from './harness/clips';
import { test } from './harness/enter';
import { freePort, startDestination } from './harness/media/server';
import { runtimeOf, take } from './harness/program';
import { SMALL_PICTURE } from './harness/signedIn';
import { addComputerSound, strip } from './harness/sound';
import { addText } from './harness/sources';
import { eventually, PAGES } from './harness/studio';

/** The command lines of all processes, which every user of the computer can read. */
const commandLines = (): string =>
  readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map((id) => {
      // A process can end between the listing and the reading; it then counts as an empty line.
      try {
        return readFileSync(`/proc/${id}/cmdline`, 'utf8');
      } catch {
        return '';
      }
    })
    .join('\n');

/** The show that the audience gets, as the Studio itself knows it. */
const show = async (page: Page) =>
  (await runtimeOf(page)).evaluate(({ store, program, feeds }) => {
    // What is on air is kept apart from the store, which holds the scene that is being edited.
    // That is why sceneId and activeScene can differ.
    const { composition, sceneId } = program.onAir.getState();
    const { channels, activeScene, selectedMicrophoneId, selectedSpeakerId, veroSyncTransition } = store.getState();
    // Cameras and screen shares need a live feed, and the show is whole when all their ids have
    // one. With no such source that holds as well, so a caller should also check how many there
    // are.
    const moving = [...composition.cameraSources, ...composition.screenShares].map(({ id }) => id);
    return {
      sceneId,
      activeScene,
      moving,
      selectedMicrophoneId,
      selectedSpeakerId,
      veroSyncTransition,
      isWhole: moving.every((id) => id in feeds.sources.getState()),
      texts: composition.textSources.map(({ content }) => content),
      sound: Object.entries(channels).map(([name, { muted, gain }]) => [name, muted, gain]),
    };
  });

const SMALL = { size: '320x180' };
const clipsOnAir = async (page: Page) => (await runtimeOf(page)).evaluate(({ media }) => Object.values(media.moment()));

test('a page that dies on air comes back with the same show, and resumes by itself', { tags: ['main'] }, async ({
  enter,
}) => {
  const { page, service, studio, computer } = await enter({
    ...fakeCameras(),
    production: SMALL_PICTURE,
    microphones: {},
  });
  await addCamera(page);
  await addText(page, 'Harbour Nights');
  await addComputerSound(page);
  await strip(page, 'Computer sound').getByRole('button', { name: /^Mute/ }).click();
  await (await runtimeOf(page)).evaluate(async ({ actions }) => {
    actions.updateChannel('Mic', { muted: false });
    const [screen] = (await window.varnelo?.desktop?.listSourceNames?.()) ?? [];
    await actions.startScreenShare(screen?.id ?? null);
  });
  await (await runtimeOf(page)).evaluate(
    async ({ actions }, files) => {
      // Added one after the other, as the checks below take the film as the first clip and the
      // sting as the second.
      for (const filePath of files) await actions.addMediaSource({ filePath });
    },
    [
      makeClip(computer, 'film.mp4', { ...SMALL, seconds: 300 }),
      makeClip(computer, 'sting.mp4', { ...SMALL, seconds: 2 }),
    ],
  );
  await take(page, 'Cut');
  // The next scene is being prepared, so nothing of the program is on the canvas.
  await page.getByRole('button', { name: 'Add scene' }).last().click();
  const hall = await addRtmpServer(page, computer, 'Hall');
  const first = await hall.listen();
  await goVero(page);
  await first.arrives();
  // Looked up while the stream arrives, because whatever sends it must be running by then.
  expect(commandLines()).not.toContain(hall.streamKey);
  // It stands at its start until the show has begun.
  await page.getByText(/ · show /).waitFor();
  // A clip that has not begun is not playing either. The position beyond 1 second shows that the
  // sting, which lasts 2, has really been played.
  const [film, sting] = await eventually(
    () => clipsOnAir(page),
    (clips) => clips[1]?.playing === false && clips[1].positionSec > 1,
  );
  const before = await show(page);
  // Two ids are demanded, one for the camera and one for the screen, since isWhole would be true
  // for an empty list, too.
  expect(before).toMatchObject({ isWhole: true, moving: [expect.any(String), expect.any(String)] });
  // The two scenes must differ here; otherwise the comparison after the restart could not tell
  // whether the page had mixed them up.
  expect(before.sceneId).not.toBe(before.activeScene);

  // The account's service is slow right now. The Studio does not need it to resume.
  for (const path of ['auth/refresh', 'subscription/refresh-data', 'users/user-accounts']) await service.hang({ path });
  computer.signal(PAGES);
  // The next receiver takes the place of this one, so this one has to be gone first.
  await eventually(() => first.process.exitCode !== null);
  const second = await hall.listen();
  const next = await studio.page();
  await airClock(next).waitFor();
  await next.getByText('Studio stopped while you were on air').waitFor();
  await second.arrives();
  expect(await show(next)).toEqual(before);
  // The film has continued meanwhile, and the sting is not played again.
  const [filmNow, stingNow] = await clipsOnAir(next);
  // The sting must equal its earlier snapshot, position included, so it has neither moved nor
  // started again.
  expect([filmNow?.playing, stingNow]).toEqual([true, sting]);
  expect(filmNow?.positionSec).toBeGreaterThan((film?.positionSec ?? 0) + 2);
  await eventually(async () => (await destinationChips(next)).join() === 'Vero');

  await endVero(next);
  await service.clearFaults();
  // The same death as before, but after the end of the show: now nothing may resume.
  computer.signal(PAGES);
  const last = await studio.page();
  // The button shows that the page is ready. The count below would be 0 on a page that is still
  // loading.
  await last.getByRole('button', { name: 'GO VERO' }).waitFor();
  expect(await last.getByText('stopped while you were on air').count()).toBe(0);
  expect(computer.log() + studio.output()).not.toContain(hall.streamKey);
});

// In the first case the page dies before it counts as on air, and the operator has to restart the
// broadcast. In the second it is on air already, and the next page resumes unasked.
test.for([
  { dies: 'while the broadcast starts', isVero: false },
  { dies: 'before the first destination answers', isVero: true },
])('a page that dies $dies leaves the whole show to the next page', async ({ isVero }, { enter }) => {
  const { page, studio, computer } = await enter({ production: SMALL_PICTURE });
  await (await runtimeOf(page)).evaluate(
    async ({ store, actions }, filePath) => {
      await actions.addMediaSource({ filePath });
      const [opening, ...more] = store.getState().scenes;
      // Six seconds are far less than the clip's 60, so the scene's time runs out during the test
      // and the switch below brings on "Welcome". The guard is for an empty list of scenes.
      if (opening) store.update((state) => ({ ...state, scenes: [{ ...opening, durationSec: 6 }, ...more] }));
    },
    makeClip(computer, 'opener.mp4', { ...SMALL, seconds: 60 }),
  );
  await take(page, 'Cut');
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await page.getByRole('button', { name: 'Add scene' }).last().click();
  await addText(page, 'Welcome');
  await page.getByRole('switch', { name: 'Move to the next scene when the time runs out' }).click();
  const hall = await addRtmpServer(page, computer, 'Hall');
  await pressGoVero(page);
  // Waits for the flag that marks the moment of the case: isVero once on air, isStartingVero
  // before that.
  await eventually(async () =>
    (await runtimeOf(page)).evaluate(
      ({ store }, isOn) => (isOn ? store.getState().isVero : store.getState().isStartingVero),
      isVero,
    ),
  );
  computer.signal(PAGES);

  // The receiver starts after the death, so no destination can have answered the first page.
  const reception = await hall.listen();
  const next = await studio.page();
  if (!isVero) await next.getByRole('button', { name: 'Restart Broadcast' }).click();
  await reception.arrives();
  await eventually(async () => (await show(next)).texts.includes('Welcome'));
  // The opener has begun with the show, and has left with its scene.
  const lines = await (await runtimeOf(next)).evaluate(({ logs }) => logs.lines.getState().map(({ text }) => text));
  expect(lines.join('\n')).toMatch(/\[media\] .* on air - restart/);
  // The clock must have moved on, at least by a second.
  expect(await airClock(next).innerText()).not.toContain('00:00:00');
});

test('whatever the service says of the account, a broadcast continues, and questions wait until it is over', async ({
  enter,
}) => {
  // Chosen before the sign-in, because the account's data must already hold the address, while the
  // receiver itself starts later.
  const port = await freePort();
  const rtmpAddress = `rtmp://127.0.0.1:${port}/live`;
  const { page, service, account, computer } = await enter({ production: SMALL_PICTURE }, { rtmpAddress });
  await page.getByRole('button', { name: 'Connect destination' }).last().click();
  await page.getByRole('button', { name: 'Manage YouTube' }).click();
  await page.getByRole('button', { name: 'Add: Harbour Radio Extra' }).click();
  await page.getByRole('button', { name: 'Close Destinations' }).click();
  const receiver = await startDestination(port, `${computer.home}/received.flv`);
  await goVero(page);
  const askToRefresh = async () => {
    await page.getByRole('button', { name: 'Account menu' }).click();
    await page.getByRole('menuitem', { name: 'Refresh profile' }).click();
  };
  const refresh = async () => {
    // Counted before the menu is used. Earlier requests are in the list as well, so only a larger
    // number proves that this refresh has reached the service.
    const asked = (await service.requests('users/user-accounts')).length;
    await askToRefresh();
    await eventually(async () => (await service.requests('users/user-accounts')).length > asked);
  };

  // Other accounts than before, so this list lacks the one that the broadcast uses.
  await service.connectAccounts(account.email, rtmpAddress);
  await refresh();
  await service.refuse({ path: 'users/user-accounts' }, { status: 401 });
  await refresh();
  await refresh();
  expect(await page.getByText('You will have to sign in again').count()).toBe(0);
  // The session ends only if the service gives a reason, which not every one does. The next scenario is about those.
  await service.stopDiffering('refusal');
  await service.refuse({ path: 'auth/refresh' }, { status: 401 });
  // Just the menu, not refresh(), which would go on to wait for a new request for the accounts; a
  // refused sign-in need not lead to one.
  await askToRefresh();
  await page.getByText('You will have to sign in again').waitFor();
  // If every destination were gone for twelve seconds, the broadcast would end.
  await page.waitForTimeout(14_000);
  expect(await destinationChips(page)).toEqual(['Vero']);
  // A single request means that the broadcast was never set up a second time.
  expect(await service.requests('webrtc/owner-ingest')).toHaveLength(1);
  // Null means that the receiver is still running, so its stream has not broken off.
  expect(receiver.process.exitCode).toBeNull();
  await endVero(page);
  await page.getByLabel('Password').waitFor();
});

test('a sign-in that is refused without a reason is reported on air, and replaced after the show', async ({
  enter,
}) => {
  const { page, service, computer } = await enter({ production: SMALL_PICTURE, plain: ['refusal'] });
  const hall = await addRtmpServer(page, computer, 'Hall');
  await hall.listen();
  await goVero(page);
  await service.refuse({ path: 'auth/refresh', times: 100 }, { status: 401, message: 'Unauthorized' });
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Refresh profile' }).click();
  // One refusal could come from a gateway that restarts.
  await page.getByText('Your sign-in was refused').waitFor({ timeout: 100_000 });
  const signInAgain = page.getByRole('button', { name: 'Sign in again' });
  // During the show there is just the report. The button is offered once the broadcast is over, so
  // that nobody leaves the show by pressing it.
  expect(await signInAgain.count()).toBe(0);
  expect(await destinationChips(page)).toEqual(['Vero']);
  await endVero(page);
  await signInAgain.click();
  await page.getByLabel('Password').waitFor();
});
