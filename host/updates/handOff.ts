import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cp, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { UpdateAnswer } from '../../bridge/app/updates';
import { messageOf } from '../../bridge/reading';
import type { HostLog } from '../hostLog/hostLog';

const PROGRAM = 'VarNeloSetupUI.exe';
const COPY_PREFIX = 'VarNeloUpdate-';

export type Installer = { version: string; url: string; sha512: string };
export type HandOff = (installer: Installer) => Promise<UpdateAnswer>;

type Given = {
  resourcesPath: string;
  tempDir: string;
  /** The path of the running program, which the setup program starts again. */
  appExe: string;
  log: Pick<HostLog, 'warn'>;
};

const isThere = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

/**
 * Starts the setup program. It downloads and installs the update while the Studio is closed, and shows its progress. It
 * runs from a copy, because it replaces its own folder.
 */
export const createUpdateHandOff = ({ resourcesPath, tempDir, appExe, log }: Given): HandOff => {
  const source = join(resourcesPath, 'daw-plugin', 'ui');

  const removeEarlierCopies = async () => {
    const names = await readdir(tempDir).catch(() => []);
    const copies = names.filter((name) => /^VarNeloUpdate-\d+$/.test(name));
    // On some systems, a copy that is still running cannot be removed.
    await Promise.allSettled(copies.map((name) => rm(join(tempDir, name), { recursive: true })));
  };

  return async ({ version, url, sha512 }) => {
    if (!(await isThere(join(source, PROGRAM))) || !(await isThere(join(source, 'web'))))
      return { ok: false, reason: 'the update window is not in this build' };
    try {
      await removeEarlierCopies();
      const copy = join(tempDir, `${COPY_PREFIX}${Date.now()}`);
      await cp(source, copy, { recursive: true });
      const options = ['--version', version, '--url', url, '--sha512', sha512, '--app', appExe];
      const program = spawn(join(copy, PROGRAM), ['--updating', ...options], { detached: true, stdio: 'ignore' });
      await once(program, 'spawn');
      program.unref();
      return { ok: true };
    } catch (error) {
      log.warn('update', `the update window did not start: ${messageOf(error, 'unknown')}`);
      return { ok: false, reason: 'the update window did not start' };
    }
  };
};
