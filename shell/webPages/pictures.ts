import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { HelperStart } from './messages';
import type { View } from './screencast';

/** "1920x1080x30": width, height and frames a second. Anything else is nobody's view. */
const viewOf = (text = ''): View | undefined => {
  const [, width, height, fps] = (/^(\d{1,4})x(\d{1,4})x(\d{1,2})$/.exec(text) ?? []).map(Number);
  return width && height && fps ? { width, height, fps } : undefined;
};

/**
 * Serves the pictures of each page to the Studio's page. An answer has no end: each picture is a PNG behind its length
 * in bytes, a word of 32 bits. A page that was loaded anew collects them again, and takes the place of the one before.
 */
export const servePictures = async ({ origin, secret }: HelperStart, look: (id: string, view?: View) => void) => {
  const readers = new Map<string, ServerResponse>();

  const server = createServer(({ url = '', method, headers }, response) => {
    const [, given, id = '', wanted] = url.split('/').map(decodeURIComponent);
    // Every program and every web page on the computer can reach this port.
    if (given !== secret || headers.origin !== origin) {
      response.writeHead(403).end();
      return;
    }
    response.setHeader('access-control-allow-origin', origin);
    response.setHeader('cache-control', 'no-store');
    if (method !== 'GET') {
      look(id, viewOf(wanted));
      response.writeHead(204).end();
      return;
    }
    readers.get(id)?.end();
    readers.set(id, response);
    response.setHeader('content-type', 'application/octet-stream');
    response.flushHeaders();
    response.on('close', () => {
      if (readers.get(id) !== response) return;
      readers.delete(id);
      look(id);
    });
  });
  await new Promise<void>((listening, failed) => server.once('error', failed).listen(0, '127.0.0.1', listening));

  return {
    port: (server.address() as AddressInfo).port,
    deliver: (id: string, png: Buffer): Promise<void> =>
      new Promise((delivered) => {
        const reader = readers.get(id);
        if (!reader) return delivered();
        const length = new Uint8Array(Uint32Array.of(png.length).buffer);
        // A reader that falls behind gets fewer pictures, not older ones.
        reader.write(Buffer.concat([length, png]), () => delivered());
      }),
    end: (id: string) => readers.get(id)?.end(),
  };
};
