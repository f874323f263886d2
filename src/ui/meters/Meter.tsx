import { useEffect, useRef } from 'react';
import { classes } from '../classes';
import { useTicks } from '../ticks';
import { type PaintedMeter, paintMeter } from './meterPainter';

/** Where the signal stands between silence (0) and full scale (1), and the highest place it held. */
export type Level = { level: number; peak: number };

type MeterProps = {
  /** What is measured, as "Master level". */
  label: string;
  channels?: 1 | 2;
  /** Read for each picture of the display. It never goes through React. */
  read: (channel: number) => Level;
  isLying?: boolean;
};

/** A quarter of one of the 28 steps: finer is not seen, and what does not change is not drawn again. */
const FINENESS = 28 * 4;
const place = (part: number) => Math.round(Math.min(Math.max(part, 0), 1) * FINENESS) / FINENESS;

const EVERY_PICTURE_MS = 1000 / 60;

/** Assistive technology hears the level at its own pace. */
const SPOKEN_EVERY_MS = 1000;

export const Meter = ({ label, channels = 1, read, isLying = false }: MeterProps) => {
  const element = useRef<HTMLSpanElement>(null);
  const painted = useRef<PaintedMeter>(undefined);
  const shown = useRef<number[]>([]);
  const spokenAt = useRef(0);

  useEffect(() => {
    if (!element.current) return;
    const meter = paintMeter(element.current, channels, isLying);
    painted.current = meter;
    shown.current = [];
    return meter.remove;
  }, [channels, isLying]);

  useTicks(EVERY_PICTURE_MS, () => {
    const now = performance.now();
    const isSpoken = now - spokenAt.current >= SPOKEN_EVERY_MS;
    if (!painted.current?.isDue(now) && !isSpoken) return;
    const levels: number[] = [];
    for (let channel = 0; channel < channels; channel += 1) {
      const { level, peak } = read(channel);
      levels.push(place(level), place(peak));
    }
    if (levels.some((level, index) => level !== shown.current[index])) {
      shown.current = levels;
      painted.current?.show(levels);
    }
    if (!isSpoken || !element.current) return;
    spokenAt.current = now;
    const loudest = String(Math.round(Math.max(levels[0] ?? 0, levels[2] ?? 0) * 100));
    if (element.current.ariaValueNow !== loudest) element.current.ariaValueNow = loudest;
  });

  return (
    // biome-ignore lint/a11y/useSemanticElements: the native meter cannot show two channels in steps.
    <span
      ref={element}
      className={classes('level', isLying ? 'level--lying' : 'strip__level')}
      role="meter"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={0}
    >
      {Array.from({ length: channels }, (_, channel) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a channel is its number.
        <span key={channel} className={classes('meter', isLying && 'meter--lying')} />
      ))}
    </span>
  );
};
