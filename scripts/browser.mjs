/** `npm run browser`: the Studio for an ordinary browser, beside its local service. */

import { needPackages, needPrograms, startCompanion } from './environment.mjs';

needPrograms({ ffmpeg: 'ffmpeg' });
needPackages();

await (await import('./build.mjs')).needBuild();
startCompanion(process.execPath, ['build/service/main.js'], { detached: true });
const pages = startCompanion(process.execPath, ['build/host/serveBrowser.js']);
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM'])) process.on(signal, () => process.exit(0));
pages.on('exit', (code) => process.exit(code ?? 0));
