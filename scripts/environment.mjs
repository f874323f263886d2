/** Checks this computer, and installs missing programs and packages. Needs nothing but Node.js itself. */

import { spawn, spawnSync } from 'node:child_process';
import {
  accessSync,
  constants,
  existsSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  statSync,
} from 'node:fs';
import { delimiter, join, resolve } from 'node:path';
import './checkSystem.cjs';
import { findChromium, isOnlySnap } from '../shell/chromium/findChromium.mjs';

export const appFolder = join(import.meta.dirname, '..');
process.chdir(appFolder);

/** Debian packages, by a program that each of them installs. Where several are named, one of them is enough. */
export const TO_RUN = {
  chromium: 'chromium',
  ffmpeg: 'ffmpeg',
  parec: 'pulseaudio-utils',
  'xdg-open': 'xdg-utils',
  xclip: 'xclip',
  'zenity kdialog yad': 'yad',
};
export const FOR_A_VIRTUAL_DISPLAY = { Xvfb: 'xvfb', openbox: 'openbox' };
/** A driver is not a program, so its path is relative to the folders of programs. */
export const TWO_DISPLAYS = {
  '../lib/xorg/modules/drivers/dummy_drv.so': 'xserver-xorg-video-dummy',
  xrandr: 'x11-xserver-utils',
};
export const TO_TEST = {
  ...TO_RUN,
  ...FOR_A_VIRTUAL_DISPLAY,
  pulseaudio: 'pulseaudio',
  sox: 'sox',
  wmctrl: 'wmctrl',
  xdotool: 'xdotool',
  import: 'imagemagick',
  'dbus-daemon': 'dbus-daemon',
  openssl: 'openssl',
  'gnome-keyring-daemon': 'gnome-keyring',
  taskset: 'util-linux',
  ...TWO_DISPLAYS,
};

/** Says why there is no Chromium for the Studio; empty if there is one. */
const chromiumComplaint = () => {
  try {
    findChromium();
    return '';
  } catch (error) {
    return /** @type {Error} */ (error).message;
  }
};

/** @param {string} programs */
const isInstalled = (programs) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .some((folder) => programs.split(' ').some((program) => existsSync(join(folder, program))));

/** @param {string} command @param {string[]} given @param {NodeJS.ProcessEnv} [env] */
const run = (command, given, env) => {
  const { status } = spawnSync(command, given, { stdio: 'inherit', env: { ...process.env, ...env } });
  return status === 0;
};

/** @param {Record<string, string>} programs */
export const needPrograms = (programs) => {
  const complaint = 'chromium' in programs ? chromiumComplaint() : '';
  const isSnap = complaint !== '' && isOnlySnap();
  const missing = Object.entries(programs)
    .filter(([program]) => (program === 'chromium' ? complaint && !isSnap : !isInstalled(program)))
    .map(([, name]) => name)
    // Debian's desktops depend on PipeWire, which conflicts with PulseAudio. The tests run beside either.
    .filter((name) => name !== 'pulseaudio' || !isInstalled('pipewire-pulse'));
  // Never removes an installed package.
  const install = ['install', '--no-remove', '--no-install-recommends', ...missing];
  const installAll = () => {
    if (process.getuid?.() !== 0 || !isInstalled('apt-get')) return false;
    console.log(`Installing ${missing.join(', ')}.`);
    const quiet = { DEBIAN_FRONTEND: 'noninteractive' };
    return run('apt-get', ['update', '-q'], quiet) && run('apt-get', ['-q', '-y', ...install], quiet);
  };
  const areInstalled = missing.length === 0 || installAll();
  if (areInstalled && !isSnap) return;
  if (complaint) console.error(complaint);
  if (areInstalled) process.exit(1);
  console.error(
    isInstalled('apt-get')
      ? `Studio needs a few more programs. Install them as root, or with sudo:\n\n  apt-get update\n  apt-get ${install.join(' ')}\n`
      : `Studio needs a few more programs. Debian's packages of them are called ${missing.join(', ')}.`,
  );
  process.exit(1);
};

/** Alphabets for which the Studio ships no font, by the Debian package that has one. */
const FONTS = { 'fonts-noto-core': ['hi', 'bn', 'ta', 'th', 'km'], 'fonts-noto-cjk': ['zh', 'ja', 'ko'] };

/** Without these fonts the Studio still opens, but shows boxes in place of the letters. */
export const nameMissingFonts = () => {
  const isMissing = (/** @type {string} */ language) =>
    spawnSync('fc-list', [`:lang=${language}`, 'family'], { encoding: 'utf8' }).stdout?.trim() === '';
  const missing = Object.entries(FONTS).flatMap(([name, languages]) => (languages.some(isMissing) ? name : []));
  if (missing.length > 0)
    console.log(`Some Asian alphabets will show as boxes. To see them, install ${missing.join(' and ')}.`);
};

/**
 * Says whether a Studio runs from this folder, or serves its pages to browsers. It reads files of its build while it
 * runs.
 */
const isStudioOpen = () =>
  readdirSync('/proc').some((id) => {
    if (!/^\d+$/.test(id)) return false;
    try {
      const given = readFileSync(`/proc/${id}/cmdline`, 'utf8').split('\0');
      const folder = readlinkSync(`/proc/${id}/cwd`);
      // Studio replaces its command line with its name.
      if (given[0] === 'VarNelo Vero' && folder === realpathSync(appFolder)) return true;
      return ['main', 'serveBrowser'].some((name) =>
        given.some((word) => resolve(folder, word) === join(appFolder, 'build', 'host', `${name}.js`)),
      );
    } catch {
      // It has ended, or belongs to another user.
      return false;
    }
  });

/** Call it before replacing files that an open Studio still needs. */
export const needClosedStudio = () => {
  if (!isStudioOpen()) return;
  console.error('VarNelo Studio is open. Close it to update it.');
  process.exit(1);
};

/**
 * With sudo, Studio would have root's scenes and accounts, and leave files here that the owner of this folder cannot
 * replace.
 */
const needNoSudo = () => {
  const { SUDO_UID, SUDO_USER } = process.env;
  const owner = statSync(appFolder).uid;
  if (process.getuid?.() !== 0 || owner === 0 || String(owner) !== SUDO_UID) return;
  console.error(`Only installing programs needs root. Now run the same command as ${SUDO_USER}, without sudo.`);
  process.exit(1);
};

/** Call it before replacing packages or the build. They belong to root if root has cloned or started Studio here. */
export const needOwnFiles = () => {
  try {
    for (const folder of ['.', 'node_modules', 'build/host'])
      if (existsSync(folder)) accessSync(folder, constants.W_OK);
  } catch {
    console.error(
      `Studio cannot replace its files here, perhaps because they belong to root. To make them yours, run this as root, or with sudo:\n\n  chown -R ${process.getuid?.()} "${appFolder}"\n`,
    );
    process.exit(1);
  }
};

export const needPackages = () => {
  needNoSudo();
  const wanted = 'package-lock.json';
  const installed = 'node_modules/.package-lock.json';
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return;
  needClosedStudio();
  needOwnFiles();
  console.log('Installing packages.');
  // Where NODE_ENV is "production", npm would leave out the packages that build the Studio.
  if (!run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund'])) process.exit(1);
};

/**
 * Starts a program that ends with this one.
 * @param {string} command @param {string[]} given @param {import('node:child_process').SpawnOptions} [options]
 */
export const startCompanion = (command, given, options = {}) => {
  const child = spawn('setpriv', ['--pdeathsig', 'TERM', command, ...given], { stdio: 'inherit', ...options });
  process.on('exit', () => child.kill());
  return child;
};

/** Starts a display for a computer without one. @returns {Promise<string>} its name */
export const startVirtualDisplay = async () => {
  const size = ['-screen', '0', '1920x1080x24'];
  // Out of reach of Ctrl+C: a browser that loses its display dies before its pages have saved their data.
  const server = startCompanion('Xvfb', ['-displayfd', '3', ...size, '-nolisten', 'tcp'], {
    detached: true,
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const number = await new Promise((resolve, reject) => {
    server.stdio[3]?.once('data', (/** @type {Buffer} */ data) => resolve(data.toString().trim()));
    server.once('exit', () => reject(new Error('The virtual display did not start.')));
  });
  const display = `:${number}`;
  startCompanion('openbox', [], { detached: true, stdio: 'ignore', env: { ...process.env, DISPLAY: display } });
  return display;
};
