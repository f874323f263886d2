import { type ReactNode, useMemo } from 'react';
import { classes } from '../classes';
import { TickingText } from './TickingText';

/** 724000 ms is "00:12:04". */
export const formatElapsed = (ms: number): string => {
  const seconds = Math.max(0, Math.floor(ms / 1000)) || 0;
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
};

/** A planned or a left time: 90000 ms is "01:30", 3725000 ms is "1:02:05". */
export const formatClock = (ms: number): string => {
  const [hours = '', minutes, seconds] = formatElapsed(ms).split(':');
  return hours === '00' ? `${minutes}:${seconds}` : `${Number(hours)}:${minutes}:${seconds}`;
};

type ElapsedClockProps = {
  /** When it began, in ms since the epoch. Without a beginning the clock stands at zero. */
  since: number | null | undefined;
};

/** The time of day says once how long ago that was. What passes from then on nobody can set. */
const readTimeSince = (since: number | null | undefined) => {
  if (typeof since !== 'number') return () => formatElapsed(0);
  const beganAt = performance.now() - (Date.now() - since);
  return () => formatElapsed(performance.now() - beganAt);
};

export const ElapsedClock = ({ since }: ElapsedClockProps) => {
  const read = useMemo(() => readTimeSince(since), [since]);
  return <TickingText read={read} />;
};

type ClockProps = {
  /** What is measured, as "REC". */
  legend?: string;
  isSmall?: boolean;
  /** It stands still. */
  isAtRest?: boolean;
  /** An `ElapsedClock`, or a value. */
  children: ReactNode;
};

/** A legend and a figure on one baseline. */
export const Clock = ({ legend, isSmall = false, isAtRest = false, children }: ClockProps) => (
  <span className={classes('clock', isSmall && 'clock--s', isAtRest && 'clock--rest')}>
    {legend && <span>{legend}</span>}
    <time>{children}</time>
  </span>
);
