/** What arrives from a server, a file or the other end of the bridge is believed only as far as it has been looked at. */

export type Fields = Record<string, unknown>;

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
export const trimmedText = (value: unknown): string => textOf(value).trim();
/** The first that is a text and not empty. */
export const firstText = (...values: unknown[]): string => values.map(textOf).find(Boolean) ?? '';
/** Numbers count, too: servers write the same id now as a number, now as a text. */
export const trimmed = (value: unknown): string => String(value ?? '').trim();

/** As the service names its records. */
export const isObjectId = (value: string): boolean => /^[0-9a-f]{24}$/i.test(value);

/** Anything can be thrown. */
export const messageOf = (failure: unknown, otherwise = 'unknown error'): string =>
  (failure instanceof Error && failure.message) || otherwise;
