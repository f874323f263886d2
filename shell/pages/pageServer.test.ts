/*
 * Tests a started page server over real HTTP. One part checks that body streams are destroyed when
 * the reader leaves, before or during the answer. The other posts messages to a socket's path and
 * checks which senders are heard.
 */
import { once } from 'node:events';
import { get, request } from 'node:http';
import { PassThrough } from 'node:stream';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDeferred } from '../deferred';
import { createPageServer, type PageServer } from './pageServer';

let server: PageServer;
beforeEach(async () => {
  server = createPageServer(['studio.localhost']);
  await server.start();
});
afterEach(() => server.stop());

const ask = () =>
  get({ port: server.port(), host: '127.0.0.1', path: '/film', headers: { host: 'studio.localhost' } }).on(
    'error',
    () => {},
  );

test('no file stays open when a page stops reading', async () => {
  const film = new PassThrough();
  const asked = createDeferred();
  // Keeps the handler waiting until after the request is destroyed, so that the film arrives with
  // no reader left.
  const found = createDeferred();
  server.serveRest(async () => {
    asked.resolve();
    await found.promise;
    return { status: 200, body: film };
  });
  const early = ask();
  await asked.promise;
  early.destroy();
  // The server notices it a moment later.
  setTimeout(found.resolve, 50);
  await vi.waitFor(() => expect(film.destroyed).toBe(true));

  const endless = new PassThrough();
  // The stream has a first piece but no end: the response starts, and cannot complete by itself
  // before it is destroyed.
  endless.write('film');
  server.serveRest(() => ({ status: 200, body: endless }));
  const late = ask();
  const [response] = await once(late, 'response');
  response.destroy();
  await vi.waitFor(() => expect(endless.destroyed).toBe(true));
});

// An empty `path` posts to the exact address of the socket, and "x" makes it a wrong one. The last
// two rows use the right address, so only their origin, foreign or absent, can cause the refusal.
test.each([
  { of: 'its page', origin: 'http://studio.localhost', path: '', status: 204, heard: ['a film'] },
  { of: 'a page that the host cannot answer', origin: 'http://studio.localhost', path: '', status: 500, heard: [] },
  { of: 'a page without the secret', origin: 'http://studio.localhost', path: 'x', status: 404, heard: [] },
  { of: 'another website', origin: 'http://elsewhere.example', path: '', status: 403, heard: [] },
  { of: 'a program', origin: undefined, path: '', status: 404, heard: [] },
])('a message sent beside the socket of $of is answered with $status', async ({ origin, path, status, heard }) => {
  const received: string[] = [];
  const line = server.openSocketPath({
    connected: () => {},
    received: (message) => {
      // The expected status also selects the behaviour: in the row with 500 the receiver throws
      // before it records anything, so `heard` stays empty.
      if (status === 500) throw new Error('The page has lost its connection.');
      received.push(String(message));
    },
  });
  // For a missing origin the spread adds no header at all, as with a program that is no browser.
  const sent = request({
    port: server.port(),
    host: '127.0.0.1',
    path: line.path + path,
    method: 'POST',
    headers: { host: 'studio.localhost', ...(origin && { origin }) },
  });
  sent.end('a film');
  const [response] = await once(sent, 'response');
  // Compares both together, because a refused message must also never have reached the receiver.
  expect([response.statusCode, received]).toEqual([status, heard]);
});
