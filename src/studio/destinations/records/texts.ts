import { trimmed } from '../../../../bridge/reading';

/** For comparing texts from different servers. */
export const normalized = (value: unknown): string => trimmed(value).toLowerCase();

export const firstPresent = (...values: unknown[]): string => values.map(trimmed).find(Boolean) ?? '';

/** Platforms often give an id where a name belongs, which no operator would recognise. */
export const looksLikeId = (text: string): boolean => /^\d{5,}$/.test(text) || /^[\da-f-]{18,}$/i.test(text);

/** Platforms cut off longer titles. */
export const LONGEST_TITLE = 100;
