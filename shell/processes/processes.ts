import type { ChildProcess } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { constants, getPriority, setPriority } from 'node:os';
import { findProgram, startChild } from './children';

const { PRIORITY_NORMAL: NORMAL, PRIORITY_ABOVE_NORMAL: RAISED } = constants.priority;
const RAISES_EVERY_MS = 5000;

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

/** Of those that ran when they were last listed. Who has started a process never changes. */
let known: ReadonlyMap<number, boolean> = new Map();

/** The host, the browser and everything that they have started. */
export const ownProcesses = (): number[] => {
  // Asked every few seconds on air, and a computer has hundreds: only those that are new are read.
  const next = new Map([[process.pid, true]]);
  const isOwn = (id: number): boolean => {
    const answer = next.get(id) ?? known.get(id) ?? (id > 1 && isOwn(parentOf(id)));
    next.set(id, answer);
    return answer;
  };
  const own = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map(Number)
    .filter(isOwn);
  known = next;
  return own;
};

const tryEach = (ids: number[], act: (id: number) => void): void => {
  for (const id of ids) {
    try {
      act(id);
    } catch {
      // It has gone, or the system lets only an administrator raise a priority.
    }
  }
};

/**
 * On Linux each thread has a priority of its own, and a process's number names only its first. A thread that has chosen
 * another one than `from` keeps it: the browser raises those that sound and display wait for, we lower work on files.
 */
const moveThreads = (from: number, to: number): void =>
  tryEach(ownProcesses(), (id) =>
    tryEach(readdirSync(`/proc/${id}/task`).map(Number), (thread) => {
      if (getPriority(thread) === from) setPriority(thread, to);
    }),
  );

let raising: NodeJS.Timeout | undefined;

/** The browser starts each thread at the normal priority, so those of a source that is added on air are raised later. */
export const setOwnPriority = (isRaised: boolean): void => {
  clearInterval(raising);
  if (isRaised) moveThreads(NORMAL, RAISED);
  else moveThreads(RAISED, NORMAL);
  if (isRaised && getPriority() === RAISED) raising = setInterval(moveThreads, RAISES_EVERY_MS, NORMAL, RAISED).unref();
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
