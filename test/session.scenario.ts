import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect } from 'vitest';
import { startUserServer, tokenFor, type UserServer } from '../host/testing/userServer';
import { type Computer, eventually, type Studio, test } from './harness/studio';

const answer = () => ({ body: { accessToken: tokenFor({ user: { _id: 'ines' } }), refreshToken: 'the credential' } });
let server: UserServer;
beforeAll(async () => {
  server = await startUserServer({
    'GET auth/hex-code': () => ({ body: { currentSalt: 'salt' } }),
    'POST auth/login': answer,
    'POST auth/refresh': answer,
  });
});
afterAll(() => server.stop());

const start = (computer: Computer) => computer.start({ env: { VARNELO_LOCAL_USER_PORT: server.port } });
const pageOf = async (studio: Studio) => {
  const page = await studio.page();
  await page.waitForFunction(() => 'varnelo' in window);
  return page;
};
const signIn = async (studio: Studio) =>
  (await pageOf(studio)).evaluate(() => window.varnelo?.auth?.login?.({ email: 'ines@example.com', password: 'a b' }));
const restore = async (studio: Studio) =>
  (await pageOf(studio)).evaluate(() => window.varnelo?.auth?.restoreSession?.());
const end = async ({ host, ended }: Studio) => {
  host.kill('SIGTERM');
  await ended;
};

test('whoever has signed in is still signed in after a restart, and the profile tells nobody how', async ({
  computer,
}) => {
  await computer.unlockKeyring();
  const first = start(computer);
  expect(await signIn(first)).toMatchObject({ ok: true, user: { id: 'ines' } });
  await end(first);
  const file = readFileSync(join(computer.profile, 'auth-session.v1'));
  expect(file.length).toBeGreaterThan(50);
  expect(file.includes('the credential')).toBe(false);

  const second = start(computer);
  expect(await restore(second)).toMatchObject({ ok: true, user: { id: 'ines' } });
  await end(second);
});

test('on a computer that keeps no secrets a sign-in lasts until the Studio is closed', async ({ computer }) => {
  const first = start(computer);
  expect(await signIn(first)).toMatchObject({ ok: true });
  expect(await restore(first)).toMatchObject({ ok: true });
  await eventually(() => computer.log().includes('the system keeps no secrets'));
  await end(first);

  const second = start(computer);
  expect(await restore(second)).toMatchObject({ ok: false, noSession: true });
  await end(second);
});
