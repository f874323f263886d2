import type { ChildProcess } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { setPriority } from 'node:os';
import { findProgram, startChild } from './children';

/** The parent of each running process. */
const parents = (): Map<number, number> => {
  const found = new Map<number, number>();
  for (const entry of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      // The program's name stands in brackets and may itself hold brackets and blanks.
      const afterName = readFileSync(`/proc/${entry}/stat`, 'utf8').replace(/^.*\) /s, '');
      found.set(Number(entry), Number(afterName.split(' ')[1]));
    } catch {
      // It ended in the meantime.
    }
  }
  return found;
};

/** The host, the browser and everything that they have started. */
export const ownProcesses = (): number[] => {
  const all = parents();
  const isOurs = (id: number | undefined): boolean =>
    id === process.pid || (id !== undefined && id > 1 && isOurs(all.get(id)));
  return [...all.keys()].filter(isOurs);
};

export const setOwnPriority = (priority: number): void => {
  for (const id of ownProcesses()) {
    try {
      setPriority(id, priority);
    } catch {
      // It has gone, or the system lets only an administrator raise a priority.
    }
  }
};

export type PowerSaveBlocker = { isStarted: () => boolean; stop: () => void };

/** Keeps the computer awake for as long as it runs. */
export const blockPowerSaving = (reason: string): PowerSaveBlocker => {
  const inhibit = findProgram('systemd-inhibit');
  const given = ['--what=idle:sleep', '--who=VarNelo Vero', `--why=${reason}`, '--mode=block', 'sleep', 'infinity'];
  const child: ChildProcess | undefined = inhibit ? startChild(inhibit, given, { stdio: 'ignore' }) : undefined;
  return {
    isStarted: () => child?.exitCode === null && !child.killed,
    stop: () => {
      child?.kill();
    },
  };
};
