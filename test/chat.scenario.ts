/*
 * Lets the operator and real viewers in a separate browser write to each other while the broadcast
 * runs, breaks off and resumes. Each test first goes on air, since the address of the watch page
 * comes from the service's output, and then compares three places: the operator's list, the
 * viewer's page and the pixels of the picture on air. Moderation is tested with the pointer
 * resting on the list, which holds the list still, so the order of hovering, writing and pressing
 * matters.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import { addRtmpServer, airClock, goVero } from './harness/broadcast';
import { type Enter, test } from './harness/enter';
import { runtimeOf, take } from './harness/program';
import { chooseInSceneMenu } from './harness/recording';
import type { RunningService } from './harness/service';
import { launchBrowser } from './harness/sourceServer';
import { eventually } from './harness/studio';

/**
 * The destination listens before the start, so that going on air finds a receiver.
 */
const goOnAir = async (enter: Enter) => {
  const started = await enter();
  await (await addRtmpServer(started.page, started.computer, 'Hall')).listen();
  await goVero(started.page);
  return started;
};

/** Opens the page on which people in any browser watch and write. */
const openAudience = async (service: RunningService) => {
  const browser = await launchBrowser();
  onTestFinished(() => browser.close());
  return async (): Promise<Page> => {
    const viewer = await browser.newPage();
    // The output may name several addresses; the last one belongs to the latest broadcast. "Watch
    // it: " has ten characters, which the slice removes. Until the line is printed the result is
    // undefined, and the wait goes on.
    await viewer.goto(
      await eventually(() =>
        service
          .output()
          .match(/Watch it: (\S+)/g)
          ?.at(-1)
          ?.slice(10),
      ),
    );
    return viewer;
  };
};

const say = async (form: Page | Locator, label: string, text: string) => {
  await form.getByRole('textbox', { name: label }).fill(text);
  await form.getByRole('textbox', { name: label }).press('Enter');
};
/** The viewers, as the Audience panel shows them. */
const viewers = async (page: Page) =>
  (await runtimeOf(page)).evaluate(({ store }) => {
    const { viewerSamples, peakViewers } = store.getState().sessionAnalytics;
    // The latest sample comes first, then the peak: after one of two viewers leaves, this reads "1
    // of 2".
    return `${viewerSamples.at(-1)?.count} of ${peakViewers}`;
  });

/**
 * An emoji, one joined from several, text from right to left, a very long word, and markup that
 * would create an image if it were inserted as HTML.
 */
const STRANGE = ['🔥', '👨‍👩‍👧‍👦', 'مرحبا من القاهرة', 'a'.repeat(500), '<img src=x onerror=alert(1)>'];

test('host and viewers can chat with each other, whatever happens on air', async ({ enter }) => {
  const { page, service } = await goOnAir(enter);
  const openWatchPage = await openAudience(service);
  const one = await openWatchPage();
  const other = await openWatchPage();
  const chat = page.getByRole('log', { name: 'Vero chat messages' });
  const heard = () => chat.locator('li .said__words').allTextContents();

  await eventually(
    () => viewers(page),
    (count) => count === '2 of 2',
  );
  await one.getByRole('textbox', { name: 'Your name' }).fill('Mara');
  for (const text of STRANGE) await say(one, 'Comment', text);
  await one.getByRole('button', { name: 'Send a heart' }).click();
  await eventually(heard, ({ length }) => length === 6);
  // Five comments and the heart make six lines, newest first. The sender's name is cut off so that
  // the texts can be compared exactly.
  expect((await heard()).map((line) => line.replace(/^Mara\s+/, ''))).toEqual(['❤️', ...STRANGE.toReversed()]);
  expect(await page.locator('img[src="x"]').count()).toBe(0);

  await other.close();
  await eventually(
    () => viewers(page),
    (count) => count === '1 of 2',
  );

  await say(page, 'Chat message', 'Welcome');
  await one.getByText('Welcome').waitFor();
  await service.refuse({ path: 'comments/' }, { status: 503, message: 'Comments are closed.' });
  await say(page, 'Chat message', 'Once more');
  await page.getByText('Comments are closed.').waitFor();
  // A refused message stays in the field, so Enter alone sends it again.
  expect(await page.getByRole('textbox', { name: 'Chat message' }).inputValue()).toBe('Once more');
  await page.keyboard.press('Enter');
  await one.getByText('Once more').waitFor();

  const before = await heard();
  // Six lines from the viewer and two from the host. The refused attempt must not have left a
  // ninth.
  expect(before).toHaveLength(8);
  await service.dropSockets('live');
  await page.getByText('Connecting chat').waitFor();
  await page.getByText('Vero chat connected').waitFor();
  await say(one, 'Comment', 'Still here');
  await eventually(heard, ({ length }) => length > before.length);
  // After the reconnection there is one new line on top and the eight old ones follow unchanged,
  // none lost and none doubled.
  expect(await heard()).toEqual(['Mara Still here', ...before]);

  const streamId = await (await runtimeOf(page)).evaluate(({ store }) => store.getState().veroStreamId);
  // Makes the Studio open a new stream. Its id may be empty in between, so the wait below asks for
  // one that is both present and different.
  await service.emitToStream(streamId, 'stream-failed', { message: 'The encoder has stopped.' });
  await eventually(
    async () => (await runtimeOf(page)).evaluate(({ store }) => store.getState().veroStreamId),
    (id) => id && id !== streamId,
    30_000,
  );
  await airClock(page).waitFor();
  // Leaves out "Still here", which was written after the list was saved; the rest must have
  // survived the change of streams.
  expect((await heard()).slice(1)).toEqual(before);
});

/** The amount of text in the chat box on air, in bright pixels. */
const writtenOnAir = async (page: Page): Promise<number> =>
  (await runtimeOf(page)).evaluate(async ({ program }) => {
    // A renderer of its own draws the programme at a known size, so the position of the chat box
    // can be given in fixed pixels.
    const view = program.createProgramRenderer({ width: 960, height: 540, fps: 30 });
    const reader = new MediaStreamTrackProcessor({ track: view.track }).readable.getReader();
    // The first ones may be from before.
    for (let skipped = 0; skipped < 20; skipped += 1) (await reader.read()).value?.close();
    const { value: frame } = await reader.read();
    const context = new OffscreenCanvas(307, 90).getContext('2d');
    // The negative offset moves the box to the canvas's corner: what remains is x from 632 to 939
    // and y from 62 to 152 of the 960 by 540 picture.
    if (frame) context?.drawImage(frame, -632, -62);
    frame?.close();
    view.stop();
    const pixels = context?.getImageData(0, 0, 307, 90).data ?? [];
    // Every pixel has four values, and index % 4 === 1 picks the green one, so a pixel counts
    // once. Values up to 120 are ignored, which leaves an empty box at 0.
    return pixels.filter((value, index) => index % 4 === 1 && value > 120).length;
  });

test('a hidden comment leaves the picture, and a message to the guests never reaches the audience', async ({
  enter,
}) => {
  const { page, service } = await goOnAir(enter);
  const viewer = await (await openAudience(service))();
  const runtime = await runtimeOf(page);
  await page.getByRole('switch', { name: 'Show in the picture' }).click();
  await take(page, 'Cut');
  // The baseline: the box is on air without comments and has no bright pixels. Any count above 0
  // later on is text.
  expect(await writtenOnAir(page)).toBe(0);
  await viewer.getByRole('textbox', { name: 'Your name' }).fill('Rude');
  await say(viewer, 'Comment', 'Buy my coins');
  await eventually(() => writtenOnAir(page));
  await chooseInSceneMenu(page, 'Community chat');
  // Resting on the button before the next comment arrives is the point: a list that moved would
  // put another row under the pointer.
  await page.getByRole('button', { name: 'Block Rude locally' }).hover();
  await say(viewer, 'Comment', 'Buy now');
  await eventually(async () => (await page.getByRole('log').innerText()).includes('Buy now'));
  // The list does not move while the pointer is over it, so the button is still in its place.
  await page.mouse.down();
  await page.mouse.up();
  await page.getByRole('list', { name: 'Blocked senders' }).getByText('Rude').waitFor();
  await eventually(
    () => writtenOnAir(page),
    (pixels) => pixels === 0,
  );
  // Sent after the block. The last check of the test, that "Buy" is nowhere in the list, covers
  // this one too.
  await say(viewer, 'Comment', 'Buy more');
  await page.keyboard.press('Escape');

  const link = await runtime.evaluate(async ({ store, actions }) => {
    // Approval is automatic, so the guest can join without a press by the operator.
    await actions.createRemoteCameraSlot({ autoApprove: true, allowBackstageChat: true });
    return store.getState().remoteInvite?.universalLink ?? '';
  });
  const ana = await service.joinGuest(link, { name: 'Ana' });
  await eventually(ana.state, ({ said }) => said.includes('The host is muted.'));
  await page.getByRole('tab', { name: 'Guest room' }).click();
  await say(page, 'Backstage message', 'You are next');
  await eventually(ana.state, ({ said }) => said.some((line) => line.includes('You are next')));
  await page.getByRole('textbox', { name: 'Backstage message' }).fill('Bring the');
  await ana.leave();
  await eventually(
    () => runtime.evaluate(({ store }) => store.getState().relays.some(({ contributionId }) => contributionId)),
    (isThere) => !isThere,
  );
  // Typing goes to whatever has the focus. The message is complete only if the field kept both
  // focus and draft while Ana left.
  await page.keyboard.type(' microphone');
  await page.keyboard.press('Enter');
  await page.getByRole('log').getByText('Bring the microphone').waitFor();
  // Ana is on Preview, and Vero has no source yet. The alert that says so lies over the chat.
  await page.getByRole('region', { name: 'Notifications' }).getByRole('button', { name: 'TAKE' }).click();
  await page.getByRole('log').click();
  await page.getByRole('textbox', { name: 'Backstage message' }).waitFor();
  await page.getByRole('tab', { name: 'Vero chat' }).click();
  // Nothing written for the guests may turn up as a draft in the public chat.
  expect(await page.getByRole('textbox', { name: 'Chat message' }).inputValue()).toBe('');
  expect(await viewer.getByRole('log').innerText()).not.toMatch(/next|microphone/);
  expect(await page.getByRole('log').innerText()).not.toContain('Buy');
});

test('the operator hides an insult with one press, and takes the chat off air without a TAKE', async ({ enter }) => {
  const { page, service } = await goOnAir(enter);
  const runtime = await runtimeOf(page);
  await runtime.evaluate(({ actions }) => actions.addTextSource({ content: 'Questions' }));
  await page.getByRole('switch', { name: 'Show in the picture' }).click();
  await take(page, 'Cut');
  const viewer = await (await openAudience(service))();
  await viewer.getByRole('textbox', { name: 'Your name' }).fill('Rude');
  for (const text of ['You are all idiots', 'hello']) await say(viewer, 'Comment', text);
  const list = page.getByRole('log').getByRole('listitem');
  await list.filter({ hasText: 'hello' }).waitFor();
  const row = list.filter({ hasText: 'idiots' });
  await row.hover();
  await say(viewer, 'Comment', 'late');
  // The list stands still for as long as the pointer moves on it.
  let x = 20;
  await eventually(async () => {
    // Alternates between 20 and 30, so that every try really moves the pointer. The count is 0,
    // and the wait goes on, until the list reports the held comment.
    x = x === 20 ? 30 : 20;
    await row.hover({ position: { x, y: 10 } });
    return page.getByRole('button', { name: '1 newer' }).count();
  });
  await row.getByRole('button', { name: 'Hide Rude locally' }).click();
  await row.getByText('Hidden').waitFor();
  // With the pointer gone the list may move again, and the hidden row disappears.
  await page.mouse.move(600, 300);
  await row.waitFor({ state: 'detached' });
  await page.getByRole('log').focus();
  // The same action by keyboard: it hides "late" and leaves "hello", which is why text is still
  // found on air below.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await list.filter({ hasText: 'late' }).waitFor({ state: 'detached' });

  expect(await writtenOnAir(page)).toBeGreaterThan(0);
  await page.getByRole('switch', { name: 'Show in the picture' }).click();
  // No TAKE comes between the switch and this wait, so the chat has to leave the picture by
  // itself.
  await eventually(
    () => writtenOnAir(page),
    (pixels) => pixels === 0,
  );
  // Undo must not put the chat back on air.
  await page.keyboard.press('Control+z');
  expect(await page.getByRole('switch', { name: 'Show in the picture' }).isChecked()).toBe(false);
});
