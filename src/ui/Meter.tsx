import { useRef } from 'react';
import { classes } from './classes';
import { useFrames } from './frames';

/** Where the signal stands between silence (0) and full scale (1), and the highest place it held. */
export type Level = { level: number; peak: number };

type MeterProps = {
  /** What is measured, as "Master level". */
  label: string;
  channels?: number;
  /** Read for each picture of the display. It never goes through React. */
  read: (channel: number) => Level;
  isLying?: boolean;
};

/** A quarter of one of the 28 steps: finer is not seen, and what does not change is not drawn again. */
const FINENESS = 28 * 4;
const toPercent = (part: number) => (Math.round(Math.min(Math.max(part, 0), 1) * FINENESS) / FINENESS) * 100;

/** Assistive technology hears the level at its own pace. */
const SPOKEN_EVERY_MS = 1000;

export const Meter = ({ label, channels = 1, read, isLying = false }: MeterProps) => {
  const element = useRef<HTMLSpanElement>(null);
  const drawn = useRef<string[]>([]);
  const spokenAt = useRef(0);

  useFrames((now) => {
    const group = element.current;
    if (!group) return;
    let loudest = 0;
    for (let channel = 0; channel < channels; channel += 1) {
      const { level, peak } = read(channel);
      const [value, held] = [toPercent(level), toPercent(peak)];
      loudest = Math.max(loudest, value);
      const state = `--v:${value}%;--peak:${held || -3}%`;
      if (drawn.current[channel] === state) continue;
      drawn.current[channel] = state;
      (group.children[channel] as HTMLElement).style.cssText = state;
    }
    if (now - spokenAt.current < SPOKEN_EVERY_MS) return;
    spokenAt.current = now;
    group.ariaValueNow = String(Math.round(loudest));
  });

  return (
    // biome-ignore lint/a11y/useSemanticElements: the native meter cannot show two channels in steps.
    <span
      ref={element}
      className={isLying ? 'level--lying' : 'strip__level'}
      role="meter"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={0}
    >
      {Array.from({ length: channels }, (_, channel) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a channel is its number.
        <span key={channel} className={classes('meter', isLying && 'meter--lying')}>
          <i />
        </span>
      ))}
    </span>
  );
};
