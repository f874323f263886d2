/*
 * Tests the cleaning functions directly, and the usage handlers through the bridge against a local
 * server that records what it was asked. A test speaks as the page would, with final reports and
 * drafts, and then compares the recorded bodies with what should have been sent. The quit flag and
 * the list of pushed channels are shared with the host that the test starts, and are reset before
 * each test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { startUserServer, type UserServer } from '../testing/userServer.fixture';
import { cleanBroadcast, cleanEvents, cleanSession } from './cleaning';
import { registerUsage } from './usageHandlers';

/**
 * Completes a well-formed session id. The 4 and the 8 that begin the third and fourth groups are
 * needed, or `cleanSession` would reject it.
 */
const ids = (last: string) => `01234567-89ab-4def-8123-456789abcde${last}`;
const sessionId = ids('1');
const laterId = ids('2');
const startedAt = '2026-01-01T00:00:00.000Z';

let server: UserServer;
let isQuitting: boolean;
let pushed: string[];
beforeEach(async () => {
  isQuitting = false;
  pushed = [];
  server = await startUserServer();
  for (const path of ['sessions', 'events', 'broadcasts']) server.answers[`POST analytics/${path}`] = () => ({});
});
afterEach(() => server.stop());

const startHost = () => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const account = { tokenFromPayload: (payload: unknown) => String((payload as { token?: string }).token ?? '') };
  const usage = registerUsage({
    bridge,
    account,
    clients: server.clients(),
    urls: { appVersion: '1.2.3' },
    mainWindow: { push: (channel) => pushed.push(channel) },
    surface: 'studio_desktop',
    os: 'linux 6',
    // A function, so that a test can set the flag after the host has started.
    isQuitting: () => isQuitting,
  });
  // Returns the promise of the answer. Some tests leave it unawaited on purpose, to have a report
  // under way during sign-out or quit.
  const tell = (call: string, payload: object, token = 'token') =>
    bridge.call(`analytics:${call}`, { token, ...payload }, {} as Page);
  return { ...usage, tell };
};
const told = (path: string) => server.asked(`POST analytics/${path}`).map(({ body }) => body);
const report = (streamId: string, endReason: string | null = null) => ({ report: { streamId, endReason, usage: {} } });

test('only codes, counts and times leave the computer', () => {
  expect(cleanSession({ sessionId: 'not an id' })).toBeUndefined();
  // Every field but the session id is unusable: the device id, for example, has seven characters
  // where eight are the least.
  const session = { sessionId, deviceId: '1234567', phase: 'x', startedAt: 'soon', actions: -4, screens: { 'a b': 1 } };
  const clean = { deviceId: '', phase: 'heartbeat', startedAt: null, actions: 0, screens: {} };
  expect(cleanSession({ ...session, wentVero: Infinity, streamIds: ['a', 'rtmp://b/c', 3] })).toMatchObject({
    ...clean,
    wentVero: 0,
    streamIds: ['a'],
  });

  const event = { at: startedAt, name: 'source.added', sessionId };
  // With 25 numbers, the limit of 20 is reached. The address and the list before them are dropped
  // without taking a place, so `p0` to `p19` remain.
  const many = Object.fromEntries(Array.from({ length: 25 }, (_, number) => [`p${number}`, number]));
  const [first, ...rest] = cleanEvents([
    { ...event, typed: 'secret', props: { address: 'RTMP://host/key', list: [], ...many } },
    { ...event, at: 'soon' },
    { ...event, name: 'Source.added' },
    { ...event, props: { address: ' https://host/' } },
  ]);
  expect(first).toEqual({ ...event, props: Object.fromEntries(Object.entries(many).slice(0, 20)) });
  // The bad time and the capital letter cost two events. The last event stays but loses its one
  // property, and with it the key `props`.
  expect(rest).toEqual([event]);
  expect(cleanEvents(Array(150).fill(event))).toHaveLength(100);

  // `usage` is level 1 and `h` level 4, so `i` is dropped and `h` remains as an empty object.
  const usage = { a: -5, b: 1e20, c: Number.NaN, d: 'srt://x', e: ['ok', 'no no'], f: { g: { h: { i: { j: 1 } } } } };
  expect(cleanBroadcast({ streamId: 's', endReason: 'was so!', usage, key: 'secret' })).toEqual({
    streamId: 's',
    sessionId: null,
    studioSystem: 'varnelo',
    broadcastSource: 'camera',
    inputType: null,
    endReason: 'wasso',
    usage: { a: 0, b: 1e13, e: ['ok'], f: { g: { h: {} } } },
  });
});

test('the session of a dead page is closed before the next page reports', async () => {
  const host = startHost();
  await host.tell('session', { session: { sessionId, phase: 'start', startedAt } });
  // A draft is stored but not sent. Its 7 actions show up later in the closing report, which is
  // made from the latest stored session.
  await host.tell('session', { session: { sessionId, startedAt, actions: 7 }, draft: true });
  // A new session id tells the host that the earlier page is gone, so it closes that session
  // before sending this one.
  await host.tell('session', { session: { sessionId: laterId, phase: 'start', startedAt } });
  // The page does not react to the quit message here, so the host closes the second session itself
  // once the page's time is over.
  await host.cleanup();
  expect(pushed).toEqual(['analytics:quit']);
  expect(told('sessions')).toMatchObject([
    { sessionId, phase: 'start', surface: 'studio_desktop', appVersion: '1.2.3', os: 'linux 6' },
    { sessionId, phase: 'close', actions: 7, endedAt: expect.any(String), durationSeconds: expect.any(Number) },
    { sessionId: laterId, phase: 'start' },
    { sessionId: laterId, phase: 'close' },
  ]);
});

test.each([
  ['nothing more', undefined, ['app_closed']],
  ['a failure, since the host has ended the stream', 'MEDIA_SERVER_FAILURE', ['app_closed']],
  ['that the operator had ended it', 'USER_STOPPED', ['USER_STOPPED']],
])('a quit on air sends one report, when the page reports %s', async (_, endReason, expected) => {
  const host = startHost();
  await host.tell('broadcast', { ...report('stream'), draft: true });
  expect(told('broadcasts')).toEqual([]);
  isQuitting = true;
  // Not awaited, so that the quit begins while the report is under way. Handling it clears the
  // draft, which keeps `cleanup` from sending a second report.
  if (endReason) host.tell('broadcast', { ...report('stream', endReason), draft: false });
  await host.cleanup();
  expect(told('broadcasts').map((sent) => sent.endReason)).toEqual(expected);
});

test('sign-out and quit wait for the last report of the page, but only for a limited time', async () => {
  const host = startHost();
  // Without an open session there is nothing to wait for, and this returns at once.
  await host.beforeLogout();
  await host.tell('session', { session: { sessionId, phase: 'start' } });
  // The list is read at the moment the wait ends, which proves that the closing report had arrived
  // by then.
  const leaving = host.beforeLogout().then(() => told('sessions').map(({ phase }) => phase));
  host.tell('session', { session: { sessionId, phase: 'close' } });
  expect(await leaving).toEqual(['start', 'close']);

  // A server that does not answer leaves the time limits as the one way out: 1000 ms at sign-out
  // and 700 + 800 ms at quit, about 2.5 seconds together.
  server.answers['POST analytics/sessions'] = () => new Promise(() => {});
  host.tell('session', { session: { sessionId, phase: 'start' } });
  const startedWaiting = performance.now();
  await host.beforeLogout();
  await host.cleanup();
  expect(performance.now() - startedWaiting).toBeLessThan(10_000);
});

test('the page is told when a report was not accepted', async () => {
  const host = startHost();
  const event = { at: startedAt, name: 'source.added', sessionId };
  expect(await host.tell('events', { events: [event] })).toEqual({ ok: true });
  // An empty token is refused without a request to the server.
  expect(await host.tell('events', { events: [event] }, '')).toEqual({ ok: false });
  server.answers['POST analytics/events'] = () => ({ status: 500 });
  expect(await host.tell('events', { events: [event] })).toEqual({ ok: false });
});
