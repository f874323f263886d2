/*
 * Compares what operator and speaker read in two windows of different widths, where the same text
 * breaks into different rows. Scroll positions say nothing there, so `passedCue` turns each window
 * into a number of characters above the cue, and the tests compare these numbers. `writeScript`
 * has to come before `openPresenter`, which opens the second window from the panel. The last test
 * uses the panel alone, for unsaved text and for files that are opened as scripts.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from './harness/enter';
import { signIn, signOut } from './harness/signedIn';
import { studioWindow } from './harness/windows';

/**
 * Words of uneven length, each ending in its own index: `words(3)` gives "0 xxxxxxx1 xx2". A count
 * of 0 gives an empty string, so some lines of the script are empty.
 */
const words = (count: number) =>
  Array.from({ length: count }, (_, word) => 'x'.repeat((word * 7) % 12) + word).join(' ');
/** Lines of all lengths, and one that is as long as the others together. */
const LINES = [...Array.from({ length: 30 }, (_, line) => words((line * 7) % 13)), words(400), words(5)];
const SCRIPT = LINES.join('\n');

const panelOf = (page: Page) => page.getByRole('dialog', { name: 'Teleprompter' });
const control = (page: Page, name: string | RegExp) => panelOf(page).getByRole('button', { name });

/** How many characters of the script have passed the cue. */
const passedCue = (page: Page): Promise<number> =>
  page.locator('.reading').evaluate((stage) => {
    const cue = stage.querySelector('.reading__cue')?.getBoundingClientRect().top ?? 0;
    const range = document.createRange();
    let passed = 0;
    for (const line of stage.querySelectorAll('p')) {
      // An empty line has no text node. It then has length 0 and counts only for its line break.
      const letters = line.firstChild;
      const length = letters?.nodeValue?.length ?? 0;
      // A line wholly above the cue counts with its line break, as in SCRIPT. With "ab" above the
      // cue and one letter of the next line passed, the result is 2 + 1 + 1 = 4.
      if (line.getBoundingClientRect().bottom <= cue) passed += length + 1;
      else
        for (let at = 0; letters && at < length; at += 1) {
          // A long line wraps into many rows, so the line that the cue crosses is measured letter
          // by letter. The first letter that reaches below the cue ends the count.
          range.setStart(letters, at);
          range.setEnd(letters, at + 1);
          if (range.getBoundingClientRect().bottom > cue) return passed;
          passed += 1;
        }
    }
    return passed;
  });
/** The number of characters in a row of the text, roughly. */
const ROW = 32;

const writeScript = async (page: Page, text: string) => {
  await page.getByRole('button', { name: 'Open the teleprompter' }).click();
  await control(page, 'New script').click();
  await panelOf(page).getByLabel('Script name').fill('Evening');
  await panelOf(page).getByLabel('Script text').fill(text);
  await control(page, 'Save').click();
};

const openPresenter = async (page: Page) => {
  await control(page, 'Open the presenter screen').click();
  const speaker = await studioWindow(page, 'teleprompter');
  // The window may exist before its text does, and `passedCue` needs the `.reading` element.
  await speaker.locator('.reading').waitFor();
  return speaker;
};

test('operator and speaker see the same words at the cue, whatever the operator does', async ({ enter }) => {
  const { page } = await enter();
  await writeScript(page, SCRIPT);
  const speaker = await openPresenter(page);
  const expectSameWords = async () => {
    // Both windows are read at the same time, because the text may be scrolling. Even so the
    // readings can differ a little, hence the tolerance of one row.
    const [here, there] = await Promise.all([passedCue(page), passedCue(speaker)]);
    expect(Math.abs(here - there)).toBeLessThan(ROW);
    return there;
  };

  await page.bringToFront();
  // The keys below are meant for the panel, so its window comes to the front and the panel gets
  // the focus first.
  await panelOf(page).focus();
  // Each width breaks the rows of the speaker anew, while those of the operator stay as they are.
  for (const width of [500, 1000, 1700]) {
    await speaker.setViewportSize({ width, height: 700 });
    for (let turn = 0; turn < 12; turn += 1) await page.keyboard.press('PageDown');
    // Space starts the scrolling and the second Space stops it. The comparison between them is
    // made while the text moves.
    await page.keyboard.press('Space');
    await page.waitForTimeout(1500);
    await expectSameWords();
    await page.keyboard.press('Space');
  }

  // A correction above the words, while the speaker reads on.
  const before = await expectSameWords();
  await control(page, 'Edit this script').click();
  await panelOf(page).getByLabel('Script text').fill(`Welcome!\n${SCRIPT}`);
  await control(page, 'Save').click();
  // The new first line adds 9 characters above the cue. Without them the count must be where it
  // was, so the speaker did not lose the place.
  expect(Math.abs((await expectSameWords()) - before - 'Welcome!\n'.length)).toBeLessThan(ROW);

  await page.keyboard.press('Space');
  for (let turn = 0; turn < 60; turn += 1) await page.keyboard.press('PageDown');
  // Nobody has stopped the scrolling, so the button to start it only returns because the end is
  // reached.
  await control(page, 'Start scrolling').waitFor();
  const end = await expectSameWords();
  // The text now has 9 characters more than SCRIPT, and `passedCue` also counts a break after the
  // last line, so a text that has passed completely gives more than the length of SCRIPT.
  expect(end).toBeGreaterThan(SCRIPT.length);

  // Settings records the key of a pedal, which turns no page meanwhile.
  await page.keyboard.press('Control+Alt+K');
  await page.getByRole('button', { name: 'Set shortcut for Snapshot' }).click();
  await page.keyboard.press('PageUp');
  await page.getByText('Use at least one modifier key').waitFor();
  for (const _step of ['stop recording', 'close Settings']) await page.keyboard.press('Escape');
  // Nothing moves any more, so the number must be exactly the same, without the tolerance of a
  // row.
  expect(await expectSameWords()).toBe(end);

  await control(page, 'Close teleprompter').click();
  // Closing the panel leaves the window of the speaker where it was. Only when that is closed too
  // does the next reading begin at 0.
  expect(await passedCue(speaker)).toBe(end);
  await speaker.close();
  await page.getByRole('button', { name: 'Open the teleprompter' }).click();
  expect(await passedCue(page)).toBe(0);
});

test('the speaker keeps the text while Studio is away', async ({ enter }) => {
  const { page } = await enter();
  await writeScript(page, SCRIPT);
  const speaker = await openPresenter(page);
  await page.bringToFront();
  await panelOf(page).focus();
  for (let turn = 0; turn < 3; turn += 1) await page.keyboard.press('PageDown');
  await page.waitForTimeout(500);
  const before = await passedCue(speaker);
  expect(before).toBeGreaterThan(0);

  // Without its scripts the reloaded Studio cannot start, which keeps it away for the rest of the
  // test.
  await page.route('**/assets/*.js', (route) => route.abort());
  // The window of the speaker loads again as well. Its event is awaited from before the reload,
  // since it could otherwise pass unnoticed.
  await Promise.all([speaker.waitForEvent('load'), page.evaluate(() => location.reload())]);
  await speaker.locator('.reading').waitFor();
  expect(await speaker.getByRole('button').count()).toBe(0);
  await expect.poll(() => passedCue(speaker)).toBe(before);
});

test('unsaved text is not lost without a question, and a file that is not a script is refused', async ({ enter }) => {
  const { page, account, computer } = await enter();
  const notice = (title: string) => page.getByRole('alertdialog', { name: title });
  const openFile = async (name: string, content: string | Buffer) => {
    const file = join(computer.home, name);
    writeFileSync(file, content);
    // The wait for the file chooser begins before the click that opens it, and is only awaited
    // afterwards.
    const chooser = page.waitForEvent('filechooser');
    await control(page, 'Open a script file').click();
    await (await chooser).setFiles(file);
  };

  await writeScript(page, 'One two');
  await control(page, 'Edit this script').click();
  await page.keyboard.press('Control+End');
  // In the text field, Space has to write a space and not start the scrolling, as the text "One
  // two three" shows below.
  await page.keyboard.press('Space');
  await page.keyboard.type('three');
  // Signing out with unsaved text asks nothing. The text has to be there again after the next
  // sign-in, still as an unsaved change.
  await signOut(page);
  await signIn(page, account);
  await page.locator('.cover').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Open the teleprompter' }).click();
  await control(page, 'Back to reading').click();
  await notice('Discard your changes?').getByRole('button', { name: 'Keep' }).click();
  expect(await panelOf(page).getByLabel('Script text').inputValue()).toBe('One two three');
  await control(page, 'Save').click();

  // The name ends in .txt like that of a script, so the refusal must come from the content.
  await openFile('picture.txt', Buffer.from([0xff, 0xd8, 0xff, 0xe0]));
  await notice('This is not a text file').getByRole('button', { name: 'Got it' }).click();
  await openFile('long.final.txt', 'a'.repeat(50_000));
  await notice('The script is too long').getByRole('button', { name: 'Got it' }).click();
  // Only the last extension is taken off the name, and the text is cut to its first 40,000 of
  // 50,000 characters instead of being refused.
  expect(await panelOf(page).getByLabel('Script name').inputValue()).toBe('long.final');
  expect(await panelOf(page).getByLabel('Script text').inputValue()).toHaveLength(40_000);
});
