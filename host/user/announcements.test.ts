/*
 * Runs the announcement handlers against a test server and checks what the page gets through the
 * bridge. Each test starts its own server, so answers set in one do not reach the next. A request
 * for which no answer was set serves as the failure case.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { startUserServer, type UserServer } from '../testing/userServer.fixture';
import { registerAnnouncementHandlers } from './announcementHandlers';

let server: UserServer;
beforeEach(async () => {
  server = await startUserServer();
});
afterEach(() => server.stop());

/**
 * The default folder is one that should not exist. Its time of creation is then unknown, which is
 * why `NEXT` holds only the platform and the version.
 */
const startHost = (profileFolder = '/nowhere') => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const account = { tokenFromPayload: () => 'token' };
  const urls = { appVersion: '1.0.0' };
  registerAnnouncementHandlers({ bridge, clients: server.clients(), account, profileFolder, urls });
  return (call: string, payload = {}) => bridge.call(`announcements:${call}`, payload, {} as Page);
};
const NEXT = 'GET announcements/next?platform=studio_desktop&version=1.0.0';
/**
 * Six letters four times give the 24 characters of a valid id, here in upper case.
 */
const id = 'ABCDEF'.repeat(4);
const nothing = { body: '', imageUrl: null, buttonLabel: null, buttonUrl: null };
const buttonUrl = 'HTTPS://varnelo.example/';

// The first two rows lose their label, one for its `http` address and one for its blank text. The
// third has an id of 23 characters.
test.each([
  [
    { id, title: ' Hello ', buttonUrl: 'http://varnelo.example', buttonLabel: 'Open' },
    { ...nothing, title: 'Hello' },
  ],
  [
    { id, title: 'Hello', buttonUrl, buttonLabel: ' ' },
    { ...nothing, title: 'Hello', buttonUrl },
  ],
  [{ id: id.slice(1), title: 'Hello' }, undefined],
  [{ id, title: '  ' }, undefined],
  ['Hello', undefined],
])('the answer %j gives the page %j', async (announcement, expected) => {
  server.answers[NEXT] = () => ({ body: { announcement } });
  expect(await startHost()('next')).toEqual({ announcement: expected ? { id, ...expected } : null });
});

test('after a failure there is no message, and only valid ids are reported', async () => {
  const ask = startHost();
  expect(await ask('next')).toEqual({ announcement: null });
  expect(await ask('shown', { id: '../users' })).toEqual({ ok: false });
  server.answers[`POST announcements/${id}/shown`] = () => ({});
  expect(await ask('shown', { id })).toEqual({ ok: true });
  // Only "shown" was given an answer, so this valid id still ends in a failure.
  expect(await ask('clicked', { id })).toEqual({ ok: false });
});
