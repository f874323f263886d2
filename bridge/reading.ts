/** Reads values from a server, a file or the other end of the bridge. Nothing is trusted until it has been checked. */

export type Fields = Record<string, unknown>;

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
export const trimmedText = (value: unknown): string => textOf(value).trim();
/** The first value that is a text and not empty. */
export const firstText = (...values: unknown[]): string => values.map(textOf).find(Boolean) ?? '';
/** Accepts numbers, too: servers write the same id as a number or as a text. */
export const trimmed = (value: unknown): string => String(value ?? '').trim();

/** Reads a nested value, for example `snippet.thumbnails`. */
export const valueAt = (value: unknown, path: string): unknown =>
  path.split('.').reduce<unknown>((inner, name) => fieldsOf(inner)[name], value);

/** The form of the ids that the service gives its records. */
export const isObjectId = (value: string): boolean => /^[0-9a-f]{24}$/i.test(value);

/** The message of anything that was thrown. */
export const messageOf = (failure: unknown, otherwise = 'unknown error'): string =>
  (failure instanceof Error && failure.message) || otherwise;
