import { trimmed } from '../../../../bridge/reading';

/** For comparing texts from different servers. */
export const normalized = (value: unknown): string => trimmed(value).toLowerCase();

export const firstPresent = (...values: unknown[]): string => values.map(trimmed).find(Boolean) ?? '';

export const counted = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? '' : 's'}`;

/** Platforms cut off longer titles. */
export const LONGEST_TITLE = 100;
