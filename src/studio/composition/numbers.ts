/** When the range is empty, its lower end wins. */
export const clamp = (value: number, low: number, high: number): number => Math.max(low, Math.min(high, value));

export const finiteOr = (value: unknown, fallback: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback;

export type UnknownRecord = Record<string, unknown>;

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
