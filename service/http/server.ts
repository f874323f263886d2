/*
 * Runs an HTTP server that turns a request into a `Call`, hands it to the route that fits, and
 * sends back the `Reply`. The origin is checked first, and a preflight is answered at once;
 * otherwise the body is read within a limit that depends on path and content type. `bend` may wrap
 * the rest, in which `intercept`, `checkCall` and the route run in this order. A `Refusal` thrown
 * on the way becomes a JSON answer in one handler at the end, if nothing has been sent yet; other
 * errors become a 500.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { pipeline, Readable } from 'node:stream';
import { asFields, type Fields } from './fields';
import { isAllowedOrigin } from './origins';
import { Refusal } from './refusal';
import { type Call, findRoute, Reply, type Routes } from './routes';

const LARGEST_BODY = 256 * 1024;
const DEEPEST_BODY = 100;
/** More than any call has. */
const MOST_VALUES = 50_000;
/** Fits four screenshots and their text. */
const LARGEST_TICKET = 24 * 1024 * 1024;
/** Fits a watermark in base64. */
const LARGEST_PICTURE = 9 * 1024 * 1024;

export type ServerOptions = {
  host: string;
  port: number;
  routes: Routes;
  /** Checks each call, and throws a refusal if something is missing. */
  checkCall?: (call: Call) => void;
  /** Sees each call before it is carried out and may refuse, delay or hang it. `false` loses the answer. */
  intercept?: (call: Call) => Promise<boolean>;
  /** Stands between the caller and the answer, and may change both. */
  bend?: (call: Call, answer: (call: Call) => Promise<Reply>) => Promise<Reply>;
};

export type RunningServer = { http: Server; address: string; port: number; close: () => Promise<void> };

const readBody = async (request: IncomingMessage, largest: number): Promise<Buffer> => {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request as AsyncIterable<Buffer>) {
    size += part.length;
    // Checked before the part is kept, so no more than `largest` bytes are gathered. A body of
    // exactly that size still passes.
    if (size > largest) throw new Refusal(413, 'The request is too large.');
    parts.push(part);
  }
  return Buffer.concat(parts);
};

/** Finds the end of the string that begins here. Pictures are strings of megabytes. */
const endOfText = (json: string, start: number): number => {
  for (let end = json.indexOf('"', start + 1); end > 0; end = json.indexOf('"', end + 1)) {
    // Walks back over the backslashes before the quote. An odd number escapes it: with one, `end -
    // before` is 2 and the search goes on; with two, it is 3, as they escape each other and the
    // quote closes the string.
    let before = end - 1;
    while (json[before] === '\\') before -= 1;
    const isEscaped = (end - before) % 2 === 0;
    if (!isEscaped) return end;
  }
  return json.length;
};

/**
 * `JSON.parse` takes half a second for 100,000 nested lists, and longer for millions of small values. It blocks everything
 * else meanwhile.
 */
const isTooMuch = (json: string): boolean => {
  let depth = 0;
  let values = 0;
  // Commas and opening brackets stand for the values, so `{"a":[1,2]}` counts 3 at depth 2.
  // Strings are skipped, or the brackets and commas inside them would count too. The scan stops as
  // soon as a limit is passed.
  for (let at = 0; at < json.length && depth <= DEEPEST_BODY && values <= MOST_VALUES; at += 1) {
    const character = json[at];
    if (character === '"') at = endOfText(json, at);
    else if (character === ',') values += 1;
    else if (character === '[' || character === '{') {
      depth += 1;
      values += 1;
    } else if (character === ']' || character === '}') depth -= 1;
  }
  return depth > DEEPEST_BODY || values > MOST_VALUES;
};

const parseJson = (text: string): unknown => {
  if (isTooMuch(text)) throw new Refusal(400, 'The request holds too many values, or nests them too deeply.');
  try {
    return JSON.parse(text);
  } catch {
    throw new Refusal(400, 'The request is not valid JSON.');
  }
};

const isForm = (type = ''): boolean => type.startsWith('multipart/form-data');
/** Millions of short fields would take seconds. */
const isList = (type = ''): boolean => type.startsWith('application/x-www-form-urlencoded');

const readBodyFields = (text: string, type = ''): Fields => {
  if (!text || type.startsWith('application/sdp')) return {};
  if (isList(type)) return Object.fromEntries(new URLSearchParams(text));
  return asFields(parseJson(text));
};

/**
 * The large limits apply where reading stays cheap: a ticket's form is not parsed here, and a
 * picture in JSON has to pass `isTooMuch`. A urlencoded list keeps to 256 KiB on every path, as
 * nothing counts its values.
 */
const largestBody = (path: string, type?: string): number => {
  if (path.startsWith('tickets/') && isForm(type)) return LARGEST_TICKET;
  return path === 'images/upload' && !isList(type) ? LARGEST_PICTURE : LARGEST_BODY;
};

const readCall = async (request: IncomingMessage): Promise<Call> => {
  const { method = 'GET', headers } = request;
  const calledAt = `http://${headers.host}`;
  const url = new URL(request.url ?? '/', 'http://service');
  const path = url.pathname.replace(/^\/+/, '');
  const bytes = await readBody(request, largestBody(path, headers['content-type']));
  // A form may hold binary files, which UTF-8 would garble. Its handler finds `text` and `body`
  // empty and has to read `bytes`.
  const text = isForm(headers['content-type']) ? '' : bytes.toString('utf8');
  return {
    method,
    path,
    params: {},
    query: url.searchParams,
    headers,
    calledAt,
    bearer: headers.authorization?.match(/^Bearer +(\S+)$/i)?.[1] ?? '',
    text,
    bytes,
    body: readBodyFields(text, headers['content-type']),
  };
};

const refusalOf = (error: unknown): Refusal => {
  if (error instanceof Refusal) return error;
  console.error(error);
  return new Refusal(500, 'The service could not answer. Please try again.');
};

const send = (response: ServerResponse, { status, body, headers }: Reply) => {
  if (body instanceof Readable) {
    response.writeHead(status, { 'cache-control': 'no-store', ...headers });
    // Either side may close the connection, which ends the stream. The other one may have gone even before the answer.
    if (response.destroyed) body.destroy();
    else pipeline(body, response, () => {});
    return;
  }
  const isContent = typeof body === 'string' || body instanceof Uint8Array;
  // The defaults come first, so a reply's own headers replace them. Strings and bytes get no
  // content type here, and `undefined` gives an empty body.
  const content = isContent || body === undefined ? { ...headers } : { 'content-type': 'application/json', ...headers };
  response.writeHead(status, { 'cache-control': 'no-store', ...content }).end(isContent ? body : JSON.stringify(body));
};

const sendRefusal = (response: ServerResponse, { status, message, details }: Refusal) => {
  const headers: Record<string, string> = details.code ? { 'x-error-code': details.code } : {};
  send(response, new Reply(status, { message, ...details }, headers));
};

const answerPreflight = (response: ServerResponse) => {
  response
    .writeHead(204, {
      'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
      'access-control-allow-headers': 'accept, authorization, content-type, x-app-version, x-varnelo-key',
      'access-control-max-age': '600',
    })
    .end();
};

export const startServer = async (options: ServerOptions): Promise<RunningServer> => {
  const { host, port, routes, checkCall, intercept, bend } = options;
  let address = '';

  const respond = async (request: IncomingMessage, response: ServerResponse) => {
    const { origin } = request.headers;
    if (!isAllowedOrigin(origin, address)) throw new Refusal(403, 'This page may not call the service.');
    if (origin) {
      // Set before the body is read, so that refusals thrown later carry these headers too.
      response.setHeader('access-control-allow-origin', origin);
      response.setHeader('access-control-expose-headers', 'Location, x-error-code');
      response.setHeader('vary', 'Origin');
    }
    if (request.method === 'OPTIONS') return answerPreflight(response);

    let isAnswered = true;
    const answer = async (call: Call): Promise<Reply> => {
      // `false` still lets the route run: the call takes effect, and then the connection is cut
      // instead of answered. Without `intercept`, the value is `true`.
      isAnswered = (await intercept?.(call)) ?? true;
      checkCall?.(call);
      const route = findRoute(routes, call.method, call.path);
      if (!route) throw new Refusal(404, 'The service has no such address.');
      const result = await route.found({ ...call, params: route.params });
      return result instanceof Reply ? result : new Reply(200, result ?? {});
    };
    const call = await readCall(request);
    const reply = await (bend ? bend(call, answer) : answer(call));
    if (isAnswered) send(response, reply);
    else response.destroy();
  };

  const http = createServer((request, response) => {
    respond(request, response).catch((error) => {
      // Once the headers have gone out, a second `writeHead` would throw, so a late error sends
      // nothing.
      const isWaiting = !response.headersSent && !response.destroyed;
      if (isWaiting) sendRefusal(response, refusalOf(error));
    });
  });
  http.listen(port, host);
  await once(http, 'listening');
  // Port 0 lets the system pick a free one, so the real number is read back. `respond` reads
  // `address` at each request and thus sees the value set below.
  const realPort = (http.address() as AddressInfo).port;
  address = `http://${host}:${realPort}`;
  return {
    http,
    address,
    port: realPort,
    close: async () => {
      if (!http.listening) return;
      // Waits for `close` from before the closing begins, so the event cannot be missed.
      // `closeAllConnections` ends kept-alive connections and open streams, for which `close`
      // alone would wait.
      const closed = once(http, 'close');
      http.close();
      http.closeAllConnections();
      await closed;
    },
  };
};
