import { readdirSync, readFileSync } from 'node:fs';

export type RunningProcess = { id: number; parent: number; command: string; environment: string };

const read = (id: number): RunningProcess | undefined => {
  try {
    // The program's name is in brackets, and may itself contain brackets and spaces.
    const [state, parent] = readFileSync(`/proc/${id}/stat`, 'utf8')
      .replace(/^.*\) /s, '')
      .split(' ');
    if (state === 'Z') return undefined;
    const command = readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ');
    return { id, parent: Number(parent), command, environment: readFileSync(`/proc/${id}/environ`, 'utf8') };
  } catch {
    return undefined;
  }
};

/**
 * Every process with this home folder, and all of their children, because the browser's helpers hide their environment.
 */
export const processesOf = (home: string): RunningProcess[] => {
  const running = new Map<number, RunningProcess>();
  for (const name of readdirSync('/proc').filter((entry) => /^\d+$/.test(entry))) {
    const found = read(Number(name));
    if (found) running.set(found.id, found);
  }
  const belongs = (found: RunningProcess | undefined): boolean =>
    found !== undefined && (found.environment.includes(`HOME=${home}\0`) || belongs(running.get(found.parent)));
  return [...running.values()].filter(belongs);
};

export const killAll = (found: RunningProcess[]): void => {
  for (const { id } of found) {
    try {
      process.kill(id, 'SIGKILL');
    } catch {
      // It has just ended.
    }
  }
};
