import { readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { ownProcesses } from './processes';

/** The kernel's units for processor time and memory on all supported computers. */
const TICKS_PER_SECOND = 100;
const PAGE_KB = 4;

const KINDS = { browser: 'browser', renderer: 'renderer', 'gpu-process': 'gpu', ffmpeg: 'ffmpeg' } as const;
export type ProcessKind = (typeof KINDS)[keyof typeof KINDS] | 'utility';

/** `cpuPercent` is of the whole computer. `memoryMb` is the memory that no other process shares. */
export type ProcessLoad = { id: number; kind: ProcessKind; cpuPercent: number; memoryMb: number };

/** Recognises a process by its command line. All other helper processes are utilities. */
export const kindOfProcess = (command: string): ProcessKind => {
  const [program = ''] = command.split('\0');
  const [, type = ''] = /--type=([\w-]+)/.exec(command) ?? [];
  if (type in KINDS) return KINDS[type as keyof typeof KINDS];
  if (type) return 'utility';
  if (/(^|\/)ffmpeg$/.test(program)) return 'ffmpeg';
  return /chrom|--user-data-dir=/.test(command) ? 'browser' : 'utility';
};

const readProcess = (id: number) => {
  const read = (name: string) => readFileSync(`/proc/${id}/${name}`, 'utf8');
  try {
    const fields = read('stat')
      .replace(/^.*\) /s, '')
      .split(' ');
    const [, resident = 0, shared = 0] = read('statm').split(' ').map(Number);
    const kind = id === process.pid ? ('browser' as const) : kindOfProcess(read('cmdline'));
    const seconds = (Number(fields[11]) + Number(fields[12])) / TICKS_PER_SECOND;
    return { id, kind, seconds, memoryMb: ((resident - shared) * PAGE_KB) / 1024 };
  } catch {
    // The process has ended meanwhile.
    return undefined;
  }
};

/** Measures the load of the host, the browser and all their child processes since the previous call. */
export const createProcessLoad = () => {
  let before = { atMs: performance.now(), seconds: new Map<number, number>() };
  return (): ProcessLoad[] => {
    const atMs = performance.now();
    const running = ownProcesses().flatMap((id) => readProcess(id) ?? []);
    const last = before;
    before = { atMs, seconds: new Map(running.map(({ id, seconds }) => [id, seconds])) };
    const available = (Math.max(1, atMs - last.atMs) / 1000) * availableParallelism();
    return running.map(({ seconds, ...process }) => ({
      ...process,
      cpuPercent: (100 * Math.max(0, seconds - (last.seconds.get(process.id) ?? 0))) / available,
    }));
  };
};
