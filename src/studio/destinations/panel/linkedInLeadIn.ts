/*
 * Works out whether a LinkedIn destination is still in its lead-in and what countdown to show.
 * Both answers come from the same remaining time, based on a clock that the caller passes in, so
 * nothing here reads the real time.
 */
import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { normalized } from '../records/texts';

/** LinkedIn first schedules an event, and shows the broadcast a minute later. */
export const LEAD_IN_MS = 60_000;

export type ElapsedClock = { startedAtMs: number; nowMs: number };

const isLinkedIn = ({ platform }: DestinationRecord) => normalized(platform) === 'linkedin';

export const hasLinkedInDestination = (destinations: readonly DestinationRecord[]): boolean =>
  destinations.some((destination) => destination.enabled && isLinkedIn(destination));

/**
 * A start of 0 means that none is known and leaves nothing to wait for. Otherwise the result does
 * not drop below 0.
 */
const remainingMs = ({ startedAtMs, nowMs }: ElapsedClock): number =>
  startedAtMs > 0 ? Math.max(0, startedAtMs + LEAD_IN_MS - nowMs) : 0;

/**
 * The wait also ends early, once the status is no longer 'Ready' or the destination has failed or
 * is being stopped.
 */
export const linkedInLeadInActive = (destination: DestinationRecord, clock: ElapsedClock | undefined): boolean =>
  clock !== undefined &&
  isLinkedIn(destination) &&
  destination.status === 'Ready' &&
  !['failed', 'stopping', 'stopped'].includes(destination.veroStatus ?? '') &&
  remainingMs(clock) > 0;

export const linkedInCountdown = (clock: ElapsedClock): string => {
  // Rounds up, so 29,500 ms show as 0:30 and the text does not reach 0:00 while time remains.
  const seconds = Math.ceil(remainingMs(clock) / 1000);
  return `Vero in ${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
};
