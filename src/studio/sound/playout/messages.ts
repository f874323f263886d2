import type { SincTable } from './sincTable';

export const PLAYOUT_PROCESSOR = 'varnelo-playout';

/** Where samples come from: the reader of a track, or a socket of the helper that listens to other programs. */
export type Origin = { frames: ReadableStream<AudioData> } | { address: string };

export type ToIntake =
  { kind: 'open'; id: number; origin: Origin; port: MessagePort; outputRate: number } | { kind: 'close'; id: number };
export type FromIntake = { endedId: number };

export type ToProcessor = { memory: SharedArrayBuffer; table: SincTable; inputRate: number } | 'end';
export type ProcessorOptions = {
  /** Gaps and skips of all playouts of a graph, in shared memory. */
  counts: Int32Array;
  /** How much the graph renders in one go. */
  burstMs: number;
  /** What is kept in hand for samples that come late. It grows when they did, and shrinks back slowly. */
  leastMarginMs: number;
};
