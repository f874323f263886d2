import { finiteOr } from '../../composition';

/** Helpers for values from storage, from the service or from another version of the Studio. */

export const wholeOr = (value: unknown, fallback: number): number => Math.round(finiteOr(value, fallback));

/** Trims a text and removes control characters; empty for any other value. */
export const plainText = (value: unknown): string =>
  typeof value === 'string'
    ? [...value.trim()].filter((character) => character > '\u001f' && character !== '\u007f').join('')
    : '';
