import type { StreamMetrics } from '../../program';

/** Five minutes of samples. */
const KEPT = 150;

/** The last minutes of each measured value, the oldest first. */
export type StreamHistory = {
  latencyMs: readonly number[];
  bitrateKbps: readonly number[];
  dropPercent: readonly number[];
};

/**
 * Each sample of dropped frames covers only the time since the last one: an average of the whole show would hide
 * trouble.
 */
export const extendHistory = (
  history: StreamHistory | undefined,
  { before, now, latencyMs }: { before: StreamMetrics; now: StreamMetrics; latencyMs: number | null },
): StreamHistory => {
  const grown = (field: 'frame' | 'drop') => (now[field] ?? 0) - (before[field] ?? 0);
  const add = (values: readonly number[] = [], value: number) => [...values, value].slice(-KEPT);
  return {
    latencyMs: add(history?.latencyMs, latencyMs ?? 0),
    bitrateKbps: add(history?.bitrateKbps, now.bitrateKbps),
    dropPercent: add(history?.dropPercent, grown('frame') > 0 ? (grown('drop') / grown('frame')) * 100 : 0),
  };
};
