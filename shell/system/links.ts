import { spawn } from 'node:child_process';
import { chmodSync, mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { findProgram } from '../processes/children';

/**
 * If `xdg-open` starts the browser itself, it runs as long as the browser. If it cannot open anything, it ends sooner.
 */
const OPENED_AFTER_MS = 3000;

/**
 * Opens an address in the default browser. It is passed as one argument, never through a shell. Rejects when no browser
 * opened.
 */
export const openInDefaultBrowser = (address: string): Promise<void> =>
  new Promise((resolve, reject) => {
    const opener = findProgram('xdg-open');
    if (!opener) {
      reject(new Error('Links cannot be opened on this computer. Install "xdg-utils".'));
      return;
    }
    const child = spawn(opener, [address], { stdio: 'ignore', detached: true });
    child.unref();
    const opened = setTimeout(resolve, OPENED_AFTER_MS);
    child.once('error', reject);
    child.once('exit', (code) => {
      clearTimeout(opened);
      if (code === 0) resolve();
      else reject(new Error('No program of this computer could open it.'));
    });
  });

/** Desktop environments open links themselves, and understand quotes in a command. */
const hasDesktopEnvironment = ({ XDG_CURRENT_DESKTOP, DESKTOP_SESSION, KDE_FULL_SESSION }: NodeJS.ProcessEnv) =>
  /gnome|kde|plasma|xfce|mate|cinnamon|lxde|lxqt|deepin|enlightenment/i.test(
    `${XDG_CURRENT_DESKTOP} ${DESKTOP_SESSION}`,
  ) || Boolean(KDE_FULL_SESSION);

/** The desktop also shows this name and icon for the program's windows. */
type LinkScheme = { name: string; scheme: string; icon: string };

/** In the command of a desktop entry, quotes, backslashes, "$" and "`" need a backslash, and "%" is doubled. */
const quoted = (argument: string) =>
  `"${argument.replace(/[\\"$`]/g, '\\$&').replace(/%/g, '%%')}"`.replace(/\\/g, '\\\\');

/**
 * The script that a link starts. Without a desktop environment, links are opened by a tool that splits the command at
 * spaces and keeps its quotes. So the command in the desktop entry is only the path of this script, which contains the
 * arguments.
 */
export const linkStarter = (command: readonly string[]): string =>
  `#!/bin/sh\nexec ${command.map((word) => `'${word.replaceAll("'", "'\\''")}'`).join(' ')} "$@"\n`;

const isOneWord = (program: string) => /^[\w./@:+-]+$/.test(program);

export const desktopEntry = ({ name, scheme, icon }: LinkScheme, program: string): string =>
  [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    `Icon=${icon.replaceAll('\\', '\\\\')}`,
    `Exec=${isOneWord(program) ? program : quoted(program)} %u`,
    `MimeType=x-scheme-handler/${scheme};`,
    'StartupWMClass=varnelo-studio',
    'NoDisplay=true',
    '',
  ].join('\n');

/**
 * `blocked`: the folder's path has special characters, so the system could not find the program when it opens a link.
 */
export type LinkState = 'ready' | 'blocked' | 'failed';

/** Registers this program for links with a scheme. The system starts it again for each link. */
export const registerLinkScheme = (asked: LinkScheme, command: readonly string[]): LinkState => {
  const { scheme } = asked;
  try {
    const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
    const file = `${scheme}.desktop`;
    const starter = join(data, scheme, 'open-link');
    mkdirSync(join(data, 'applications'), { recursive: true });
    mkdirSync(join(data, scheme), { recursive: true });
    writeFileSync(starter, linkStarter(command));
    chmodSync(starter, 0o755);
    writeFileSync(join(data, 'applications', file), desktopEntry(asked, starter));
    const settings = findProgram('xdg-mime');
    if (!settings) return 'failed';
    const given = ['default', file, `x-scheme-handler/${scheme}`];
    spawn(settings, given, { stdio: 'ignore', detached: true })
      .on('error', () => {})
      .unref();
    return isOneWord(starter) || hasDesktopEnvironment(process.env) ? 'ready' : 'blocked';
  } catch {
    return 'failed';
  }
};
