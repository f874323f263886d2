/** Read values from outside. A value of another type counts as missing. */

export type Fields = Readonly<Record<string, unknown>>;

/**
 * Lists and null give an empty record, so nested reads yield undefined instead of throwing.
 */
export const asFields = (value: unknown): Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : {};

export const asText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/**
 * Text is read up to the first character that does not fit: "12.5 kg" gives 12.5, while "abc"
 * gives undefined.
 */
export const asNumber = (value: unknown): number | undefined => {
  const number = typeof value === 'string' ? Number.parseFloat(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
};

/**
 * An item that is no record becomes an empty one, so the length stays.
 */
export const asList = (value: unknown): readonly Fields[] => (Array.isArray(value) ? value.map(asFields) : []);
