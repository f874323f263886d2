import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';
import type { HelperStart } from './messages';
import type { View } from './screencast';

type Picture = { png: Buffer; left: () => void };

/**
 * Sends one picture at a time, and waits until the reader says "taken". Then the newest picture follows, so a slow
 * reader gets fewer pictures, not older ones. Without this, the system's buffers would hold several seconds of them.
 */
export const createPictureGate = (send: (png: Buffer) => void) => {
  let underWay: Picture | undefined;
  let next: Picture | undefined;
  const start = (picture: Picture | undefined) => {
    underWay = picture;
    if (picture) send(picture.png);
  };
  return {
    /** Resolves when there is room for another picture. */
    offer: (png: Buffer) =>
      new Promise<void>((left) => {
        if (!underWay) return start({ png, left });
        next?.left();
        next = { png, left };
      }),
    taken: () => {
      underWay?.left();
      const following = next;
      next = undefined;
      start(following);
    },
    close: () => {
      underWay?.left();
      next?.left();
    },
  };
};

/** Reads "1920x1080x30": width, height and frames per second. `undefined` for any other text. */
const viewOf = (text: string): View | undefined => {
  const [, width, height, fps] = (/^(\d{1,4})x(\d{1,4})x(\d{1,2})$/.exec(text) ?? []).map(Number);
  return width && height && fps ? { width, height, fps } : undefined;
};

/**
 * Serves a socket for each page. The Studio's page sends the size that it wants, and receives the pictures: one byte
 * that is 1 for exact colours, then a PNG. A page that was reloaded connects again and replaces the earlier connection.
 */
export const servePictures = async ({ origin, secret }: HelperStart, look: (id: string, view?: View) => void) => {
  const readers = new Map<string, { gate: ReturnType<typeof createPictureGate>; close: () => void }>();
  const partsOf = (url = '') => url.split('/').slice(1);
  // Every program and every web page on this computer can reach the port.
  const verifyClient = (client: { origin: string; req: { url?: string } }) =>
    client.origin === origin && partsOf(client.req.url)[0] === secret;
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0, perMessageDeflate: false, verifyClient });

  server.on('connection', (socket, { url }) => {
    const id = decodeURIComponent(partsOf(url)[1] ?? '');
    const gate = createPictureGate((png) => socket.send(png));
    const reader = { gate, close: () => socket.close() };
    readers.get(id)?.close();
    readers.set(id, reader);
    socket.on('message', (data) => {
      if (readers.get(id) !== reader) return;
      const text = String(data);
      if (text === 'taken') gate.taken();
      else look(id, viewOf(text));
    });
    socket.on('error', () => {});
    socket.on('close', () => {
      gate.close();
      if (readers.get(id) !== reader) return;
      readers.delete(id);
      look(id);
    });
  });
  await new Promise<void>((listening, failed) => server.once('listening', listening).once('error', failed));

  return {
    port: (server.address() as AddressInfo).port,
    deliver: async (id: string, png: Buffer, isExact: boolean) =>
      readers.get(id)?.gate.offer(Buffer.concat([Buffer.of(isExact ? 1 : 0), png])),
    end: (id: string) => readers.get(id)?.close(),
  };
};
