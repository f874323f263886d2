/*
 * Relays requests to a development server and hands its answers back with the Studio's content
 * policy. Ordinary requests are streamed there, and passOn then treats the answer by its type:
 * HTML is read whole, because its policy depends on the inline script in it, while other content
 * flows straight through. Upgrades get a raw connection instead, which is joined to the browser's
 * socket in both directions.
 */
import { request as ask, type IncomingMessage, type ServerResponse } from 'node:http';
import { connect } from 'node:net';
import type { Duplex } from 'node:stream';
import { text } from 'node:stream/consumers';
import type { RawHandler } from '../../shell/index';
import { contentSecurityPolicy, inlineScriptSource } from '../windows/guards';

/**
 * Shows the pages of a development server under the Studio's own origin, so that storage, permissions and content
 * policy are the same as in every other run. If the server does not answer, the connection is closed, and the window
 * reports a failed load.
 */
export const createDevelopmentServerHandler = (serverUrl: string): RawHandler => {
  const { hostname, port, host } = new URL(serverUrl);

  const passOn = async (answer: IncomingMessage, response: ServerResponse) => {
    // HTML is decoded and encoded again here, so its byte count may change and the server's length
    // cannot be kept.
    const { 'content-length': _length, ...headers } = answer.headers;
    if (!headers['content-type']?.startsWith('text/html')) {
      response.writeHead(answer.statusCode ?? 502, {
        ...answer.headers,
        'Content-Security-Policy': contentSecurityPolicy({ isDev: true }),
      });
      answer.pipe(response);
      return;
    }
    const document = await text(answer);
    const policy = contentSecurityPolicy({ isDev: true, inlineScript: inlineScriptSource(document) });
    response.writeHead(answer.statusCode ?? 502, { ...headers, 'Content-Security-Policy': policy });
    response.end(document);
  };

  return {
    request: (request, response) => {
      const { method, url: path } = request;
      // A compressed answer would turn into garbage in text(), so the server is asked for plain
      // bytes.
      const headers = { ...request.headers, host, 'accept-encoding': 'identity' };
      const asked = ask({ hostname, port, method, path, headers }, (answer) => {
        passOn(answer, response).catch(() => response.destroy());
      });
      asked.on('error', () => response.destroy());
      request.pipe(asked);
    },
    upgrade: (request: IncomingMessage, socket: Duplex, head: Buffer) => {
      // URL leaves the port empty when it is the default one of http, hence the 80.
      const server = connect(Number(port || 80), hostname, () => {
        const headers = { ...request.headers, host, origin: `http://${host}` };
        const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}`);
        server.write(`GET ${request.url} HTTP/1.1\r\n${lines.join('\r\n')}\r\n\r\n`);
        // Bytes that arrived together with the upgrade request follow its header, so they must go
        // out before the pipes start.
        server.write(head);
        server.pipe(socket);
        socket.pipe(server);
      });
      server.on('error', () => socket.destroy());
      socket.on('error', () => server.destroy());
    },
  };
};
