/*
 * Provides a local HTTP server for tests, along with clients already configured to reach it. Each
 * request is read completely, recorded, and then answered from a table keyed by method and path.
 * Tests can change the table while the server runs, because it is consulted for each request.
 */
import { createServer, type IncomingHttpHeaders, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type Fields, fieldsOf } from '../../bridge/reading';
import { introduceDesktop } from '../api/introduction';
import { createServerClients } from '../api/serverClients';
import { resolveUrls } from '../config/serverUrls';

export type Asked = { call: string; headers: IncomingHttpHeaders; body: Fields };
/** `cutOff`: the connection ends in the middle of the body, without any sign of its real length. */
export type Reply = { status?: number; location?: string; body?: unknown; cutOff?: true } | 'swallowed';
type Answering = (asked: Asked) => Reply | Promise<Reply>;

/**
 * Builds a token in three parts with a readable payload. The last part is a plain word, so the
 * token suits only code that reads the payload without verifying a signature.
 */
export const tokenFor = (payload: Fields): string =>
  ['e30', Buffer.from(JSON.stringify(payload)).toString('base64url'), 'signature'].join('.');

/** For a form, returns all values of each name. */
const readBody = async (request: IncomingMessage): Promise<Fields> => {
  const parts: Buffer[] = [];
  for await (const part of request as AsyncIterable<Buffer>) parts.push(part);
  // Joined before decoding, because a character of several bytes may be split between two parts.
  const bytes = Buffer.concat(parts);
  const type = request.headers['content-type'] ?? '';
  // An empty body becomes an empty object, since JSON.parse would throw on an empty text.
  if (!type.startsWith('multipart/')) return fieldsOf(bytes.length > 0 ? JSON.parse(bytes.toString()) : {});
  // Response does the form parsing. It needs the request's own content type, which holds the
  // boundary between the parts.
  const form = await new Response(bytes, { headers: { 'content-type': type } }).formData();
  return Object.fromEntries([...form.keys()].map((name) => [name, form.getAll(name)]));
};

/** A server that gives the test's answers, and records the requests. */
export const startUserServer = async (answers: Record<string, Answering> = {}) => {
  const table: Record<string, Answering> = {
    'GET auth/get-varnelo-key': () => ({ body: { key: 'key-1' } }),
    ...answers,
  };
  const asked: Asked[] = [];
  const server = createServer(async (request, response) => {
    const body = await readBody(request);
    // The leading slash is dropped, so a POST to /tickets/mine/a1/close is looked up as "POST
    // tickets/mine/a1/close".
    const call = `${request.method} ${request.url?.slice(1)}`;
    const question = { call, headers: request.headers, body };
    // Recorded before the answer is chosen, so requests that are swallowed or have no answer can
    // be checked too.
    asked.push(question);
    const reply = (await table[call]?.(question)) ?? { status: 404, body: { message: `Nothing answers ${call}.` } };
    if (reply === 'swallowed') {
      response.destroy();
      return;
    }
    const isText = typeof reply.body === 'string';
    response.writeHead(reply.status ?? 200, {
      'content-type': isText ? 'text/html' : 'application/json',
      ...(reply.location && { location: reply.location }),
    });
    const content = isText ? String(reply.body) : JSON.stringify(reply.body ?? {});
    // No content length is declared, so the shortened body looks complete to the client: {"a":1}
    // arrives as {"a" and fails only when it is parsed.
    response.end(reply.cutOff ? content.slice(0, -3) : content);
  });
  // Port 0 lets the system pick a free port, so several servers can run side by side. The port can
  // be read only once listening has begun.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const port = String((server.address() as AddressInfo).port);

  return {
    port,
    answers: table,
    asked: (call: string) => asked.filter((question) => question.call === call),
    clients: (env: NodeJS.ProcessEnv = {}) => {
      // The test's own variables come last here, and this object is spread last below, so a test
      // can replace the ports and also the relay address.
      const local = { VARNELO_ENV: 'local', VARNELO_LOCAL_USER_PORT: port, VARNELO_LOCAL_MEDIA_PORT: port, ...env };
      const relay = { VARNELO_LOCAL_RELAY_URL: `http://127.0.0.1:${port}/`, ...local };
      const urls = resolveUrls({ env: relay, isPackaged: false, applicationDataFolder: '' });
      return createServerClients({ urls, env, introduction: introduceDesktop(urls, 'linux') });
    },
    stop: () => {
      // Connections that are still open would otherwise keep the server from finishing its close.
      server.closeAllConnections();
      server.close();
    },
  };
};
export type UserServer = Awaited<ReturnType<typeof startUserServer>>;
