/*
 * Turns a guest session and the measurements of its connection into short English texts. The
 * functions keep no state and work from their arguments alone, so they can be called in any order.
 * Missing names and measurements get a fallback text instead of causing an error.
 */
import type { ContributorMetrics, ContributorPhase, ContributorSession } from '../runtime';
import { MOST_ATTEMPTS } from './sending';

const NOT_REPORTED = 'Not reported';
/**
 * Zero counts as known, so 0 kbps is written out; undefined, NaN and infinity do not.
 */
const isKnown = (value: number | undefined): value is number => Number.isFinite(value);

/**
 * Gives "4,000" for 4000, and "30" for 29.97 with one digit, since a trailing zero is dropped.
 */
const written = (value: number, digits = 0): string => value.toLocaleString('en-US', { maximumFractionDigits: digits });

export const titleOf = ({ production }: ContributorSession): string =>
  production?.title?.trim() || 'Untitled production';
export const hostOf = ({ owner }: ContributorSession): string => owner?.name?.trim() || 'Host unavailable';

/** What the host does with this guest. It says "may be heard", because the service does not report who is heard. */
export const hostDecisionOf = (session: ContributorSession): string => {
  const { phase, tallyState, isWaitingAtDoor, isMutedByHost, isCameraHeld } = session;
  if (phase !== 'vero') return '';
  // The first match wins, so a guest who is both at the door and muted reads only about the door.
  if (isWaitingAtDoor) return 'The host has not let you in yet. You may be on air as soon as they do.';
  if (isMutedByHost) return 'The host has muted you.';
  if (isCameraHeld) return 'The host has turned your picture off. You may still be heard.';
  return tallyState === 'program' ? '' : 'You are not in the picture. You may still be heard.';
};

const STATUS: Partial<Record<ContributorPhase, string>> = {
  vero: 'Connected',
  joining: 'Joining',
  disconnecting: 'Leaving',
};
export const statusOf = ({ phase, retryAttempt, isWaitingAtDoor }: ContributorSession): string => {
  // Counts from 1 even while retryAttempt is still 0.
  if (phase === 'recovering') return `Reconnecting ${Math.max(1, retryAttempt)}/${MOST_ATTEMPTS}`;
  if (phase === 'vero' && isWaitingAtDoor) return 'Waiting for host';
  return STATUS[phase] ?? 'Needs attention';
};

const TALLIES = { program: 'Vero', preview: 'In Preview', idle: 'Not in the picture' };

type Metrics = ContributorMetrics | null;

const videoOf = (metrics: Metrics): string => {
  // Written as a negation so that NaN is turned away along with zero and negative sizes.
  if (!metrics || !(metrics.width > 0 && metrics.height > 0)) return NOT_REPORTED;
  const size = `${Math.round(metrics.width)}x${Math.round(metrics.height)}`;
  return metrics.fps > 0 ? `${size} / ${written(metrics.fps, 1)} fps` : size;
};
const networkOf = (metrics: Metrics): string => {
  const { rttMs, packetLossPct } = metrics ?? {};
  // Either half drops out alone if it is unknown. A round trip of 0 stays, because "0 ms" is a
  // non-empty string.
  const parts = [
    isKnown(rttMs) && `${written(Math.max(0, rttMs))} ms`,
    isKnown(packetLossPct) && `${Math.max(0, packetLossPct).toFixed(1)}% loss`,
  ].filter(Boolean);
  return parts.join(' / ') || NOT_REPORTED;
};

/** The figures of the connection, with the host's tally. */
export const outputFigures = (
  { tallyState, isHostLive }: Pick<ContributorSession, 'tallyState' | 'isHostLive'>,
  metrics: Metrics,
): Record<string, string> => ({
  Output: 'Studio Vero',
  'Host tally': TALLIES[tallyState],
  ...(isHostLive !== undefined && { 'Host is': isHostLive ? 'Live' : 'Not live yet' }),
  Bitrate: isKnown(metrics?.bitrateKbps) ? `${written(Math.max(0, metrics.bitrateKbps))} kbps` : NOT_REPORTED,
  Video: videoOf(metrics),
  Network: networkOf(metrics),
});
