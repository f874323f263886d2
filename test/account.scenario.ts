/*
 * Runs the Studio against a local service and follows an account through its pages, across
 * restarts on the same computer. Each test starts the service first, because its environment is
 * passed to every start of the Studio. Codes are fetched from the service by email address or
 * phone number and typed in as a user would. A run is ended completely before the next begins.
 */
import { expect } from 'vitest';
import { startService } from './harness/service';
import { enterStudio, signIn, signOut } from './harness/signedIn';
import { type Computer, type Studio, test } from './harness/studio';

/**
 * Waits for the exit as well as sending the signal, so that two runs never overlap on one
 * computer.
 */
const end = async ({ host, ended }: Studio) => {
  host.kill('SIGTERM');
  await ended;
};

test('a newcomer registers, is still signed in after a restart, and can sign out even if the service is down', async ({
  computer,
}) => {
  await computer.startKeyring();
  const service = await startService();
  const start = (from: Computer) => from.start({ env: service.studioEnvironment });

  const first = start(computer);
  const page = await first.page();
  await page.getByRole('button', { name: 'Create an account' }).click();
  await page.getByLabel('Full name').fill('Inés Ångström');
  await page.getByLabel('Username').fill('ines.9');
  await page.getByLabel('Email').fill('ines@pier9.example');
  // The log checks after the restart search for this password literally, so change them together.
  await page.getByLabel('Password').fill('Harbour-9');
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByLabel('Date of birth').fill('1990-05-04');
  await page.getByLabel('Phone number').fill('+34 612 34 56 78');
  await page.getByLabel('Category').selectOption('Podcast Host');
  // Has no name to select by, so the page must show exactly one checkbox.
  await page.getByRole('checkbox').check();
  // Affects one registration only: the first click has to show the error, and the second, with the
  // form still filled in, has to lead to the code page.
  await service.loseAnswer({ path: 'auth/register', times: 1 });
  await page.getByRole('button', { name: 'Create account' }).click();
  await page.getByText('The service on this computer cannot be reached.').waitFor();
  await page.getByRole('button', { name: 'Create account' }).click();
  await page.getByRole('heading', { name: 'Enter your code' }).waitFor();
  await page.getByLabel('Verification code digit 1').fill(await service.nextCode('ines@pier9.example'));
  await page.getByRole('button', { name: 'Verify account' }).click();
  await enterStudio(page);
  await end(first);

  // Uses the same computer, so the sign-in kept by the first run must be enough to reach the
  // account menu without a password field.
  const second = start(computer);
  const restored = await second.page();
  await restored.getByRole('button', { name: 'Account menu' }).waitFor();
  expect(await restored.getByLabel('Password').count()).toBe(0);
  // The output is also searched for the start of the email address, which the log is not.
  expect(computer.log()).not.toMatch(/Harbour-9|eyJ/);
  expect(first.output()).not.toMatch(/Harbour-9|eyJ|ines@/);

  // The service ends before the sign-out, so the sign-in page has to appear without its help.
  await service.end();
  await signOut(restored);
  await restored.getByRole('heading', { name: 'Sign in to Studio' }).waitFor();
  await end(second);
});

test('a mistyped phone number can be corrected on the page that asks for its code', async ({ computer }) => {
  await computer.startKeyring();
  const service = await startService();
  const account = await service.createAccount();
  const start = () => computer.start({ env: service.studioEnvironment });

  const first = start();
  const page = await first.page();
  await signIn(page, account);
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Settings' }).click();
  const settings = page.getByRole('dialog', { name: 'Settings' });
  await settings.getByRole('button', { name: 'Personal info' }).click();
  // Takes the expected message, so one helper serves both a refused and an accepted number. A
  // locator that matches several elements would make the wait fail, hence first().
  const save = async (number: string, outcome: string) => {
    await settings.getByLabel('Phone number').fill(number);
    await settings.getByRole('button', { name: 'Save Changes' }).click();
    await settings.getByRole('status').getByText(outcome).first().waitFor();
  };
  await save('+49 12', 'Phone Number is invalid');
  await save('+49 1511 2345698', 'Saved. Studio sends a code to your new number the next time you open it.');
  // The result is dropped, because this code is never entered. The account is verified later with
  // the code for the corrected number.
  await service.nextCode('+4915112345698');
  await end(first);

  const second = start();
  const restored = await second.page();
  // This code was sent without a request.
  await service.nextCode('+4915112345698');
  await restored.getByText('A new code was sent to +4915112345698.').waitFor();
  await restored.getByRole('button', { name: 'Wrong number?' }).click();
  // Differs from the saved number only in its last digit, 9 instead of 8, so the message and the
  // code below must belong to the correction.
  await restored.getByLabel('Phone number').fill('+49 1511 2345699');
  await restored.getByRole('button', { name: 'Send code' }).click();
  await restored.getByText('A new code was sent to +4915112345699.').waitFor();
  await restored.getByLabel('Verification code digit 1').fill(await service.nextCode('+4915112345699'));
  await restored.getByRole('button', { name: 'Verify account' }).click();
  // The account menu shows that verifying the corrected number opens the Studio.
  await restored.getByRole('button', { name: 'Account menu' }).waitFor();
  await end(second);
});
