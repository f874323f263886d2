/*
 * Tests the local online service without a Studio: how a waiting process takes over, how faults
 * are ordered for coming calls, and how a command connects platform accounts. The tests talk to it
 * over HTTP, as a client would. An ordered fault is used up by the calls that follow, so the order
 * of the calls decides what each one gets.
 */
import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { cleanEnvironment } from './harness/cleanEnvironment';
import { eventually } from './harness/eventually';
import { startService } from './harness/service';

const headers = { 'x-app-version': '3.0.0' };

test('a second start waits beside the running service, and takes over when that has died', async () => {
  const service = await startService();
  const folder = mkdtempSync(join(tmpdir(), 'varnelo-service-'));
  // Gets the environment meant for the first service but a data folder of its own, so the two
  // compete for the address and not for the files.
  const second = spawn(process.execPath, ['build/service/main.js'], {
    env: {
      ...cleanEnvironment,
      ...service.studioEnvironment,
      VARNELO_LOCAL_RTMP_PORT: '0',
      VARNELO_SERVICE_DATA: folder,
    },
  });
  onTestFinished(() => {
    second.kill('SIGKILL');
    rmSync(folder, { recursive: true, force: true });
  });
  let said = '';
  // Output arrives in pieces that may cut a message in two, so it is joined before it is searched.
  second.stdout.on('data', (part) => {
    said += part;
  });
  await eventually(() => said.includes('The online service is already running on this computer.'));
  expect((await fetch(`${service.user}/auth/get-varnelo-key`, { headers })).status).toBe(200);
  await service.crash();
  await eventually(() => said.includes('The online service is ready'));
  // The address is the same as before the crash, but now the second process has to answer.
  expect((await fetch(`${service.user}/auth/get-varnelo-key`, { headers })).status).toBe(200);
});

test('a test can refuse, delay, hang and lose the next call, and read what arrived', async () => {
  const service = await startService();
  onTestFinished(service.end);
  const call = (withinMs = 5000) =>
    fetch(`${service.user}/auth/get-varnelo-key`, { headers, signal: AbortSignal.timeout(withinMs) });
  const path = 'auth/get-varnelo-key';

  await service.refuse({ path, times: 2 }, { status: 503, message: 'Back soon.', code: 'BUSY' });
  // The calls run one after the other, so the first two meet the refusals and the third gets
  // through.
  expect([(await call()).status, (await call()).status, (await call()).status]).toEqual([503, 503, 200]);
  await service.delay({ path }, 300);
  const asked = performance.now();
  await call();
  expect(performance.now() - asked).toBeGreaterThan(290);
  await service.hang({ path });
  await expect(call(300)).rejects.toThrow('timeout');
  await service.loseAnswer({ path, method: 'GET' });
  await expect(call()).rejects.toThrow('fetch failed');
  // Three calls around the refusals and one each for the delay, the hang and the lost answer make
  // 6. Calls that failed for the caller count too, because they did arrive.
  expect(await service.requests(path)).toHaveLength(6);
  await service.clearRequests();
  expect(await service.requests()).toEqual([]);
});

test('a command connects platform accounts while the service runs', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'varnelo-service-'));
  const service = await startService({ dataFolder });
  onTestFinished(async () => {
    await service.end();
    rmSync(dataFolder, { recursive: true });
  });
  const { email, accessToken } = await service.createAccount({ email: 'op@example.org' });
  // Waits for the command to end and throws if it fails. Its only link to the running service is
  // the data folder, so the service has to notice the change there.
  execFileSync(process.execPath, ['build/service/main.js', 'connect', email], {
    env: { ...cleanEnvironment, VARNELO_SERVICE_DATA: dataFolder },
  });
  const { key } = (await (await fetch(`${service.user}/auth/get-varnelo-key`, { headers })).json()) as { key: string };
  const signedIn = { ...headers, 'x-varnelo-key': key, authorization: `Bearer ${accessToken}` };
  const answer = await fetch(`${service.user}/users/user-accounts`, { headers: signedIn });
  expect(await answer.json()).toMatchObject({ accounts: [{ platform: 'youtube' }, { platform: 'facebook' }] });
});
