import { spawn } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { findProgram } from './children';

/** Hands an address to the default browser as one argument, never through a command line. */
export const openInDefaultBrowser = (address: string): Promise<void> =>
  new Promise((resolve, reject) => {
    const opener = findProgram('xdg-open');
    if (!opener) {
      reject(new Error('No program opens links on this computer.'));
      return;
    }
    const child = spawn(opener, [address], { stdio: 'ignore', detached: true });
    child.once('error', reject);
    child.once('spawn', () => {
      child.unref();
      resolve();
    });
  });

/** Inside a desktop entry's command, quotes, backslashes, "$" and "`" need a backslash and "%" stands twice. */
const quoted = (argument: string) =>
  `"${argument.replace(/[\\"$`]/g, '\\$&').replace(/%/g, '%%')}"`.replace(/\\/g, '\\\\');

export const desktopEntry = (name: string, scheme: string, command: readonly string[]): string =>
  [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    `Exec=${command.map(quoted).join(' ')} %u`,
    `MimeType=x-scheme-handler/${scheme};`,
    'StartupWMClass=varnelo-studio',
    'NoDisplay=true',
    '',
  ].join('\n');

/** Makes this program the one that opens links of a scheme. The system starts it again with the link. */
export const registerLinkScheme = (name: string, scheme: string, command: readonly string[]): boolean => {
  try {
    const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
    const file = `${scheme}.desktop`;
    mkdirSync(join(data, 'applications'), { recursive: true });
    writeFileSync(join(data, 'applications', file), desktopEntry(name, scheme, command));
    const settings = findProgram('xdg-mime');
    if (!settings) return false;
    const given = ['default', file, `x-scheme-handler/${scheme}`];
    spawn(settings, given, { stdio: 'ignore', detached: true })
      .on('error', () => {})
      .unref();
    return true;
  } catch {
    return false;
  }
};
