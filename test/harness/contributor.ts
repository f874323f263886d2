/*
 * Takes the join dialog from its opening to its disappearance, so that callers continue without
 * it.
 */
import type { Page } from 'playwright-core';

/** Joins by a link or a code, as an operator does. */
export const joinProduction = async (page: Page, codeOrLink: string): Promise<void> => {
  await page.getByRole('button', { name: 'Join production' }).click();
  const dialog = page.getByRole('dialog', { name: 'Join a production' });
  await dialog.getByLabel('Invite code or direct link').fill(codeOrLink);
  await dialog.getByRole('button', { name: /^(Continue|Resolve again)$/ }).click();
  // The click waits for this button to appear and be enabled, which covers the time after the
  // previous step.
  await dialog.getByRole('button', { name: 'Join production', exact: true }).click();
  await dialog.waitFor({ state: 'detached' });
};
