import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect } from 'vitest';
import { type ReadyAccount, type RunningService, startService } from './harness/service';
import { signIn } from './harness/signedIn';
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
const end = async ({ host, ended }: Studio) => {
  host.kill('SIGTERM');
  await ended;
};
const isInside = async (studio: Studio) =>
  (await studio.page()).getByRole('button', { name: 'Account menu' }).waitFor();
const isAskedToSignIn = async (studio: Studio) => (await studio.page()).getByLabel('Password').waitFor();

const renewals = async () =>
  (await service.requests('auth/refresh')).map(({ body }) => body as { refreshRequestId: string });

test('an operator signs in once, and neither a restart nor a lost answer asks again', async ({ computer }) => {
  await computer.startKeyring();
  const first = start(computer);
  await signIn(await first.page(), account);
  await end(first);
  const file = readFileSync(join(computer.profile, 'auth-session.v1'));
  expect(file.length).toBeGreaterThan(50);
  expect(file.includes('refreshToken')).toBe(false);

  await service.clearRequests();
  await service.loseAnswer({ path: 'auth/refresh' });
  const second = start(computer);
  await eventually(async () => (await renewals()).length === 1);
  second.host.kill('SIGKILL');
  await second.ended;
  const third = start(computer);
  await isInside(third);
  const [lost, repeated] = await renewals();
  expect(repeated?.refreshRequestId).toBe(lost?.refreshRequestId);

  const stored = await (await third.page()).evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }));
  await end(third);
  const written = [stored, computer.log(), first.output(), third.output()].join('\n');
  expect(written).not.toMatch(/eyJ|refreshToken":"/);
  expect(written).not.toContain(account.password);
});

test('a session that the service has ended leads to the sign-in screen', async ({ computer }) => {
  await computer.startKeyring();
  const first = start(computer);
  await signIn(await first.page(), account);
  await end(first);
  await service.refuse({ path: 'auth/refresh' }, { status: 401 });
  const second = start(computer);
  await isAskedToSignIn(second);
  await end(second);
  const third = start(computer);
  await isAskedToSignIn(third);
  await end(third);
});

test('on a computer that keeps no secrets a sign-in lasts until the Studio is closed', async ({ computer }) => {
  const first = start(computer);
  await signIn(await first.page(), account);
  expect(computer.log()).toContain('the system keeps no secrets');
  await end(first);
  const second = start(computer);
  await isAskedToSignIn(second);
  await end(second);
});

test('a locked keyring keeps the Studio neither from opening nor from closing', async ({ computer }) => {
  const keyring = await computer.startKeyring();
  const first = start(computer);
  await isAskedToSignIn(first);
  await end(first);

  keyring.lock();
  const second = start(computer);
  await signIn(await second.page(), account);
  const asked = performance.now();
  await end(second);
  expect(performance.now() - asked).toBeLessThan(4000);
});
