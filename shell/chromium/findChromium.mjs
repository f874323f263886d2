/** Finds Chromium. `npm start` uses this before anything is installed or built, so it needs nothing but Node.js. */

import { accessSync, constants, readFileSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** @param {string} file */
const isProgram = (file) => {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

/**
 * True for Ubuntu's own Chromium. Snaps cannot write into hidden folders, and the browser's profile is in one.
 * @param {string} file
 */
const isSnap = (file) =>
  file.startsWith('/snap/') || (statSync(file).size < 100_000 && readFileSync(file, 'utf8').includes('/snap/'));

export const findChromium = () => {
  if (process.env.VARNELO_CHROMIUM) return process.env.VARNELO_CHROMIUM;
  const installed = (process.env.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .flatMap((folder) => [join(folder, 'chromium'), join(folder, 'chromium-browser')])
    .filter(isProgram);
  const found = installed.find((file) => !isSnap(file));
  if (found) return found;
  throw new Error(
    installed.length === 0
      ? 'Chromium is not installed. Install it, or set VARNELO_CHROMIUM to its path.'
      : 'The installed Chromium is a snap, which cannot open Studio. Install another one, and set VARNELO_CHROMIUM to its path.',
  );
};
