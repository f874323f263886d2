import { withPlainDigits } from '../../../typedText';
import { formatClock } from '../../../ui';

export const SCENE_TIME_PRESETS = [30, 60, 120, 180, 300, 600, 900, 1800];

/** Reads "90s", "2" or "1:30" as seconds. A number without a unit means minutes. Returns null if it is no time. */
export const parseSceneTime = (typed: string): number | null => {
  const text = withPlainDigits(typed).trim().toLowerCase();
  const [, secondsOnly] = /^(\d+)\s*s$/.exec(text) ?? [];
  if (secondsOnly) return Number(secondsOnly) || null;
  const parts = text.split(':');
  if (parts.length > 3 || !parts.every((part) => /^\d+$/.test(part))) return null;
  const [hours = 0, minutes = 0, seconds = 0] = [...(parts.length < 3 ? [0] : []), ...parts.map(Number)];
  return hours * 3600 + minutes * 60 + seconds || null;
};

/** "1 min 30 s", for somebody who has typed "1:30" and means an hour and a half. */
export const timeInWords = (seconds: number): string =>
  [
    [Math.floor(seconds / 3600), 'h'],
    [Math.floor(seconds / 60) % 60, 'min'],
    [seconds % 60, 's'],
  ]
    .filter(([count]) => count)
    .map((part) => part.join(' '))
    .join(' ');

/** The end of a scene, when the operator should prepare the next one. */
const warningMsOf = (plannedMs: number): number => Math.min(30_000, 0.2 * plannedMs);

/** The time of a scene, compared with its planned time if it has one. */
export const readSceneTime = (elapsedMs: number, plannedSec = 0) => {
  const plannedMs = plannedSec * 1000;
  const leftMs = plannedMs - elapsedMs;
  if (plannedMs === 0) return { figure: formatClock(elapsedMs), words: 'in scene', isLate: false, percent: 0 };
  const isOver = leftMs < 0;
  return {
    // Rounds up, so that the last second shows until it has passed.
    figure: isOver ? `+${formatClock(-leftMs)}` : formatClock(leftMs + 999),
    words: `${isOver ? 'over' : 'left of'} ${formatClock(plannedMs)}`,
    isLate: leftMs <= warningMsOf(plannedMs),
    percent: Math.min(1, elapsedMs / plannedMs) * 100,
  };
};

const MARKS_SEC = [10, 60, 300, 600, 1800];
const MOST_MARKS = 30;

/** The number of parts into which the ruler divides the planned time. */
export const marksOf = (plannedSec: number): number =>
  plannedSec / (MARKS_SEC.find((step) => plannedSec / step <= MOST_MARKS) ?? 1800);
