import { type ReactNode, useMemo } from 'react';
import { classes } from '../classes';
import { TickingText } from './TickingText';

/** 724000 ms is "00:12:04". */
export const formatElapsed = (ms: number): string => {
  const seconds = Math.max(0, Math.floor(ms / 1000)) || 0;
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
};

/** For planned or remaining times: 90000 ms is "01:30", 3725000 ms is "1:02:05". */
export const formatClock = (ms: number): string => {
  const [hours = '', minutes, seconds] = formatElapsed(ms).split(':');
  return hours === '00' ? `${minutes}:${seconds}` : `${Number(hours)}:${minutes}:${seconds}`;
};

type ElapsedClockProps = {
  /** The start, in ms since the epoch. Without it, the clock shows zero. */
  since: number | null | undefined;
};

/** Uses the time of day only once. After that it counts with a clock that cannot be set. */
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
  /** A word before the time, such as "REC". */
  legend?: string;
  isSmall?: boolean;
  /** The clock is not running. */
  isAtRest?: boolean;
  /** An `ElapsedClock`, or a value. */
  children: ReactNode;
};

/** A time with a word before it. */
export const Clock = ({ legend, isSmall = false, isAtRest = false, children }: ClockProps) => (
  <span className={classes('clock', isSmall && 'clock--s', isAtRest && 'clock--rest')}>
    {legend && <span>{legend}</span>}
    <time>{children}</time>
  </span>
);
