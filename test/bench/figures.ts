import { readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Computer } from '../harness/studio';

const TICKS_PER_SECOND = 100;

const readOr = (file: string): string => {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
};

/** All processor time that these processes have used. */
export const processorSeconds = (ids: readonly number[]): number =>
  ids.reduce((sum, id) => {
    const [user = 0, system = 0] = readOr(`/proc/${id}/stat`)
      .replace(/^.*\) /s, '')
      .split(' ')
      .slice(11, 13)
      .map(Number);
    return sum + (user + system) / TICKS_PER_SECOND;
  }, 0);

/** How many cores the Studio on this computer uses, without guests, hosts and the service. */
export const coresOf = async (computer: Computer, seconds: number): Promise<number> => {
  const ids = computer.processes().map(({ id }) => id);
  const before = processorSeconds(ids);
  await sleep(seconds * 1000);
  return (processorSeconds(ids) - before) / seconds;
};

/** Memory that several processes share counts once. */
export const megabytesOf = (ids: readonly number[]): number =>
  ids.reduce((sum, id) => sum + Number(/Pss:\s+(\d+)/.exec(readOr(`/proc/${id}/smaps_rollup`))?.[1] ?? 0) / 1024, 0);

export const percentile = (values: readonly number[], share: number): number =>
  values.toSorted((a, b) => a - b)[Math.min(values.length - 1, Math.floor(values.length * share))] ?? Number.NaN;

/** Takes the times at which frames arrived, in milliseconds. */
export const frameFigures = (arrivals: readonly number[]) => {
  const distances = arrivals.slice(1).map((at, index) => at - (arrivals[index] ?? at));
  return {
    'program, frames a second': (distances.length * 1000) / distances.reduce((sum, ms) => sum + ms, 0),
    'between frames, 95th percentile, ms': percentile(distances, 0.95),
    'between frames, 99th percentile, ms': percentile(distances, 0.99),
  };
};
