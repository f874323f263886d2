/*
 * Measures a webinar with sixteen guests during a broadcast: frames lost in the gallery, with
 * tiles placed by hand and while speakers change, and also how soon the large tile follows a
 * voice. Guests alternate between red and blue, so the colour of the large tile tells whether it
 * has moved on to the next speaker. The order matters, because moving the tiles and choosing the
 * speaker layout change the scene for everything after them.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { JSHandle } from 'playwright-core';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { letIn } from '../harness/guests';
import { type Color, runtimeOf, type StudioInPage, watchProgram } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { eventually, test } from '../harness/studio';
import { countLostFrames } from './lostFrames';

const GUESTS = 16;
const AT_ONCE = 4;
const FPS = 30;
const SECONDS = 10;
const TALKS_FOR_MS = 3000;
/** The time that encoders and bandwidth estimates need to settle. */
const SETTLED_AFTER_MS = 6000;
const RED: Color = [192, 32, 32];
const BLUE: Color = [32, 48, 192];

/**
 * Each part may be off by less than 50, which leaves room for what video coding does to a colour.
 * Red and blue differ by 160 in two parts, so they cannot be confused.
 */
const isLike = (seen: Color, wanted: Color): boolean =>
  seen.every((part, index) => Math.abs(part - (wanted[index] ?? 0)) < 50);
/**
 * Red becomes #c02020; the padding keeps two digits for parts below 16.
 */
const hex = (color: Color): string => `#${color.map((part) => part.toString(16).padStart(2, '0')).join('')}`;

/** A webinar with open doors, and the link for its speakers. */
const openRoom = (runtime: JSHandle<StudioInPage>) =>
  runtime.evaluate(async ({ store, actions }, maxUses) => {
    await actions.configureWebinar({ state: 'open', waitingRoom: false });
    // All guests come by the same link, so it has to allow as many uses as there are guests.
    await actions.createRemoteCameraSlot({ name: 'Stage', role: 'guest', webinarRole: 'speaker', maxUses });
    const { relays, remoteProduction } = store.getState();
    return {
      link: relays.find((one) => one.inviteWebinarRole === 'speaker')?.inviteUrl ?? '',
      picture: `${remoteProduction?.id}_picture`,
    };
  }, GUESTS);

/** Runs in the page: counts the changes of the canvas. */
const countWrites = async ({ store }: StudioInPage, seconds: number) => {
  const canvas = () => {
    const { cameraSources, remoteSources, screenShares, layerOrder, stagePlan } = store.getState();
    return [cameraSources, remoteSources, screenShares, layerOrder, stagePlan];
  };
  // The parts are compared by identity, so replacing one with an equal copy counts as a write too.
  // A change of several parts at once counts as one.
  let known = canvas();
  let writes = 0;
  const stop = store.subscribe(() => {
    const now = canvas();
    if (now.some((part, index) => part !== known[index])) writes += 1;
    known = now;
  });
  await new Promise((later) => setTimeout(later, seconds * 1000));
  stop();
  return writes;
};

/** Runs in the page: waits until this guest is heard. */
const waitForVoice = async ({ sound }: StudioInPage, channel: string) => {
  // Looks every 10 ms, so the moment returned can be about that much late. There is no limit: a
  // guest who stays silent keeps it waiting.
  while (sound.levels.activity(channel) === 0) await new Promise((later) => setTimeout(later, 10));
  return performance.now();
};

test(`stage: ${GUESTS} guests beside a broadcast, and another one talks every three seconds`, async ({ computer }) => {
  const { page, service } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }, fps) => actions.updateQuality({ resolution: '1920x1080', fps }), FPS);
  await page.getByRole('radio', { name: 'Webinar' }).click();
  await page.getByRole('button', { name: 'Got it' }).click();
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  const people = Array.from({ length: GUESTS }, (_, index) => ({
    name: `Guest ${index + 1}`,
    color: hex(index % 2 === 0 ? RED : BLUE),
    hasCamera: true,
    hasMicrophone: false,
  }));
  const { link, picture } = await openRoom(runtime);
  // The program is not forwarded to the sixteen guests: that would keep the small service busy, and changes nothing for
  // the Studio.
  await eventually(() => service.forward(picture, { picture: false }).then(Boolean, () => false));
  const guests: Awaited<ReturnType<typeof letIn>> = [];
  // The film of each guest is drawn first, which takes a core for a while.
  for (let come = 0; come < GUESTS; come += AT_ONCE)
    guests.push(...(await letIn(runtime, service, link, people.slice(come, come + AT_ONCE))));
  const tiles = () =>
    runtime.evaluate(({ store }) => store.getState().remoteSources.filter(({ offStage }) => !offStage).length);
  await eventually(tiles, (count) => count === GUESTS, 60_000);
  await sleep(SETTLED_AFTER_MS);

  const lostIn = (seconds: number) => runtime.evaluate(countLostFrames, { fps: FPS, seconds });
  // Both share the same ten seconds, in which nobody talks or moves anything, so the writes
  // counted are those that the Studio makes by itself.
  const [inGallery, writes] = await Promise.all([lostIn(SECONDS), runtime.evaluate(countWrites, SECONDS)]);
  // Shifting each tile by two pixels is enough to place it by hand, and the picture stays nearly
  // the same, so the two counts can be compared.
  await runtime.evaluate(({ store, actions }) => {
    for (const { id, x, y } of store.getState().remoteSources)
      actions.updateRemoteSourceBox(id, { x: x + 2, y: y + 2 });
  });
  await sleep(1000);
  const byHand = await lostIn(SECONDS);

  await page.getByRole('radio', { name: 'Speaker' }).click();
  const program = await watchProgram(page, { large: [480, 60] });
  const delays: number[] = [];
  const talk = async () => {
    // The first one has the large tile before anybody has talked.
    for (const [index, guest] of guests.slice(1, SECONDS + 1).entries()) {
      // The index starts at the second guest: 0 stands for Guest 2, who is blue. In the full list
      // the same index gives the guest before, whose microphone is switched off below.
      const color = index % 2 === 0 ? BLUE : RED;
      // Starts listening before the microphone is on, so that the beginning of the voice is not
      // missed.
      const hearing = runtime.evaluate(waitForVoice, `guest:${guest.id}`);
      await Promise.all([guest.change({ hasMicrophone: true }), guests[index]?.change({ hasMicrophone: false })]);
      const [beganAt, frames] = await Promise.all([hearing, program.until((frame) => isLike(frame.large, color))]);
      // The delay runs from the moment the voice was heard to the first later frame with the
      // guest's colour, not from the switching of the microphone.
      delays.push((frames.find((frame) => frame.atMs > beganAt && isLike(frame.large, color))?.atMs ?? 0) - beganAt);
      // Fills up the turn: after a delay of 800 ms it waits another 2200.
      await sleep(Math.max(0, TALKS_FOR_MS - (delays.at(-1) ?? 0)));
    }
  };
  // Ten speakers of three seconds each make 30 seconds, so the count of lost frames spans the
  // changes of speaker.
  const [whileTalking] = await Promise.all([lostIn((SECONDS * TALKS_FOR_MS) / 1000), talk()]);

  // The median of ten delays is the sixth smallest, as the index is half the length.
  console.table({
    [`frames lost in ${SECONDS} s, ${GUESTS} guests in the gallery`]: inGallery,
    [`frames lost in ${SECONDS} s, the same guests placed by hand`]: byHand,
    [`frames lost in ${(SECONDS * TALKS_FOR_MS) / 1000} s of changing speakers`]: whileTalking,
    'the large tile follows a voice after, ms (median)': Math.round(
      delays.toSorted((a, b) => a - b)[delays.length >> 1] ?? 0,
    ),
    'the large tile follows a voice after, ms (longest)': Math.round(Math.max(...delays)),
    [`writes to the canvas in ${SECONDS} s in which nothing happens`]: writes,
  });
});
