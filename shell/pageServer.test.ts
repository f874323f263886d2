/*
 * Runs a started page server with real HTTP requests and checks that the body stream of an answer
 * is destroyed once its reader has gone.
 */
import { once } from 'node:events';
import { get } from 'node:http';
import { PassThrough } from 'node:stream';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDeferred } from './deferred';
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

test('a page that stops asking leaves no file open, also when it stops before the file is', async () => {
  const film = new PassThrough();
  // `asked` tells that the request has reached the handler; `found` holds the answer back until
  // the request has been destroyed. The film is thus handed over when nobody reads it any more.
  const [asked, found] = [createDeferred(), createDeferred()];
  server.serveRest(async () => {
    asked.resolve();
    await found.promise;
    return { status: 200, body: film };
  });
  const early = ask();
  await asked.promise;
  early.destroy();
  // The server hears of it a moment later.
  setTimeout(found.resolve, 50);
  await vi.waitFor(() => expect(film.destroyed).toBe(true));

  const endless = new PassThrough();
  // Written but never ended, so that the response begins and only the reader's departure can
  // finish it.
  endless.write('film');
  server.serveRest(() => ({ status: 200, body: endless }));
  const late = ask();
  const [response] = await once(late, 'response');
  response.destroy();
  await vi.waitFor(() => expect(endless.destroyed).toBe(true));
});
