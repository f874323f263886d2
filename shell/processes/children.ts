/*
 * Looks programs up in `PATH` and ties started children to the life of the host. The `exit`
 * handler kills whatever is still in `running`; where `setpriv` is found on Linux, the kernel
 * kills the child even when no handler gets to run.
 */
import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const running = new Set<ChildProcess>();

process.on('exit', () => {
  for (const child of running) child.kill('SIGKILL');
});

/** The first of these programs that is installed. */
export const findProgram = (...names: string[]): string | undefined => {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  // Names count before folders: for `a` and `b` with a PATH of `/x:/y`, the order is `/x/a`,
  // `/y/a`, `/x/b`, `/y/b`.
  return names
    .flatMap((name) => folders.map((folder) => join(folder, name)))
    .find((file) => {
      try {
        accessSync(file, constants.X_OK);
        return true;
      } catch {
        return false;
      }
    });
};

/** Starts a program that ends with the host, even if the host is killed. */
export const startChild = (program: string, given: string[], options: SpawnOptions = {}): ChildProcess => {
  const setpriv = process.platform === 'linux' ? findProgram('setpriv') : undefined;
  const child = setpriv
    ? spawn(setpriv, ['--pdeathsig', 'KILL', program, ...given], options)
    : spawn(program, given, options);
  running.add(child);
  child.on('exit', () => running.delete(child));
  // A program that cannot be spawned emits `error` and may never emit `exit`.
  child.on('error', () => running.delete(child));
  return child;
};
