import type { ChildProcess } from 'node:child_process';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { freePort, startDestination } from './media/server';
import { type Computer, eventually } from './studio';

const destinationsPanel = (page: Page): Locator => page.getByRole('tabpanel', { name: 'Destinations' });
export const airClock = (page: Page): Locator => page.getByRole('timer', { name: 'Vero duration' });

/** The text of each destination's chip. */
export const destinationChips = (page: Page): Promise<string[]> =>
  destinationsPanel(page).locator('.dest .chip').allInnerTexts();

/** Below the destinations, or among the keys of a webinar. */
const airButton = (page: Page, name: string): Locator =>
  page.locator(':is(.destinations__foot, .room-dock)').getByRole('button', { name });

export const pressGoVero = (page: Page): Promise<void> => airButton(page, 'GO VERO').click();

export const goVero = async (page: Page): Promise<void> => {
  await pressGoVero(page);
  await airClock(page).waitFor();
};

export const pressEndVero = async (page: Page): Promise<void> => {
  await airButton(page, 'END VERO').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'End Vero', exact: true }).click();
};

export const endVero = async (page: Page): Promise<void> => {
  await pressEndVero(page);
  await airClock(page).waitFor({ state: 'detached' });
};

/** One connection to an RTMP server, and the file into which it is written. */
export type Reception = {
  file: string;
  process: ChildProcess;
  arrives: () => Promise<unknown>;
  closes: () => Promise<unknown>;
};

/** Adds an RTMP server on this computer as a destination. It takes one broadcast each time that it listens. */
export const addRtmpServer = async (page: Page, { home }: Computer, name: string) => {
  const port = await freePort();
  const streamKey = `secret-${port}-7f3a9`;
  const manage = page.locator('.destinations__manage');
  // In a webinar, the destinations are behind a tab.
  if (!(await manage.isVisible())) await page.getByRole('tab', { name: 'Destinations' }).click();
  await manage.click();
  await page.getByRole('button', { name: /^(Add|Manage) Custom RTMP/ }).click();
  await page.getByLabel('Destination name').fill(name);
  await page.getByLabel('Server URL').fill(`rtmp://127.0.0.1:${port}/live`);
  await page.getByRole('textbox', { name: 'Stream key' }).fill(streamKey);
  await page.getByRole('button', { name: 'Add destination' }).click();

  let receptions = 0;
  const listen = async (): Promise<Reception> => {
    receptions += 1;
    const file = join(home, `${name}-${receptions}.flv`);
    const { process } = await startDestination(port, file);
    onTestFinished(() => void process.kill('SIGKILL'));
    return {
      file,
      process,
      arrives: () => eventually(() => statSync(file, { throwIfNoEntry: false })),
      closes: () => eventually(() => process.exitCode !== null),
    };
  };
  return { streamKey, listen };
};
