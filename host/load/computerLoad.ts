import { cpus } from 'node:os';

type Times = { idle: number; all: number };

const readTimes = (): Times => {
  const times = cpus().map((core) => core.times);
  const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);
  return { idle: sum(times.map(({ idle }) => idle)), all: sum(times.flatMap((core) => Object.values(core))) };
};

/**
 * Measures the load of the whole computer since the previous call, in percent. `undefined` when the system's counters
 * have been reset.
 */
export const createComputerLoad = (read = readTimes) => {
  let before = read();
  return (): number | undefined => {
    const now = read();
    const idle = now.idle - before.idle;
    const all = now.all - before.all;
    before = now;
    if (all <= 0 || idle < 0) return undefined;
    return Math.round(Math.min(1, Math.max(0, (all - idle) / all)) * 1000) / 10;
  };
};
