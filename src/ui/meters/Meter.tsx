import { useEffect, useEffectEvent, useRef } from 'react';
import { classes } from '../classes';
import { useTicks } from '../time/ticks';
import { paintMeter } from './meterPainter';
import type { Level } from './sheet';

export type { Level };

type MeterProps = {
  /** The accessible name, such as "Master level". */
  label: string;
  channels?: 1 | 2;
  /** Called for each drawn picture, without React. */
  read: (channel: number) => Level;
  isLying?: boolean;
  /** A selector for the element around several meters. They then share one canvas. */
  row?: string;
};

/** How often the value for screen readers changes. */
const SPOKEN_EVERY_MS = 1000;

export const Meter = ({ label, channels = 1, read, isLying = false, row }: MeterProps) => {
  const element = useRef<HTMLSpanElement>(null);
  const readNow = useEffectEvent(read);

  useEffect(() => {
    const meter = element.current;
    if (!meter) return;
    const host = (row && meter.closest<HTMLElement>(row)) || meter;
    return paintMeter(host, { element: meter, channels, isLying, read: (channel) => readNow(channel) });
  }, [channels, isLying, row]);

  useTicks(SPOKEN_EVERY_MS, () => {
    const levels = Array.from({ length: channels }, (_, channel) => read(channel).level);
    const loudest = String(Math.round(Math.min(Math.max(...levels, 0), 1) * 100));
    if (element.current && element.current.ariaValueNow !== loudest) element.current.ariaValueNow = loudest;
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
        // biome-ignore lint/suspicious/noArrayIndexKey: the number identifies a channel.
        <span key={channel} className={classes('meter', isLying && 'meter--lying')} />
      ))}
    </span>
  );
};
