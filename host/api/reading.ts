/** What arrives from a server or a page is believed only as far as it has been looked at. */

export type Fields = Record<string, unknown>;

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {});
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
/** The first that is a text and not empty. */
export const firstText = (...values: unknown[]): string => values.map(textOf).find(Boolean) ?? '';
