import type { ChildProcess } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { constants, getPriority, setPriority } from 'node:os';
import { findProgram, startChild } from './children';

const { PRIORITY_NORMAL: NORMAL, PRIORITY_ABOVE_NORMAL: RAISED } = constants.priority;
const RAISES_EVERY_MS = 5000;

const parentOf = (id: number): number => {
  try {
    // The program's name is in brackets, and may itself contain brackets and spaces.
    const afterName = readFileSync(`/proc/${id}/stat`, 'utf8').replace(/^.*\) /s, '');
    return Number(afterName.split(' ')[1]);
  } catch {
    // The process has ended meanwhile.
    return 0;
  }
};

/** True when the process is `ancestor` itself or one of its descendants. */
export const descendsFrom = (id: number, ancestor: number): boolean =>
  id === ancestor || (id > 1 && descendsFrom(parentOf(id), ancestor));

/** The processes of the previous listing, with whether they are ours. A process never changes its ancestors. */
let known: ReadonlyMap<number, boolean> = new Map();

/** The host, the browser and all their child processes. */
export const ownProcesses = (): number[] => {
  // This runs every few seconds on air, and a computer has hundreds of processes. So only new ones are read.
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
      // The process has ended, or only an administrator may raise priorities.
    }
  }
};

/**
 * On Linux, each thread has its own priority, and a process id stands only for the first thread. Threads with another
 * priority than `from` keep it: the browser raises those for sound and display, and we lower work on files.
 */
const moveThreads = (from: number, to: number): void =>
  tryEach(ownProcesses(), (id) =>
    tryEach(readdirSync(`/proc/${id}/task`).map(Number), (thread) => {
      if (getPriority(thread) === from) setPriority(thread, to);
    }),
  );

let raising: NodeJS.Timeout | undefined;

/** The browser starts new threads at the normal priority. The timer raises those of a source that is added on air. */
export const setOwnPriority = (isRaised: boolean): void => {
  clearInterval(raising);
  if (isRaised) moveThreads(NORMAL, RAISED);
  else moveThreads(RAISED, NORMAL);
  if (isRaised && getPriority() === RAISED) raising = setInterval(moveThreads, RAISES_EVERY_MS, NORMAL, RAISED).unref();
};

export type PowerSaveBlocker = { isStarted: () => boolean; stop: () => void };

/** Keeps the computer awake until it is stopped. */
export const blockPowerSaving = (reason: string): PowerSaveBlocker => {
  const inhibit = findProgram('systemd-inhibit');
  const given = ['--what=idle:sleep', '--who=VarNelo Studio', `--why=${reason}`, '--mode=block', 'sleep', 'infinity'];
  const child: ChildProcess | undefined = inhibit ? startChild(inhibit, given, { stdio: 'ignore' }) : undefined;
  return {
    isStarted: () => child?.exitCode === null && !child.killed,
    stop: () => {
      child?.kill();
    },
  };
};
