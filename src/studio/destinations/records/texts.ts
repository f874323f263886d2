/** Servers and older records leave fields out, or fill them with blanks. */
export const trimmed = (value: unknown): string => String(value ?? '').trim();

/** For comparing what different servers wrote. */
export const normalized = (value: unknown): string => trimmed(value).toLowerCase();

export const firstPresent = (...values: unknown[]): string => values.map(trimmed).find(Boolean) ?? '';

export const counted = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? '' : 's'}`;

/** Platforms cut longer ones. */
export const LONGEST_TITLE = 100;

type Fields = Record<string, unknown>;
export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});
