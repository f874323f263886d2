/*
 * Plays an operator at work in the main window: arranging panels, handling scenes and sources with
 * mouse and keyboard, and reading notices on a small screen. The layout tests compare three
 * places, namely what is drawn, what the browser keeps in its storage and what the service has
 * received, and restart the Studio between to see which of them survives. Tests that expect
 * nothing to happen first create the situation in which it could. The order of steps matters,
 * since selection, focus and the active scene carry over from one step to the next.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { type Enter, test } from './harness/enter';
import { runtimeOf, take } from './harness/program';
import { signIn, signOut } from './harness/signedIn';
import { addText } from './harness/sources';
import { eventually } from './harness/studio';

/**
 * Serves both to read the requests that arrived at this path and to make the service refuse them.
 */
const LAYOUTS = 'users/studio-workspace-layout';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const panel = (page: Page, title: string) => page.locator(`.dock section[aria-label="${title}"]`);
const chooseInAccountMenu = async (page: Page, name: string) => {
  await button(page, 'Account menu').click();
  await page.getByRole('menuitem', { name }).click();
};

/** The positions of all panels. */
const picture = (page: Page) =>
  page.locator('[data-workspace-stack-id]').evaluateAll((stacks) =>
    stacks.map((stack) => {
      // Rounding keeps fractions of a pixel from looking like a new arrangement. A stack labelled
      // Audio at 0.2, 40.4 with size 300 by 200.6 becomes `Audio 0,40,300,201`.
      const { x, y, width, height } = stack.getBoundingClientRect();
      return `${stack.ariaLabel} ${[x, y, width, height].map(Math.round)}`;
    }),
  );

const drag = async (page: Page, from: string, onto: string, across: number) => {
  await page.locator(from).first().hover();
  await page.mouse.down();
  // `across` is a share of the target's width: in a panel at x 100 that is 400 wide, 0.9 ends at x
  // 460. The pointer goes to the middle first and arrives in many small moves, as a hand would
  // make them.
  const { x = 0, y = 0, width = 0, height = 0 } = (await panel(page, onto).boundingBox()) ?? {};
  await page.mouse.move(x + width / 2, y + height / 2, { steps: 5 });
  await page.mouse.move(x + width * across, y + height / 2, { steps: 15 });
  await page.mouse.up();
};

const restart = async ({ computer, studio, page }: Awaited<ReturnType<Enter>>) => {
  await chooseInAccountMenu(page, 'Exit Studio');
  // This press closes the window.
  await button(page, 'Exit Studio')
    .click()
    .catch(() => {});
  // The old Studio must have ended, and without an error, before another starts on the same
  // computer with the same stored data.
  expect(await studio.ended).toBe(0);
  const again = await computer.start().page();
  await button(again, 'Account menu').waitFor();
  // While the cover is still there it could catch the clicks of the test, so the page is handed
  // out only without it.
  await again.locator('.cover').waitFor({ state: 'detached' });
  return again;
};

test('panels keep their arrangement after a restart, and another account gets the default one', async ({ enter }) => {
  const started = await enter();
  const { page, service } = started;
  const saved = async () => (await service.requests(LAYOUTS)).filter(({ method }) => method === 'PUT');
  const initial = await picture(page);
  // There may already be saves from the start, so the drags are counted from here: one more
  // request after each of the two.
  const atStart = (await saved()).length;

  await drag(page, '[data-workspace-tab="chat"]', 'Audio', 0.9);
  await expect.poll(saved).toHaveLength(atStart + 1);
  await drag(page, '[aria-label="Resize workspace columns"]', 'Audio', 0.2);
  await expect.poll(saved).toHaveLength(atStart + 2);
  const arranged = await picture(page);
  expect(arranged).not.toEqual(initial);
  // The key is found by its ending, whatever stands before it. The stored layout must equal the
  // body of the latest request; with nothing stored, parsing the empty text fails the test.
  const kept = await page.evaluate(
    () => Object.entries(localStorage).find(([key]) => key.endsWith('workspace-layout-v2'))?.[1],
  );
  expect((await saved()).at(-1)?.body).toEqual({ layout: JSON.parse(kept ?? '') });

  const again = await restart(started);
  await expect.poll(() => picture(again)).toEqual(arranged);
  // Reading the layout at the start must not send it back: the number of saves is still the one
  // from before the restart.
  expect(await saved()).toHaveLength(atStart + 2);

  await signOut(again);
  // The new account signs in on the same computer, where the first one's arrangement is still in
  // use until then. It must see the initial one nevertheless.
  await signIn(again, await service.createAccount());
  await expect.poll(() => picture(again)).toEqual(initial);
});

test('a layout that is saved while the service is down replaces the older copy there', async ({ enter }) => {
  const started = await enter();
  const { page, service } = started;
  // All bodies are joined into one text, so a layout can be found by its name wherever it stands
  // in them.
  const sent = async () => JSON.stringify((await service.requests(LAYOUTS)).map(({ body }) => body));
  await chooseInAccountMenu(page, 'Layout & panels');
  await page.getByRole('switch', { name: 'Hide Chat' }).click();
  await eventually(sent, (bodies) => bodies.includes('Custom workspace'));

  // The number is high enough that repeated attempts are refused as well, until `clearFaults`.
  await service.refuse({ path: LAYOUTS, times: 1000 }, { status: 503 });
  await page.getByRole('switch', { name: 'Show Audience' }).click();
  await button(page, 'Save this layout').click();
  // Nothing is clicked before typing: the button must have put the focus into the name field, and
  // the line break confirms the name.
  await page.keyboard.type('Interview\n');
  await page.keyboard.press('Escape');
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Account menu');
  // After the restart the new layout can come only from this computer, since the service has not
  // received it.
  const again = await restart(started);
  expect(await sent()).not.toContain('Interview');

  await service.clearFaults();
  // Refreshing the profile is the moment to compare with the service. The local copy has to win,
  // or the older layout would replace 'Interview'.
  await chooseInAccountMenu(again, 'Refresh profile');
  await eventually(sent, (bodies) => bodies.includes('Interview'));
  await chooseInAccountMenu(again, 'Layout & panels');
  await again.getByRole('button', { name: /^Interview/, pressed: true }).waitFor();
  await panel(again, 'Audience').waitFor();
  await again.getByRole('switch', { name: 'Show Chat' }).click();
  await again.getByRole('tab', { name: 'Chat', exact: true }).waitFor();
});

test('scenes are made, named, ordered and deleted, and in a field or under a question only the keys of the show work', async ({
  enter,
}) => {
  const { page } = await enter();
  const rundown = page.getByRole('list', { name: 'Rundown' });
  const names = () => rundown.locator('.row__name').allInnerTexts();
  const active = () => button(page, 'Select production scene').innerText();
  const manage = async (scene: string, entry: string) => {
    await button(page, `Manage ${scene}`).click();
    await page.getByRole('menuitem', { name: entry }).click();
  };

  await button(page, 'Add scene').first().click();
  await manage('Scene', 'Rename');
  // With the focus in the name field these keys must do nothing, so the rundown is still there.
  // Further down, outside a field, the same keys hide it and show it again.
  await page.keyboard.press('Control+Shift+2');
  expect(await rundown.count()).toBe(1);
  // Spaces at the ends and capitals make no difference: this counts as the existing name 'Main'
  // and is refused.
  await page.getByLabel('Scene name').fill(' MAIN ');
  await page.keyboard.press('Enter');
  await page.getByRole('alertdialog', { name: 'Scene name already used' }).waitFor();
  await button(page, 'Got it').click();
  // Typed without a click, so the focus must be back in the field after the message, and the
  // refused text must give way. The spaces are cut off again: the name becomes 'Talk'.
  await page.keyboard.type(' Talk \n');
  await manage('Talk', 'Duplicate');
  expect(await names()).toEqual(['Main', 'Talk', 'Talk Copy']);

  await rundown.getByText('Main').hover();
  await page.mouse.down();
  await rundown.getByText('Talk Copy').hover();
  // A browser asks whether a drop is possible only with the second move.
  await rundown.getByText('Main').hover();
  await page.mouse.up();
  await expect.poll(names).toEqual(['Talk', 'Talk Copy', 'Main']);
  // One step up from the end: Talk, Talk Copy, Main becomes Talk, Main, Talk Copy.
  await button(page, 'Manage Main').press('Alt+ArrowUp');
  expect(await names()).toEqual(['Talk', 'Main', 'Talk Copy']);
  await page.keyboard.press('Control+Alt+PageUp');
  expect(await active()).toBe('Main');
  // Whoever does not see what the keys have done hears it.
  const said = (text: string) =>
    page.getByRole('status').getByText(text, { exact: true }).waitFor({ state: 'attached' });
  await said('Preview: Main');
  await said('Microphone muted');
  await page.keyboard.press('Control+Alt+m');
  await said('Microphone on');

  await manage('Main', 'Delete');
  // Changing the scene belongs to the show, so it works even under the open question: from Main to
  // Talk, the one above. Escape then closes the question and Main is not deleted.
  await page.keyboard.press('Control+Alt+PageUp');
  await page.keyboard.press('Escape');
  expect(await active()).toBe('Talk');
  await manage('Main', 'Delete');
  await button(page, 'Delete scene').press('Enter');
  expect(await names()).toEqual(['Talk', 'Talk Copy']);
  // The keyboard focus stays in the list, though the menu has gone with its scene.
  await eventually(() => page.evaluate(() => document.activeElement?.closest('ol')?.ariaLabel === 'Rundown'));
  // After the take the same scene is in the preview and on air, so one message names both.
  await take(page);
  await said(`Preview and Vero: ${await active()}`);

  await page.keyboard.press('Control+Shift+2');
  await rundown.waitFor({ state: 'detached' });
  await page.keyboard.press('Control+Shift+2');
  await button(page, 'Delete all scenes').click();
  // The name is matched exactly. Otherwise 'Delete all' would also fit the button 'Delete all
  // scenes'.
  await button(page, 'Delete all').click();
  await page.getByText('No scenes').waitFor();
});

test('Delete asks before a source goes, and undo brings it back', async ({ enter }) => {
  const { page } = await enter();
  await addText(page, 'Tomas Reyne');
  const text = page.locator('[data-layer^="text:"]');
  await text.click();
  // Escape gives up the selection, so Delete has nothing to act on and no question may appear.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Delete');
  expect(await page.getByRole('alertdialog').count()).toBe(0);

  await text.click();
  await page.keyboard.press('Delete');
  await page.getByText('“Text 1” will be deleted from the canvas. Undo brings it back.').waitFor();
  await button(page, 'Delete').click();
  await text.waitFor({ state: 'detached' });
  await page.keyboard.press('Control+Z');
  await text.waitFor();
});

test('a source is copied, cut and pasted with the usual keys', async ({ enter }) => {
  const { page } = await enter();
  await addText(page, 'Tomas Reyne');
  const texts = page.locator('[data-layer^="text:"]');
  // Nothing is selected, so nothing happens: a dialog would cover the text.
  await page.keyboard.press('Control+C');
  await texts.click();
  await page.keyboard.press('Control+X');
  // Cutting asks like deleting does, but the text also promises that the source can be pasted
  // again.
  await page.getByText('“Text 1” will be deleted from the canvas. Undo brings it back. Paste adds it again.').waitFor();
  await button(page, 'Cut').click();
  await texts.waitFor({ state: 'detached' });
  await page.keyboard.press('Control+V');
  // A paste does not use up what was cut: two of them give two texts.
  await page.keyboard.press('Control+V');
  await eventually(
    () => texts.count(),
    (count) => count === 2,
  );
});

test('on a laptop, no other trouble hides that somebody speaks and nobody hears them', async ({ enter }) => {
  const { page } = await enter();
  await page.setViewportSize({ width: 1366, height: 768 });
  const trouble = ['Camera Disconnected', 'Recording in another folder', 'The disk will soon be full'];
  // This function runs inside the page and cannot see the variables of the test, so the titles are
  // passed as an argument.
  await (await runtimeOf(page)).evaluate(({ store }, titles) => {
    const noticesBelow = titles.map((title) => ({ title, text: 'What to do about it. '.repeat(4), isInCorner: true }));
    store.update((state) => ({
      ...state,
      noticesBelow,
      missed: [{ matter: 'muted Mic', because: 'muted', channels: ['Mic'], since: 0, lastAt: 9000 }],
    }));
  }, trouble);
  const stack = await page.locator('.notices').boundingBox();
  const key = await page.locator('.notices').getByRole('button', { name: 'Unmute' }).boundingBox();
  // A button that is clipped or scrolled out of its box still has a position, so its edges are
  // compared with those of the stack: in a stack from y 100 with height 500, it must lie between
  // 100 and 600. If the button is missing, this line fails.
  expect(key?.y).toBeGreaterThan(stack?.y ?? 0);
  expect((key?.y ?? 0) + (key?.height ?? 0)).toBeLessThan((stack?.y ?? 0) + (stack?.height ?? 0));
});
