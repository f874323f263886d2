/** Shapes requests that the bridge builds from positional arguments, within the limits that hosts rely on. */

export const text = (value: unknown, longest = Number.POSITIVE_INFINITY): string =>
  String(value || '').slice(0, longest);
export const number = (value: unknown): number => Number(value ?? 0);
export const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
export const record = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};
