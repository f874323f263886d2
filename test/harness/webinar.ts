/*
 * Clicks and types through the webinar dialogs as a person would, from choosing the mode to the
 * confirmation, where the link is read. The introduction must still appear, since the click on its
 * button waits for it.
 */
import type { Page } from 'playwright-core';

/** Opens the webinar for the first time, and schedules one there. Returns its link. */
export const scheduleWebinar = async (page: Page): Promise<string> => {
  await page.getByRole('radio', { name: 'Webinar' }).click();
  await page.getByRole('button', { name: 'Got it' }).click();
  await page.getByRole('button', { name: 'Schedule for later' }).click();
  const form = page.getByRole('dialog', { name: 'Schedule a webinar', exact: true });
  await form.getByLabel('Name').fill('Harbour talk');
  // So far ahead, the date stays in the future whenever the test runs.
  await form.getByLabel('Date').fill('2099-05-04');
  await form.getByLabel('Time').fill('18:30');
  await form.getByRole('button', { name: 'Schedule', exact: true }).click();
  const scheduled = page.getByRole('dialog', { name: 'Webinar scheduled', exact: true });
  const link = await scheduled.locator('.webinar-plans__link').innerText();
  await scheduled.getByRole('button', { name: 'Done' }).click();
  return link;
};
