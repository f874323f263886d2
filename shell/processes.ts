import type { ChildProcess } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { setPriority } from 'node:os';
import { findProgram, startChild } from './children';

const parentOf = (id: number): number => {
  try {
    // The program's name stands in brackets and may itself hold brackets and blanks.
    const afterName = readFileSync(`/proc/${id}/stat`, 'utf8').replace(/^.*\) /s, '');
    return Number(afterName.split(' ')[1]);
  } catch {
    // It ended in the meantime.
    return 0;
  }
};

/** Whether a process is this one, or was started by it, through however many others. */
export const descendsFrom = (id: number, ancestor: number): boolean =>
  id === ancestor || (id > 1 && descendsFrom(parentOf(id), ancestor));

/** The host, the browser and everything that they have started. */
export const ownProcesses = (): number[] =>
  readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map(Number)
    .filter((id) => descendsFrom(id, process.pid));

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
