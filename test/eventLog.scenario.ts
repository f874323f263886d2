/*
 * Fills the event log from the page and reads it in a window of its own, as someone who follows
 * it, scrolls back or selects text. The same lines are then looked up in the exported file, the
 * support file and the session files on disk. A refused broadcast puts a stream key into an error
 * message at the start, so that the later files can show it masked. The studio is closed last,
 * since its final line can only be checked once it has ended.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { addRtmpServer, pressGoVero } from './harness/broadcast';
import { answerFileDialogs } from './harness/fileDialogs';
import { runtimeOf } from './harness/program';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';
import { openStudioWindow } from './harness/windows';

const log = async (page: Page, name: string, count: number) =>
  (await runtimeOf(page)).evaluate(
    ({ addLog }, given) => {
      // All lines are added in one call, without a pause between them. The full stop keeps "early
      // 30." from matching "early 300.".
      for (let line = 1; line <= given.count; line += 1) addLog(`[test] ${given.name} ${line}.`);
    },
    { name, count },
  );

test('the event log follows new lines, stays in place for a reader, is exported without keys, and ends with the last line', async ({
  computer,
}) => {
  const dialogs = answerFileDialogs(computer);
  const { page, service, studio } = await startSignedIn(computer, { env: dialogs.env });
  const hall = await addRtmpServer(page, computer, 'Hall');
  await service.refuse({ path: 'webrtc/owner-ingest' }, { status: 500, message: `Cannot send to ${hall.streamKey}.` });
  await pressGoVero(page);
  await page.getByRole('alertdialog').getByRole('button', { name: 'Got it' }).click();

  const window = await openStudioWindow(page, 'event-log');
  const shown = window.getByRole('log', { name: 'Event log' });
  const line = (text: string) => shown.getByText(text, { exact: false });
  const isInSight = (text: string) =>
    eventually(async () => {
      const box = await shown.boundingBox();
      const place = await line(text).boundingBox();
      // The line must be wholly inside the visible part of the log, not merely present in it.
      return box && place && place.y >= box.y && place.y + place.height <= box.y + box.height;
    });
  await log(page, 'early', 3000);
  await isInSight('early 3000.');

  await shown.hover();
  await window.mouse.wheel(0, -3000);
  const latest = window.getByRole('button', { name: 'Go to latest' });
  await latest.waitFor();
  await window.waitForTimeout(300);
  const reading = await eventually(() =>
    shown.evaluate((box) => {
      const { top } = box.getBoundingClientRect();
      const lines = [...box.querySelectorAll('p')];
      // Picks the first line more than 40 pixels below the top edge, so one that is fully visible,
      // as the place where the reader is.
      return lines.find((each) => each.getBoundingClientRect().top > top + 40)?.textContent?.match(/early \d+\./)?.[0];
    }),
  );
  const before = await line(reading).boundingBox();
  await log(page, 'later', 200);
  await eventually(() => shown.evaluate((box) => box.textContent?.includes('later 200.')));
  // The 200 new lines must not shift the line being read by even a pixel.
  expect((await line(reading).boundingBox())?.y).toBeCloseTo(before?.y ?? Number.NaN, 0);
  await latest.click();
  await isInSight('later 200.');

  // A double click selects a word. While text is selected, new lines are held back, so that the
  // selection survives until the reader returns to the latest line.
  await line('later 200.').dblclick({ position: { x: 40, y: 8 } });
  await log(page, 'held', 5);
  await window.waitForTimeout(300);
  expect(await window.evaluate(() => getSelection()?.toString())).not.toBe('');
  expect(await line('held 5.').count()).toBe(0);
  await window.getByRole('button', { name: 'Paused - Go to latest' }).click();
  await isInSight('held 5.');

  const exported = join(computer.home, 'log.txt');
  // The answer has to be set before the click that opens the file dialog.
  dialogs.choose(exported);
  await window.getByRole('button', { name: 'Export log' }).click();
  await isInSight(`line(s) to ${exported}`);
  expect(readFileSync(exported, 'utf8')).toContain('held 5.');

  const bundle = join(computer.home, 'support.txt');
  dialogs.choose(bundle);
  await window.getByRole('button', { name: 'Save logs for support' }).click();
  // The log of this launch, and of the time before anybody signed in.
  await window.getByText('Saved 2 sessions').waitFor();
  expect(readFileSync(bundle, 'utf8')).toMatch(/^browser: Chrom\w*\/\d+/m);

  const folder = join(computer.home, 'Documents', 'VarNelo Studio', 'logs');
  const session = () =>
    readdirSync(folder)
      .map((name) => readFileSync(join(folder, name), 'utf8'))
      .join('');
  await window.getByRole('option', { name: 'this launch' }).click();
  await isInSight(`line(s) to ${exported}`);
  // The key from the refused request is replaced by asterisks, while the rest of the message stays
  // readable.
  expect(session()).toContain('Cannot send to ***.');
  for (const text of [session(), readFileSync(exported, 'utf8')]) expect(text).not.toContain(hall.streamKey);

  await window.close();
  computer.display.run('wmctrl', '-c', 'VarNelo');
  const leave = page.getByRole('alertdialog', { name: 'Exit Studio?' }).getByRole('button', { name: 'Exit Studio' });
  await leave.waitFor();
  await (await runtimeOf(page)).evaluate(({ addLog }) => {
    // Logs from a busy page, after the Studio was asked to close.
    addEventListener('click', () => {
      const clickedAt = performance.now();
      // Blocks the page for 100 milliseconds, so that the line is logged well after the click that
      // confirms the exit.
      while (performance.now() - clickedAt < 100);
      addLog('[test] the last word');
    });
  });
  await leave.click();
  expect(await studio.ended).toBe(0);
  // Read only after the studio has ended, when nothing more can be written.
  expect(session()).toContain('[test] the last word');
});
