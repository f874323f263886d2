import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { XConnection } from '../x11/connection';
import { type Change, watchChanges } from './changes';
import type { StreamJob } from './jobs';
import type { Surface } from './surface';

/**
 * One capture, sent as the body of one response to the page. It is a sequence of messages. Each has six 32-bit words
 * (the picture's width and height, then the band's x, y, width and height), followed by the pixels of the band. A
 * message without a band says that the picture is complete; one without a picture says that the source is gone. Only
 * changes are sent, so a still slide costs almost nothing.
 */

const FIRST_RATE = 30;
const HIGHEST_RATE = 60;
/** A reader that joins while the source is still must not wait for its next change. */
const REPEAT_MS = 1000;
/** While no pictures are wanted, the page is still told that a window has closed. */
const RESTING_MS = 500;
const COLLECTED_WITHIN_MS = 20_000;
/** A single read fails when the window changes its size at that moment. */
const FAILURES_IN_A_ROW = 30;

const write = (response: ServerResponse, bytes: Uint8Array) =>
  new Promise<void>((written) => response.write(bytes, () => written()));
const words = (...values: number[]) => new Uint8Array(Uint32Array.from(values).buffer);

const send = async (response: ServerResponse, { width, height, bands, read }: Change) => {
  for (const band of bands) {
    const pixels = await read(band);
    response.write(words(width, height, band.x, band.y, band.width, band.height));
    // A page that falls behind gets fewer pictures, not older ones.
    await write(response, pixels);
  }
  await write(response, words(width, height, 0, 0, 0, 0));
};

/** Serves the pictures once, to the page that knows the secret. `end` is called when nothing is left to do. */
export const serveStream = async (
  connection: XConnection,
  surface: Surface,
  { origin, secret }: StreamJob,
  end: (failure?: unknown) => void,
): Promise<number> => {
  if (!(await surface.view())) throw new Error('The source has closed.');
  const nextChange = await watchChanges(connection, surface);
  const uncollected = setTimeout(end, COLLECTED_WITHIN_MS);
  let isCollected = false;
  let rate = FIRST_RATE;
  let wake = () => {};

  const rest = (ms: number) =>
    new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, ms);
      wake = () => {
        clearTimeout(timer);
        resolve();
      };
    });

  const run = async (response: ServerResponse) => {
    let sentAtMs = Number.NEGATIVE_INFINITY;
    /** A window that is minimised from the start would appear black. */
    let hasPicture = false;
    let dueAtMs = performance.now();
    let failures = 0;
    for (;;) {
      if (rate === 0) {
        if (!(await surface.view())) break;
        if (rate === 0) await rest(RESTING_MS);
        dueAtMs = performance.now();
        // The page has dropped its copy and waits for a picture, even if the source is still.
        sentAtMs = Number.NEGATIVE_INFINITY;
        continue;
      }
      dueAtMs += 1000 / rate;
      const change = await nextChange();
      if (!change) break;
      try {
        hasPicture ||= change.bands.length > 0;
        if (change.bands.length > 0 || (hasPicture && performance.now() - sentAtMs >= REPEAT_MS)) {
          await send(response, change);
          sentAtMs = performance.now();
        }
        failures = 0;
      } catch (error) {
        if (++failures === FAILURES_IN_A_ROW) throw error;
      }
      dueAtMs = Math.max(dueAtMs, performance.now());
      await rest(dueAtMs - performance.now());
    }
    response.end(words(0, 0, 0, 0, 0, 0));
  };

  const server = createServer(({ url = '', method, headers }, response) => {
    const [, given, wantedRate] = url.split('/');
    // Every program and every web page on this computer can reach the port.
    if (given !== secret || headers.origin !== origin || (method === 'GET' && isCollected)) {
      response.writeHead(403).end();
      return;
    }
    response.setHeader('access-control-allow-origin', origin);
    response.setHeader('cache-control', 'no-store');
    if (method !== 'GET') {
      rate = Math.min(HIGHEST_RATE, Math.max(0, Number(wantedRate) || 0));
      wake();
      response.writeHead(204).end();
      return;
    }
    isCollected = true;
    clearTimeout(uncollected);
    response.setHeader('content-type', 'application/octet-stream');
    response.on('close', () => end());
    run(response).catch(end);
  });
  await new Promise<void>((listening, failed) => server.once('error', failed).listen(0, '127.0.0.1', listening));
  return (server.address() as AddressInfo).port;
};
