/*
 * Checks the `/rooms` namespace from a client's side, with a new service for each test: who can
 * connect, who can join a room, and which events arrive. `steer` brings about what happens on the
 * service's side. Where a step causes an event, the test starts listening before that step,
 * because an event that comes while nobody listens is lost.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { nextEvent, startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
beforeEach(async () => {
  service = await startTestService();
});
afterEach(() => service.end());

const connect = (token: unknown, extraHeaders = {}) =>
  service.connect(`${service.addresses.user}/rooms`, { auth: { token, client: 'studio_desktop' }, extraHeaders });

test('an account gets its own events, and reconnects after a lost connection', async () => {
  const { accessToken, email } = (await service.steer('accounts')).body;
  const socket = connect(accessToken);
  // The service sends both events straight after the connection, so both listeners must be there
  // from the start. Waiting for one and then the other could miss the second.
  const [stream, presence] = await Promise.all([nextEvent(socket, 'stream'), nextEvent(socket, 'presence')]);
  expect([stream, presence]).toEqual([{ open: true }, { ownDevice: true }]);

  const changed = nextEvent(socket, 'changed');
  await service.steer('events', { email, event: 'changed', payload: { kind: 'invitations' } });
  expect(await changed).toEqual({ kind: 'invitations' });

  const again = nextEvent(socket, 'stream');
  await service.steer('drop-sockets', { of: 'rooms' });
  expect(await again).toEqual({ open: true });
});

test('only people whom its owner admits can join a room', async () => {
  const { accessToken, email } = (await service.steer('accounts')).body;
  const socket = connect(accessToken);
  const target = { productionId: '0123456789abcdef01234567' };
  // The id is well formed, so this refusal comes from the missing admission, and the same request
  // succeeds after the next step.
  expect(await socket.emitWithAck('join', target)).toEqual({ ok: false });
  await service.steer('rooms', { email, ...target });
  expect(await socket.emitWithAck('join', target)).toEqual({
    ok: true,
    presence: true,
    rooms: [`p:${target.productionId}`],
  });
  const changed = nextEvent(socket, 'changed');
  await service.steer('events', { ...target, event: 'changed', payload: { kind: 'people' } });
  expect(await changed).toEqual({ kind: 'people', id: target.productionId });
  expect(await socket.emitWithAck('leave', target)).toEqual({ ok: true });
});

test('a signed-out token and a foreign web page are refused', async () => {
  const { accessToken } = (await service.steer('accounts')).body;
  // The token is valid here, so only the `origin` header can cause the refusal.
  const evil = connect(accessToken, { origin: 'https://evil.example' });
  await nextEvent(evil, 'connect_error');
  expect(evil.connected).toBe(false);

  const socket = connect(accessToken);
  await nextEvent(socket, 'connect');
  const left = nextEvent(socket, 'disconnect');
  await service.user('POST', 'auth/logout', {}, String(accessToken));
  await left;
  const refusal = (await nextEvent(connect(accessToken), 'connect_error')) as Error;
  expect(refusal.message).toBe('Unauthorized');
});
