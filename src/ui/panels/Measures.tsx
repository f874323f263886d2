import { type CSSProperties, useLayoutEffect, useRef } from 'react';
import { classes, type Tally } from '../classes';
import { useTicks } from '../time/ticks';

type RulerProps = {
  /** The elapsed part in percent. Called four times a second. */
  read: () => number;
  /** The number of marks on the ruler. */
  marks: number;
  tally?: Tally;
  className?: string;
};

/** Shows elapsed time against a planned time. Hidden from screen readers, because the text beside it says the same. */
export const Ruler = ({ read, marks, tally, className }: RulerProps) => {
  const element = useRef<HTMLDivElement>(null);
  const drawn = useRef('');
  const write = () => {
    const value = `${Math.min(Math.max(read(), 0), 100).toFixed(1)}%`;
    if (value === drawn.current) return;
    drawn.current = value;
    element.current?.style.setProperty('--v', value);
  };
  useTicks(250, write);
  useLayoutEffect(write);
  const step = { '--step': `calc(100% / ${marks})` } as CSSProperties;
  return (
    <div ref={element} className={classes('ruler', className)} data-tally={tally} style={step} aria-hidden>
      <i />
    </div>
  );
};

type ProgressProps = { label: string; percent: number; tally?: Tally; className?: string };

export const Progress = ({ label, percent, tally, className }: ProgressProps) => (
  <div
    className={classes('progress', className)}
    role="progressbar"
    aria-label={label}
    aria-valuenow={Math.round(percent)}
    data-tally={tally}
    style={{ '--v': `${percent}%` } as CSSProperties}
  />
);

type CurveProps = {
  /** The values, oldest first, at equal intervals. */
  values: readonly number[];
  /** The lowest and the highest value that the curve can show. */
  range: readonly [number, number];
  /** The target value, shown as a line. */
  aim?: number;
  tally?: Tally;
  className?: string;
};

const WIDTH = 120;
const HEIGHT = 28;

/** The recent history of a measured value. */
export const Curve = ({ values, range: [lowest, highest], aim, tally, className }: CurveProps) => {
  const heightOf = (value: number) => (HEIGHT * (1 - (value - lowest) / (highest - lowest))).toFixed(1);
  const points = values.map(
    (value, index) => `${((index / Math.max(values.length - 1, 1)) * WIDTH).toFixed(1)} ${heightOf(value)}`,
  );
  return (
    <svg
      className={classes('curve', className)}
      viewBox={`0 0 ${WIDTH} ${HEIGHT}`}
      preserveAspectRatio="none"
      data-tally={tally}
      aria-hidden
    >
      {aim !== undefined && <path className="curve__aim" d={`M0 ${heightOf(aim)}H${WIDTH}`} />}
      {points.length > 1 && <path d={`M${points.join(' ')}`} />}
    </svg>
  );
};
