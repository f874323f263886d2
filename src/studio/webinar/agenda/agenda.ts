/*
 * Holds the agenda's limits and its arithmetic, without any state. Saved data passes through
 * `restoreAgenda`, which corrects titles and minutes with the same two functions that are exported
 * for other callers. Times are milliseconds of the wall clock, lengths are minutes.
 */
import { fieldsOf } from '../../../../bridge/reading';
import { formatClock } from '../../../ui';
import { listOf } from '../../composition';

export type AgendaSegment = { id: string; title: string; minutes: number };

/** The running segment, and when it started. */
export type RunningSegment = { agendaCurrentId: string | null; agendaCurrentSince: number | null };

export const MOST_SEGMENTS = 50;
const LONGEST_TITLE = 60;
const LONGEST_MINUTES = 240;
const USUAL_MINUTES = 5;
const MINUTE_MS = 60_000;

export const NOTHING_RUNS: RunningSegment = { agendaCurrentId: null, agendaCurrentSince: null };

/** The time of day. The page's own clock stands still while the computer sleeps. */
export const agendaNow = (): number => Date.now();

/**
 * A missing title becomes an empty text, which `restoreAgenda` treats as no segment.
 */
export const normalizeSegmentTitle = (title: unknown): string =>
  String(title ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, LONGEST_TITLE);

/**
 * 2.5 becomes 3, 0 becomes 1 and 300 becomes 240, while "abc" or a missing value becomes 5.
 */
export const normalizeSegmentMinutes = (minutes: unknown): number => {
  const whole = minutes === undefined ? Number.NaN : Math.round(Number(minutes));
  return Number.isFinite(whole) ? Math.min(LONGEST_MINUTES, Math.max(1, whole)) : USUAL_MINUTES;
};

export const agendaTotalMinutes = (agenda: readonly AgendaSegment[]): number =>
  agenda.reduce((total, { minutes }) => total + minutes, 0);

/** For example "05:00" or "1:15:00". */
export const formatAgendaMinutes = (minutes: number): string => formatClock(minutes * 60_000);

/** The running segment if its time is up, with the next one; else `null`. */
export const agendaOverrun = (
  agenda: readonly AgendaSegment[],
  runningId: string | null,
  since: number | null,
  now: number,
): { segment: AgendaSegment; next: AgendaSegment | null; overMs: number } | null => {
  // An unknown id gives -1, and `agenda[-1]` is undefined, so a removed segment counts as not
  // running.
  const index = agenda.findIndex(({ id }) => id === runningId);
  const segment = agenda[index];
  if (!segment || since === null) return null;
  // For 5 minutes begun 301,000 ms ago this is 1,000. At exactly 300,000 it is 0, which already
  // counts as over.
  const overMs = now - since - segment.minutes * MINUTE_MS;
  return overMs < 0 ? null : { segment, next: agenda[index + 1] ?? null, overMs };
};

/**
 * Unusable entries go before the cut, so they take no place among the 50.
 */
export const restoreAgenda = (saved: unknown): AgendaSegment[] =>
  listOf(saved)
    .flatMap((entry) => {
      const { id, title, minutes } = fieldsOf(entry);
      const name = normalizeSegmentTitle(title);
      return typeof id === 'string' && id && name
        ? [{ id, title: name, minutes: normalizeSegmentMinutes(minutes) }]
        : [];
    })
    .slice(0, MOST_SEGMENTS);
