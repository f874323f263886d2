/** Builds the gallery of components and screens, and serves it to this computer only. */

import { build, preview } from 'vite';
import { appFolder } from './environment.mjs';

const outDir = 'test-results/gallery';

/** @returns {Promise<{ address: string, close: () => Promise<void> }>} */
export const serveGallery = async () => {
  const root = appFolder;
  // Built like a release, even when tests start it.
  process.env.NODE_ENV = 'production';
  await build({ root, logLevel: 'warn', build: { outDir, rolldownOptions: { input: 'gallery.html' } } });
  const server = await preview({ root, logLevel: 'warn', build: { outDir }, preview: { host: '127.0.0.1' } });
  const [address] = server.resolvedUrls?.local ?? [];
  if (!address) throw new Error('The gallery could not be served.');
  return { address: `${address}gallery.html`, close: () => server.close() };
};
