/** Finds Chromium. `npm start` uses this before anything is installed or built, so it needs nothing but Node.js. */

import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, delimiter, join } from 'node:path';

/** Google Chrome is used only where no Chromium can open the Studio. */
const NAMES = [
  ['chromium', 'chromium-browser'],
  ['google-chrome-stable', 'google-chrome'],
];

/** @param {string} file */
const isProgram = (file) => {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
};

/**
 * True for Ubuntu's own Chromium. Snaps cannot write into hidden folders, and the browser's profile is in one.
 * @param {string} file
 */
const isSnap = (file) =>
  basename(realpathSync(file)) === 'snap' ||
  (statSync(file).size < 100_000 && readFileSync(file, 'utf8').includes('/snap/'));

const isUbuntu = () => {
  try {
    return /^ID="?ubuntu"?$/m.test(readFileSync('/etc/os-release', 'utf8'));
  } catch {
    return false;
  }
};

const listInstalled = () => {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  return NAMES.flatMap((names) => folders.flatMap((folder) => names.map((name) => join(folder, name)))).filter(
    isProgram,
  );
};
const findUsable = () => process.env.VARNELO_CHROMIUM || listInstalled().find((file) => !isSnap(file));

/** Where Chromium is a snap, the system has no other package of it. On Ubuntu, the package installs the snap. */
export const isOnlySnap = () => !findUsable() && (isUbuntu() || listInstalled().length > 0);

export const findChromium = () => {
  const found = findUsable();
  if (found) return found;
  throw new Error(
    isOnlySnap()
      ? 'The Chromium of this system is a snap, which cannot open Studio. Install Google Chrome, or set VARNELO_CHROMIUM to the path of another Chromium.'
      : 'Chromium is not installed. Install it, or set VARNELO_CHROMIUM to its path.',
  );
};
