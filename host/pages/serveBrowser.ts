/** Serves the Studio to the ordinary browsers on this computer. They sign in at its local service. */

import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { pipeline } from 'node:stream';
import type { PageAnswer } from '../../shell/index';
import { contentSecurityPolicy } from '../windows/guards';
import { createPageFilesHandler } from './pageFiles';

/** The local service accepts calls only from pages on this port. */
const PORT = 4173;
const SETTINGS = ['VARNELO_LOCAL_HOST', 'VARNELO_LOCAL_USER_PORT', 'VARNELO_LOCAL_MEDIA_PORT'];

const { env } = process;
const folder = join(import.meta.dirname, '..', 'browser');
const serveFile = createPageFilesHandler(folder, contentSecurityPolicy({ isDev: false }));

/** The entry page, with the address of the local service if that is not the usual one. */
const entryPage = (): string => {
  const given = Object.fromEntries(SETTINGS.flatMap((name) => (env[name] ? [[name, env[name]]] : [])));
  const content = JSON.stringify(given).replaceAll('&', '&amp;').replaceAll("'", '&#39;');
  const page = readFileSync(join(folder, 'index.html'), 'utf8');
  return page.replace('</head>', () => `<meta name="varnelo-local-settings" content='${content}'></head>`);
};

/** Invited guests use their own path. The page decides what it shows there. */
const ENTRIES = /^\/(guest\/*)?$/;

const answer = async (address: string): Promise<PageAnswer> => {
  const [pathname = '/'] = address.split('?');
  const isEntry = ENTRIES.test(pathname);
  const file = await serveFile({ path: isEntry ? '/' : pathname, method: 'GET', headers: {} });
  return isEntry && file.status === 200 ? { ...file, body: entryPage() } : file;
};

const server = createServer(async (request, response) => {
  const { host = '' } = request.headers;
  // The service accepts sign-ins only from pages under the other name.
  if (/^localhost(:|$)/i.test(host)) {
    const location = `http://${host.replace(/^localhost/i, '127.0.0.1')}${request.url}`;
    response.writeHead(302, { location }).end();
    return;
  }
  const { status, headers, body = '' } = await answer(request.url ?? '/');
  // Allows the page to use shared memory. An opener policy would also do that, but would cut off the providers'
  // windows.
  response.writeHead(status, { ...headers, 'Document-Isolation-Policy': 'isolate-and-credentialless' });
  if (typeof body === 'string' || body instanceof Uint8Array) response.end(body);
  else pipeline(body, response, () => {});
});
server.on('error', (error: NodeJS.ErrnoException) => {
  const isTaken = error.code === 'EADDRINUSE';
  const port = env.VARNELO_BROWSER_PORT || PORT;
  console.error(
    isTaken
      ? `Port ${port} is taken. If Studio is already served there, open http://127.0.0.1:${port}. If not, end the program that uses this port, then run this command again.`
      : `The pages of Studio cannot be served: ${error.message}`,
  );
  process.exit(1);
});
server.listen(Number(env.VARNELO_BROWSER_PORT || PORT), '127.0.0.1', () => {
  const { port } = server.address() as { port: number };
  console.log(`Studio is open at http://127.0.0.1:${port}`);
  if (port !== PORT)
    console.log(`You can only sign in on port ${PORT}: the local service accepts only pages from there.`);
});
