import type { SincTable } from './sincTable';

export const PLAYOUT_PROCESSOR = 'varnelo-playout';

/** The origin of samples: the stream of a track, or the socket of the helper that records other programs. */
export type Origin = { frames: ReadableStream<AudioData> } | { address: string };

export type ToIntake =
  { kind: 'open'; id: number; origin: Origin; port: MessagePort; outputRate: number } | { kind: 'close'; id: number };
export type FromIntake = { endedId: number };

export type ToProcessor = { memory: SharedArrayBuffer; table: SincTable; inputRate: number } | 'end';
export type ProcessorOptions = {
  /** Gaps and skips of all playouts of a graph, in shared memory. */
  counts: Int32Array;
  /** The time that the graph renders at once. */
  burstMs: number;
  /** The reserve for samples that come late. It grows after a gap, and shrinks back slowly. */
  leastMarginMs: number;
};
