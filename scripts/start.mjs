/** `npm start`: installs missing programs, builds after changes, and opens the Studio beside its local service. */

import {
  FOR_A_VIRTUAL_DISPLAY,
  nameMissingFonts,
  needPackages,
  needPrograms,
  startCompanion,
  startVirtualDisplay,
  TO_RUN,
} from './environment.mjs';

const hasDisplay = Boolean(process.env.DISPLAY);
if (!hasDisplay && process.env.WAYLAND_DISPLAY) {
  console.error(
    'Studio needs Xwayland to open on this Wayland desktop. Install it (on Debian: xwayland), then sign in again.',
  );
  process.exit(1);
}
if (process.env.XDG_SESSION_TYPE === 'wayland')
  console.log(
    'On this Wayland desktop, only windows of X11 programs can be shared. To share everything, sign in to an Xorg session.',
  );
if (!hasDisplay)
  console.log(
    "No display found. Studio opens on a virtual one, where nobody sees it. To use Studio, run npm start in a terminal on the computer's own desktop.",
  );
needPrograms({ ...TO_RUN, ...(hasDisplay ? {} : FOR_A_VIRTUAL_DISPLAY) });
needPackages();
nameMissingFonts();

/** @type {NodeJS.ProcessEnv} */
const environment = { ...process.env, VARNELO_ENV: process.env.VARNELO_ENV ?? 'local' };
// A file on a network drive that does not answer blocks a thread. Node.js reads this number only when it starts.
environment.UV_THREADPOOL_SIZE ??= '32';
// The local service also stands in for the pages on which an operator allows a sign-in or a connection.
environment.VARNELO_LOCAL_RELAY_URL ??= `http://${environment.VARNELO_LOCAL_HOST || '127.0.0.1'}:${environment.VARNELO_LOCAL_USER_PORT || 8555}/`;
await (await import('./build.mjs')).needBuild();
if (!hasDisplay) {
  environment.DISPLAY = await startVirtualDisplay();
  console.log(`Opening Studio on the virtual display ${environment.DISPLAY}.`);
}

// Neither Ctrl+C nor closing the terminal ends it directly: the Studio still needs it to end a show.
startCompanion(process.execPath, ['build/service/main.js'], { env: environment, detached: true });
const studio = startCompanion(
  process.execPath,
  ['--enable-source-maps', 'build/host/main.js', ...process.argv.slice(2)],
  {
    env: environment,
  },
);
console.log('Studio is opening. Press Ctrl+C to close it.');
// The Studio handles Ctrl+C itself, and needs a moment to close. This program ends after it.
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM'])) process.on(signal, () => studio.kill('SIGTERM'));
// On air, the Studio asks before it closes.
process.on('SIGHUP', () => studio.kill('SIGHUP'));
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
studio.on('exit', (code) => process.exit(code ?? 0));
