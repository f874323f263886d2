import { type CSSProperties, useLayoutEffect, useRef } from 'react';
import { classes, type Tally } from '../classes';
import { useTicks } from '../time/ticks';

type RulerProps = {
  /** How much has passed, in percent. Read four times a second. */
  read: () => number;
  /** Parts of the plan, one for each mark. */
  marks: number;
  tally?: Tally | undefined;
  className?: string;
};

/** Time against a plan. The words beside it say the same, so assistive technology does not hear it. */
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

type ProgressProps = { label: string; percent: number; tally?: Tally | undefined; className?: string };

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
  /** The measured values, the oldest first, evenly in time. */
  values: readonly number[];
  /** The lowest and the highest value of the drawing. */
  range: readonly [number, number];
  /** The value that it should have. */
  aim?: number;
  tally?: Tally | undefined;
  className?: string;
};

const WIDTH = 120;
const HEIGHT = 28;

/** The last minutes of a measured value. */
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
