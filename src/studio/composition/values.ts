/** When the range is empty, its lower end wins. */
export const clamp = (value: number, low: number, high: number): number => Math.max(low, Math.min(high, value));

export const finiteOr = <Fallback>(value: unknown, fallback: Fallback): number | Fallback =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback;

/** The choice that a saved value names, or else the usual one. */
export const oneOf = <Choice extends string>(choices: readonly Choice[], value: unknown, usual: Choice): Choice =>
  choices.find((choice) => choice === value) ?? usual;

export type UnknownRecord = Record<string, unknown>;

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
