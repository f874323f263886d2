/** `npm run dev`: opens the Studio with pages that update after each change of their sources. */

import { needPackages, startCompanion } from './environment.mjs';

needPackages();
const { createServer } = await import('vite');
const server = await createServer();
await server.listen();
const [address] = server.resolvedUrls?.local ?? [];
const studio = startCompanion(process.execPath, ['scripts/start.mjs'], {
  env: { ...process.env, VARNELO_DEV_SERVER_URL: address },
});
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM'])) process.on(signal, () => studio.kill('SIGTERM'));
studio.on('exit', (code) => process.exit(code ?? 0));
