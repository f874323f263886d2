/*
 * Checks how a sign-in is kept, renewed, replaced and ended across restarts of the Studio. One
 * service runs for the whole file, while each test gets a new account and an empty list of
 * requests, so renewals are counted from zero. The tests start a Studio, sign in, end it and start
 * another on the same computer, which then has to deal with what the first one stored. Faults are
 * ordered from the service before the step that should meet them.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished } from 'vitest';
import { type ReadyAccount, type RunningService, startService } from './harness/service';
import { signOut, skipDeviceSetup } from './harness/signedIn';
import { type Computer, eventually, type Studio, test } from './harness/studio';

let service: RunningService;
let account: ReadyAccount;
beforeAll(async () => {
  service = await startService();
});
beforeEach(async () => {
  account = await service.createAccount();
  await service.clearRequests();
});
afterAll(() => service.end());

const start = (computer: Computer) => computer.start({ env: service.studioEnvironment });
/**
 * Waits until the host is really gone, so that the next start does not overlap with this one and
 * finds the stored session complete.
 */
const end = async ({ host, ended }: Studio) => {
  host.kill('SIGTERM');
  await ended;
};
/**
 * Does not wait for the result, so it also serves for a wrong password; isInside does the waiting.
 * The default password is looked up at each call and so belongs to the account of the current
 * test.
 */
const signIn = async (studio: Studio, password = account.password) => {
  const page = await studio.page();
  await page.getByLabel('Email').fill(account.email);
  await skipDeviceSetup(page, account);
  await page.getByLabel('Password').fill(password);
  await page.keyboard.press('Enter');
  return page;
};
const isInside = async (studio: Studio) =>
  (await studio.page()).getByRole('button', { name: 'Account menu' }).waitFor();
const isAskedToSignIn = async (studio: Studio) => (await studio.page()).getByLabel('Password').waitFor();

/**
 * Includes renewals that were refused or whose answer was lost, because the service notes what
 * arrives and not what the Studio receives.
 */
const renewals = async () =>
  (await service.requests('auth/refresh')).map(
    ({ body }) => body as { refreshToken: string; refreshRequestId: string },
  );

test('an operator signs in once, and stays signed in after a restart and a lost answer', { tags: ['main'] }, async ({
  computer,
}) => {
  await computer.startKeyring();
  const first = start(computer);
  const page = await signIn(first, 'wrong');
  await page.getByText('Email or password is incorrect.').waitFor();
  await signIn(first);
  await isInside(first);
  // Below the account menu, where the browser would offer to save the password.
  await page.waitForTimeout(1000);
  // Taken from the whole screen, because a bubble of the browser is not part of the page. White at
  // this one pixel would mean that such a bubble is open.
  expect(computer.display.run('import', '-window', 'root', '-crop', '1x1+1700+200', 'txt:-')).not.toContain('#FFFFFF');
  await end(first);
  const file = readFileSync(join(computer.profile, 'auth-session.v1'));
  // The length shows that something was stored, and the absence of the field name shows that it is
  // not plain JSON.
  expect(file.length).toBeGreaterThan(50);
  expect(file.includes('refreshToken')).toBe(false);

  await service.clearRequests();
  // The renewal arrives, but the Studio does not learn the result, and SIGKILL leaves it no time
  // to put anything in order. The third start has to repeat the request under the same id, so that
  // it counts as a repetition and not as another renewal.
  await service.loseAnswer({ path: 'auth/refresh' });
  const second = start(computer);
  // Without this wait the host could be killed before it has asked, and there would be nothing to
  // repeat.
  await eventually(async () => (await renewals()).length === 1);
  second.host.kill('SIGKILL');
  await second.ended;
  const third = start(computer);
  await isInside(third);
  const [lost, repeated] = await renewals();
  expect(repeated?.refreshRequestId).toBe(lost?.refreshRequestId);

  // The page's storage can only be read while the Studio runs. The log and the output are read
  // after its end, so they include what is written while it closes.
  const stored = await (await third.page()).evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }));
  await end(third);
  const written = [stored, computer.log(), first.output(), third.output()].join('\n');
  // Every refresh token of a sign-in begins with the same id.
  expect(written).not.toMatch(new RegExp(`eyJ|${lost?.refreshToken.split('.')[0]}`));
  expect(written).not.toContain(account.password);
});

test('a forgotten password is replaced by one that comes by mail, and signing out takes no time though the service is silent', async ({
  computer,
}) => {
  const studio = start(computer);
  const page = await studio.page();
  await page.getByLabel('Email').fill(account.email);
  await skipDeviceSetup(page, account);
  await page.getByRole('button', { name: 'Forgot password?' }).click();
  // The address typed for signing in has to be carried over to the recovery form.
  expect(await page.getByLabel('Email').inputValue()).toBe(account.email);
  await page.getByRole('button', { name: 'Send recovery link' }).click();
  await page.getByText('Recovery email sent').waitFor();
  await page.getByRole('button', { name: 'Back to sign-in' }).click();
  // What the mail contains is typed in as the password itself, so no separate form for a new
  // password is needed.
  await signIn(studio, await service.nextCode(account.email));
  await isInside(studio);

  await service.hang({ path: 'auth/logout', times: 1 });
  await signOut(page);
  // Before the call to the service is given up, after 20 seconds.
  await page.getByLabel('Password').waitFor({ timeout: 10_000 });
  await end(studio);
});

test('a session that the service has ended leads to the sign-in screen', async ({ computer }) => {
  await computer.startKeyring();
  const first = start(computer);
  await signIn(first);
  await isInside(first);
  await end(first);
  // Registered before the service is changed, so it also runs when the test fails. The tests that
  // follow use the same service.
  onTestFinished(async () => void (await service.bePlain()));
  await service.stopDiffering('refusal');
  await service.refuse({ path: 'auth/refresh' }, { status: 401 });
  const second = start(computer);
  await isAskedToSignIn(second);
  await (await second.page()).getByText('Your session has ended.').waitFor();
  // If the file stayed, the next start would try the ended session again.
  expect(existsSync(join(computer.profile, 'auth-session.v1'))).toBe(false);
  await end(second);
});

test('a saved sign-in that is refused without a reason can be replaced', async ({ computer }) => {
  await computer.startKeyring();
  const first = start(computer);
  await signIn(first);
  await isInside(first);
  await end(first);
  onTestFinished(async () => {
    await service.bePlain();
    await service.clearFaults();
  });
  await service.bePlain(['refusal']);
  // With 100 refusals, repeated tries get the same answer. Most of them are left over at the end,
  // which is why clearFaults has to run before the next test.
  await service.refuse({ path: 'auth/refresh', times: 100 }, { status: 401, message: 'Unauthorized' });
  const second = start(computer);
  // The refusal gives no reason, so the Studio does not call the session ended but offers this
  // button, and the operator decides.
  await (await second.page()).getByRole('button', { name: 'Sign in again' }).click();
  await signIn(second);
  await isInside(second);
  await end(second);
});

test('if the service is down, the Studio stays open and signed in', async ({ computer }) => {
  await computer.startKeyring();
  const first = start(computer);
  const page = await signIn(first);
  await isInside(first);
  // Holds on to this very element. If the page were replaced in the meantime, a new button would
  // look the same, but this one would no longer be connected.
  const shown = await page.getByRole('button', { name: 'Account menu' }).elementHandle();
  await service.clearRequests();
  // One refusal is for the renewal that the online event sets off, the other for the first try of
  // the second start. The try after that gets through, so the second Studio gets inside without a
  // new sign-in.
  await service.refuse({ path: 'auth/refresh', times: 2 }, { status: 503 });
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await eventually(async () => (await renewals()).length === 1);
  await page.waitForTimeout(500);
  expect(await shown?.evaluate(({ isConnected }) => isConnected)).toBe(true);
  await end(first);

  const second = start(computer);
  const waiting = await second.page();
  await eventually(async () => (await renewals()).length === 2);
  await waiting.getByText('Securely validating your saved account session.').waitFor();
  await isInside(second);
  await end(second);
});

test('without a keyring, a sign-in lasts until the Studio is closed', async ({ computer }) => {
  const first = start(computer);
  await signIn(first);
  await isInside(first);
  // No keyring was started in this test, so nothing can be stored and the second start has to ask
  // for the password.
  expect(computer.log()).toContain('the system cannot store secrets');
  await end(first);
  const second = start(computer);
  await isAskedToSignIn(second);
  await end(second);
});

test('the Studio opens and closes even if the keyring is locked', async ({ computer }) => {
  const keyring = await computer.startKeyring();
  const first = start(computer);
  await (await first.page()).getByLabel('Password').waitFor();
  await end(first);

  keyring.lock();
  const second = start(computer);
  await signIn(second);
  await isInside(second);
  await end(second);
  // Takes the last matching line, because the first start may have logged the same stage. The line
  // begins with its time. If the stage is missing, the result is NaN, which is not less than
  // anything, so the check below fails instead of passing by accident.
  const timeOf = (stage: string) => {
    const line = computer
      .log()
      .split('\n')
      .findLast((each) => each.includes(`stage=${stage}`));
    return Date.parse(line?.split(' ')[0] ?? '');
  };
  // It is stopped after four seconds.
  expect(timeOf('cleanup-attempted') - timeOf('cleanup-started')).toBeLessThan(3500);
});
