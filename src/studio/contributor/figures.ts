import type { ContributorMetrics, ContributorPhase, ContributorSession } from '../runtime';
import { MOST_ATTEMPTS } from './sending';

const NOT_REPORTED = 'Not reported';
const isKnown = (value: number | undefined): value is number => Number.isFinite(value);

const written = (value: number, digits = 0): string => value.toLocaleString('en-US', { maximumFractionDigits: digits });

export const titleOf = ({ production }: ContributorSession): string =>
  production?.title?.trim() || 'Untitled production';
export const hostOf = ({ owner }: ContributorSession): string => owner?.name?.trim() || 'Host unavailable';

const STATUS: Partial<Record<ContributorPhase, string>> = {
  vero: 'Connected',
  joining: 'Joining',
  disconnecting: 'Leaving',
};
export const statusOf = ({ phase, retryAttempt }: ContributorSession): string =>
  phase === 'recovering'
    ? `Reconnecting ${Math.max(1, retryAttempt)}/${MOST_ATTEMPTS}`
    : (STATUS[phase] ?? 'Needs attention');

const TALLIES = { program: 'Vero', preview: 'In Preview', idle: 'Waiting for host' };

type Metrics = ContributorMetrics | null;

const videoOf = (metrics: Metrics): string => {
  if (!metrics || !(metrics.width > 0 && metrics.height > 0)) return NOT_REPORTED;
  const size = `${Math.round(metrics.width)}x${Math.round(metrics.height)}`;
  return metrics.fps > 0 ? `${size} / ${written(metrics.fps, 1)} fps` : size;
};
const networkOf = (metrics: Metrics): string => {
  const { rttMs, packetLossPct } = metrics ?? {};
  const parts = [
    isKnown(rttMs) && `${written(Math.max(0, rttMs))} ms`,
    isKnown(packetLossPct) && `${Math.max(0, packetLossPct).toFixed(1)}% loss`,
  ].filter(Boolean);
  return parts.join(' / ') || NOT_REPORTED;
};

/** What is sent, and what the host makes of it. */
export const outputFigures = (
  { tallyState }: Pick<ContributorSession, 'tallyState'>,
  metrics: Metrics,
): Record<string, string> => ({
  Output: 'Studio Vero',
  'Host tally': TALLIES[tallyState],
  Bitrate: isKnown(metrics?.bitrateKbps) ? `${written(Math.max(0, metrics.bitrateKbps))} kbps` : NOT_REPORTED,
  Video: videoOf(metrics),
  Network: networkOf(metrics),
});
