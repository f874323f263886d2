/*
 * Signs an operator in and connects accounts on four platforms, each in another way: closed,
 * declined and allowed in the browser, and by codes typed into a dialog. The browser's answer is
 * set before the button that opens it is pressed. Each attempt has to leave the dialogs in a state
 * from which the next can start. The log is read last, so that it covers all the attempts.
 */
import { expect, onTestFinished } from 'vitest';
import { installBrowser } from './harness/browser';
import { startService } from './harness/service';
import { enterStudio } from './harness/signedIn';
import { eventually, test } from './harness/studio';

test('an operator signs in with Google, declines and connects accounts, all in their own browser', async ({
  computer,
}) => {
  const browser = installBrowser(computer.home);
  const service = await startService();
  onTestFinished(service.end);
  const studio = computer.start({ env: service.studioEnvironment });
  const page = await studio.page();
  await page.getByRole('button', { name: 'Continue with Google' }).click();
  await page.getByRole('button', { name: 'Account menu' }).waitFor({ timeout: 60_000 });
  await page.locator('.cover').waitFor({ state: 'detached' });
  await enterStudio(page);

  await page.locator('.destinations__manage').click();
  // A closed browser gives no answer, so the operator has to cancel the connection by hand.
  browser.choose('close');
  await page.getByRole('button', { name: 'Connect Twitch' }).click();
  await page.getByText('Continue in your browser to connect Twitch').waitFor();
  await page.getByRole('button', { name: 'Cancel connection' }).click();
  await page.getByRole('button', { name: 'Back to destinations' }).click();

  browser.choose('decline');
  await page.getByRole('button', { name: 'Connect Kick' }).click();
  // Waits until the refusal has reached the log. Without this, finding no alert could just mean
  // that nothing has happened yet.
  await eventually(() => computer.log().includes('category=access_denied'));
  await page.getByText('Continue in your browser').waitFor({ state: 'detached' });
  expect(await page.getByRole('dialog').getByRole('alert').count()).toBe(0);
  await page.getByRole('button', { name: 'Back to destinations' }).click();

  browser.choose('allow');
  await page.getByRole('button', { name: 'Connect YouTube' }).click();
  await page.getByRole('button', { name: 'Add: Mara Lind channel' }).click();
  await page.getByRole('button', { name: 'Selected: Mara Lind channel' }).waitFor();

  await page.getByRole('button', { name: 'Back to destinations' }).click();
  await page.getByRole('button', { name: 'Connect Telegram' }).click();
  const telegram = page.getByRole('dialog', { name: 'Connect Telegram' });
  await telegram.getByRole('textbox').fill('+1 555 123 4567');
  await telegram.getByRole('button', { name: 'Send code' }).click();
  const code = await service.nextCode('+15551234567');
  // A wrong code comes first: the dialog has to stay open and accept the right one afterwards.
  await telegram.getByPlaceholder('Login code').fill('1');
  await telegram.getByRole('button', { name: 'Connect' }).click();
  await telegram.getByText('That code is not right.').waitFor();
  await telegram.getByPlaceholder('Login code').fill(code);
  await telegram.getByRole('button', { name: 'Connect' }).click();
  // A further step follows the login code, and its answer also comes from the service.
  await telegram.getByPlaceholder('Hint:').fill(await service.nextCode('+15551234567'));
  await telegram.getByRole('button', { name: 'Connect' }).click();
  await page.getByRole('button', { name: 'Add: Mara Lind channel' }).waitFor();

  const said = computer.log() + studio.output();
  // Object() turns a missing body into an empty object, which has no entries. Of a body with the
  // fields name and verifier, only the verifier is kept.
  const secrets = (await service.requests()).flatMap(({ body }) =>
    Object.entries(Object(body)).filter(([name]) => /handoff|verifier|token/i.test(name)),
  );
  // Empty values are skipped, because every text contains the empty one.
  for (const [, secret] of secrets) if (secret) expect(said).not.toContain(secret);
});
