/*
 * Runs an HTTPS server on the loopback address that answers from a table of paths and collects
 * what its pages post back. The certificate is made with openssl at the first call and then kept
 * for the whole process. A server stops when its test finishes, and until then it can be stopped
 * and started again to play an outage.
 */
import { execFileSync } from 'node:child_process';
import { createHash, X509Certificate } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';

const makeCertificate = () => {
  const folder = mkdtempSync(join(tmpdir(), 'varnelo-certificate-'));
  const key = join(folder, 'key.pem');
  const certificate = join(folder, 'certificate.pem');
  const given = ['req', '-x509', '-nodes', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:P-256'];
  const files = ['-keyout', key, '-out', certificate];
  execFileSync('openssl', [...given, ...files, '-subj', '/CN=localhost'], { stdio: 'ignore' });
  const made = { key: readFileSync(key), cert: readFileSync(certificate) };
  // Key and certificate are in memory by now, so the files are no longer needed.
  rmSync(folder, { recursive: true });
  return made;
};

/** All tests of this process share it, so that they can share a browser that trusts it. */
let known: ReturnType<typeof makeCertificate> | undefined;

/**
 * Serves web pages for overlays by their paths, over https, as every overlay needs it. `told` holds the texts that a
 * page sends with `tell('…')`.
 */
export const serveWebPages = async (pages: Record<string, string>) => {
  known ??= makeCertificate();
  const certificate = known;
  // The browser switch takes the SHA-256 hash of the public key in its DER form, not of the whole
  // certificate.
  const publicKey = new X509Certificate(certificate.cert).publicKey.export({ type: 'spki', format: 'der' });
  const told: string[] = [];
  let status = 200;
  const tell = "const tell = (what) => fetch('/tell', { method: 'POST', body: String(what) });";

  const server = createServer(certificate, async (request, response) => {
    // This path is answered before the table is asked, so a page listed under it would not be
    // served. A text is added only once its whole body has arrived.
    if (request.url === '/tell') {
      let text = '';
      for await (const part of request) text += part;
      told.push(text);
      response.end();
      return;
    }
    const page = pages[request.url ?? ''];
    // A path outside the table gives 404 even after answerWith(500), which changes the listed
    // pages only. An empty string counts as a page.
    response.writeHead(page === undefined ? 404 : status, { 'content-type': 'text/html; charset=utf-8' });
    response.end(`<!doctype html><style>body { margin: 0 }</style><script>${tell}</script>${page ?? 'No such page'}`);
  });
  const listen = (port: number) => new Promise<void>((listening) => server.listen(port, '127.0.0.1', listening));
  await listen(0);
  const { port } = server.address() as AddressInfo;
  const stop = () => {
    server.close();
    // Closing the server only refuses new connections. Those that a browser keeps open would go on
    // being served without this.
    server.closeAllConnections();
  };
  // This hook belongs to the running test, so the function has to be called from within one.
  onTestFinished(stop);

  return {
    address: (path: string) => `https://localhost:${port}${path}`,
    told,
    /** Without these, a browser refuses the certificate. */
    browserSwitches: [
      `--ignore-certificate-errors-spki-list=${createHash('sha256').update(publicKey).digest('base64')}`,
    ],
    answerWith: (next: number) => {
      status = next;
    },
    stop,
    // The port of the first start is used again, so addresses that were handed out before stay
    // valid.
    start: () => listen(port),
  };
};
