import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type OutgoingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type Duplex, pipeline, type Readable } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';

export type PageRequest = { path: string; method: string; headers: IncomingMessage['headers'] };
export type PageAnswer = {
  status: number;
  headers?: OutgoingHttpHeaders;
  body?: string | Uint8Array | Readable;
};
export type PageHandler = (request: PageRequest) => PageAnswer | Promise<PageAnswer>;
export type RawHandler = {
  request: (request: IncomingMessage, response: ServerResponse) => void;
  upgrade: (request: IncomingMessage, socket: Duplex, head: Buffer) => void;
};

type SocketLine = {
  connected: (socket: WebSocket) => void;
  /** A message with files is sent beside the socket, as the body of a request to the same path. */
  received: (message: Uint8Array) => void;
};

export type PageServer = {
  port: () => number;
  start: () => Promise<void>;
  stop: () => void;
  /** Serves every address below this path. */
  serve: (path: string, handler: PageHandler) => void;
  /** Serves all other addresses: the pages, from files or from a development server. */
  serveRest: (handler: PageHandler | RawHandler) => void;
  /** Opens a secret path for a socket. Only a page that knows it can connect, until it is closed. */
  openSocketPath: (line: SocketLine) => { path: string; close: () => void };
};

const SOCKET_FOLDER = '/socket/';
const LONGEST_MESSAGE = 256 * 1024 * 1024;

export const newSecret = (): string => randomBytes(24).toString('base64url');

/** Copies each part as it arrives. Joining 20 MB at the end would block the host. */
const readBody = async (request: IncomingMessage): Promise<Uint8Array> => {
  const length = Number(request.headers['content-length']);
  if (!(length <= LONGEST_MESSAGE)) throw new Error(`A message of ${length} bytes is too long.`);
  const body = Buffer.allocUnsafe(length);
  let offset = 0;
  for await (const part of request) offset += (part as Buffer).copy(body, offset);
  return body;
};

const send = async (response: ServerResponse, { status, headers = {}, body }: PageAnswer) => {
  response.writeHead(status, headers);
  if (body === undefined || typeof body === 'string' || body instanceof Uint8Array) {
    response.end(body);
    return;
  }
  // A media element stops reading with every seek, which closes the file. It may have stopped even before the file was
  // found; `pipeline` would then leave the file open.
  if (response.destroyed) body.destroy();
  else pipeline(body, response, () => {});
};

/**
 * A server on the loopback interface, for the pages, local media and the sockets of the bridges. Every program and
 * every web page on this computer can reach its port. So it answers only requests with the right `Host` header that
 * come from the Studio's own pages.
 */
export const createPageServer = (hosts: readonly string[]): PageServer => {
  const lines = new Map<string, SocketLine>();
  const handlers = new Map<string, PageHandler>();
  let rest: PageHandler | RawHandler = () => ({ status: 404, body: 'Not found' });
  const socketServer = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE, perMessageDeflate: false });

  const isOurs = ({ headers: { host = '', origin } }: IncomingMessage): boolean =>
    hosts.includes(host) && (origin === undefined || origin === `http://${host}`);

  /** A browser always sends the origin of a page. Without one, the request comes from another program. */
  const isOfPage = (request: IncomingMessage): boolean => isOurs(request) && request.headers.origin !== undefined;
  const lineTo = (path: string): SocketLine | undefined =>
    path.startsWith(SOCKET_FOLDER) ? lines.get(path.slice(SOCKET_FOLDER.length)) : undefined;

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    if (!isOurs(request)) {
      await send(response, { status: 403, body: 'Forbidden' });
      return;
    }
    const path = (request.url ?? '/').split('?', 1)[0] ?? '/';
    const line = isOfPage(request) && request.method === 'POST' ? lineTo(path) : undefined;
    if (line) {
      line.received(await readBody(request));
      await send(response, { status: 204 });
      return;
    }
    const handler = [...handlers].find(([prefix]) => path.startsWith(prefix));
    if (!handler && typeof rest !== 'function') {
      rest.request(request, response);
      return;
    }
    const [prefix, handle] = handler ?? ['', rest as PageHandler];
    const asked = { path: path.slice(prefix.length), method: request.method ?? 'GET', headers: request.headers };
    await send(response, await handle(asked));
  };

  const server = createServer((request, response) => {
    answer(request, response).catch(() => {
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });

  server.on('upgrade', (request, socket, head) => {
    const path = request.url ?? '';
    const line = lineTo(path);
    if (!isOfPage(request)) {
      socket.destroy();
      return;
    }
    if (line) socketServer.handleUpgrade(request, socket, head, line.connected);
    else if (!path.startsWith(SOCKET_FOLDER) && typeof rest !== 'function') rest.upgrade(request, socket, head);
    else socket.destroy();
  });

  return {
    port: () => (server.address() as AddressInfo | null)?.port ?? 0,
    start: () =>
      new Promise((resolve, reject) => {
        server.once('error', reject);
        server.listen(0, '127.0.0.1', resolve);
      }),
    stop: () => {
      for (const client of socketServer.clients) client.terminate();
      server.close();
      server.closeAllConnections();
    },
    serve: (path, handler) => handlers.set(path, handler),
    serveRest: (handler) => {
      rest = handler;
    },
    openSocketPath: (line) => {
      const secret = newSecret();
      lines.set(secret, line);
      return { path: `${SOCKET_FOLDER}${secret}`, close: () => lines.delete(secret) };
    },
  };
};
