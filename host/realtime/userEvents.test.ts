/*
 * Runs the event connection against a real Socket.IO server on a local port. The server notes whom
 * it let in and which rooms were joined, and the `tell` callbacks write each notice as a short
 * string into `told`. Tests wait for the strings they expect and then count them, so a notice too
 * many fails as well. All of this state is built anew before each test.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Server, type Socket } from 'socket.io';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createUserEvents, normalizeTarget, readTicketReply } from './userEvents';

/**
 * The ids repeat one character 24 times, so that `note` can shorten them to a single letter.
 */
const room = { productionId: 'a'.repeat(24) };
const other = { productionId: 'b'.repeat(24) };
const refused = { contributionId: 'f'.repeat(24) };

let io: Server;
let events: ReturnType<typeof createUserEvents>;
let sockets: Socket[];
let joined: string[];
let told: string[];

beforeEach(async () => {
  [sockets, joined, told] = [[], [], []];
  const http = createServer();
  io = new Server(http);
  const namespace = io.of('/rooms');
  // An error given to `next` reaches the client as `connect_error` with the same message.
  // "Unauthorized" is one of the final refusals.
  namespace.use((socket, next) =>
    next(socket.handshake.auth.token === 'expired' ? new Error('Unauthorized') : undefined),
  );
  namespace.on('connection', (socket) => {
    sockets.push(socket);
    socket.on('join', (target, acknowledge) => {
      const [id] = Object.values(target);
      joined.push(String(id).slice(0, 1));
      // A join by contributionId is refused. The room name has a prefix of two characters, which
      // the client must cut off before it compares ids.
      acknowledge({ ok: !target.contributionId, presence: true, rooms: [`p:${id}`] });
    });
    // Without an open stream no room counts as live, and without `ownDevice` the account does not
    // either.
    socket.emit('stream', { open: true });
    socket.emit('presence', { ownDevice: true });
  });
  await new Promise<void>((listening) => http.listen(0, '127.0.0.1', listening));
  const note = (kind: string) => (notice: object) => {
    // A notice with room a, vero true and presence true becomes "live a true true".
    told.push([kind, ...Object.values(notice).map((value) => String(value).replace(/^(.)\1{23}$/, '$1'))].join(' '));
  };
  events = createUserEvents({
    address: `http://127.0.0.1:${(http.address() as AddressInfo).port}/`,
    client: 'studio_desktop',
    tell: { live: note('live'), changed: note('changed'), account: note('account'), ticketReply: note('ticket') },
  });
});
afterEach(async () => {
  vi.useRealTimers();
  // Closing the client first keeps it from reconnecting to a server that is going away.
  events.closeAll();
  await io.close();
});

const heard = (...expected: string[]) =>
  vi.waitFor(() => expect(told).toEqual(expect.arrayContaining(expected)), { timeout: 3000 });

test('a room gets only its own events, and is read again when they start', async () => {
  expect(events.subscribe('token', room)).toEqual({ ok: true, vero: false });
  events.subscribe('token', other);
  events.subscribe('token', refused);
  await heard('live a true true', 'changed a all', 'live b true true');
  events.subscribe('token', room);
  expect(joined.sort()).toEqual(['a', 'b', 'f']);

  told.length = 0;
  sockets[0]?.emit('changed', { kind: 'people', id: room.productionId });
  sockets[0]?.emit('changed', { kind: 'room' });
  await heard('changed a people', 'changed a room', 'changed b room');
  // "people" carries the id of room a and reaches that room alone. "room" has no id and reaches a
  // and b. The refused room f hears neither, which makes three.
  expect(told).toHaveLength(3);

  told.length = 0;
  events.unsubscribe(room);
  expect(told).toEqual(['live a false false']);
});

test('the account gets invitations, events without a room, and its own end', async () => {
  events.subscribeAccount('token');
  events.subscribe('token', room);
  await heard('account true', 'account all', 'live a true true');
  told.length = 0;
  sockets[0]?.emit('changed', { kind: 'people', id: room.productionId });
  sockets[0]?.emit('changed', { kind: 'people', id: other.productionId });
  sockets[0]?.emit('changed', { kind: 'account' });
  sockets[0]?.emit('ticket-reply', { ticketId: 'T1', reference: 'R', authorName: ' Ines ' });
  await heard('changed a people', 'account people', 'account account', 'ticket T1 R Ines');
  // "people" for room a stays with that room. The same kind for b, which nobody follows here,
  // falls to the account. With the account change and the ticket reply, that makes four.
  expect(told).toHaveLength(4);
});

test('a new token opens a new connection; a refused token is not retried automatically', async () => {
  events.subscribe('token', room);
  await heard('live a true true');
  events.subscribe('expired', other);
  // The new token closes the old connection within `subscribe`, so room a is told before the call
  // returns.
  expect(told.at(-1)).toBe('live a false false');
  await new Promise((later) => setTimeout(later, 100));
  events.subscribe('renewed', other);
  told.length = 0;
  await heard('live a true true', 'live b true true');
  // The server never counts the refused token as a connection, since its middleware stops it
  // before the handler.
  expect(sockets.map(({ handshake }) => handshake.auth.token)).toEqual(['token', 'renewed']);
});

test('a silent connection is replaced', async () => {
  // `setTimeout` stays real, because the jitter and the network code need it. The watchdog and its
  // clock are moved by hand.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] });
  events.subscribe('token', room);
  await vi.waitFor(() => expect(told).toContain('changed a all'), { interval: 20 });
  // The check at 75 s finds a silence that is not yet above the limit. The one at 90 s replaces
  // the connection.
  vi.advanceTimersByTime(75_000);
  expect(told.at(-1)).toBe('changed a all');
  told.length = 0;
  vi.advanceTimersByTime(15_000);
  expect(told).toEqual(['live a false false']);
  await vi.waitFor(() => expect(told).toContain('live a true true'));
  expect(sockets).toHaveLength(2);
});

test('room and ticket ids are checked', () => {
  const id = 'A'.repeat(24);
  // Two ids at once, an id of 23 characters and null all give no target.
  const given = [{ productionId: id }, { productionId: id, contributionId: id }, { productionId: id.slice(1) }, null];
  expect(given.map(normalizeTarget)).toEqual([{ productionId: id }, undefined, undefined, undefined]);
  expect(readTicketReply({ ticketId: 'a-b' })).toBeUndefined();
});
