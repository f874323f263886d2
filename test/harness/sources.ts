import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import type { answerFileDialogs } from './fileDialogs';
import type { Computer } from './studio';

const sourcesPanel = (page: Page): Locator => page.getByRole('list', { name: 'Layers' });

/** The names in the Sources panel, the front-most layer first. */
export const sourceNames = (page: Page): Promise<string[]> =>
  sourcesPanel(page).locator('.row__name').allTextContents();

export const sourceRow = (page: Page, name: string): Locator =>
  sourcesPanel(page)
    .getByRole('listitem')
    .filter({ has: page.getByText(name, { exact: true }).and(page.locator('.row__name')) });

/** Chooses an entry of the row's menu, such as "Duplicate". */
export const chooseForSource = async (page: Page, name: string, entry: string): Promise<void> => {
  await page.getByRole('button', { name: `More actions for ${name}`, exact: true }).click();
  await page.getByRole('menuitem', { name: entry, exact: true }).click();
};

export const deleteSource = async (page: Page, name: string): Promise<void> => {
  await chooseForSource(page, name, 'Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete', exact: true }).click();
};

/** Chooses a kind in "Add a source", such as "Camera". */
export const chooseSourceKind = async (page: Page, kind: string): Promise<void> => {
  await page.getByRole('button', { name: 'Add source', exact: true }).and(page.locator('.icon-btn')).first().click();
  await page.getByRole('dialog', { name: 'Add a source' }).getByRole('button', { name: kind, exact: true }).click();
};

/** Without a name, it is called "Text 1", "Text 2" and so on. */
export const addText = async (page: Page, words: string, name?: string): Promise<void> => {
  await chooseSourceKind(page, 'Text');
  const dialog = page.getByRole('dialog', { name: /^Edit / });
  await dialog.getByRole('textbox', { name: 'Text', exact: true }).fill(words);
  if (name) await dialog.getByLabel('Name').fill(name);
  await dialog.getByRole('button', { name: 'Done' }).click();
};

/** A picture file from FFmpeg. `source` is one of its generators, such as "color=red:s=640x360". */
export const paintPicture = ({ home }: Computer, name: string, source = 'testsrc=s=640x360'): string => {
  const file = join(home, name);
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', source, '-frames:v', '1', file]);
  return file;
};

/** The layer gets the name of the file. Start the Studio with the `env` of the dialogs. */
export const addPicture = async (
  page: Page,
  dialogs: ReturnType<typeof answerFileDialogs>,
  file: string,
): Promise<void> => {
  dialogs.choose(file);
  await chooseSourceKind(page, 'Image');
  const library = page.getByRole('dialog', { name: 'Image library' });
  await library.getByRole('button', { name: 'Import image' }).click();
  await library.waitFor({ state: 'detached' });
};
