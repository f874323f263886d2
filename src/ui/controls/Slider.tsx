/*
 * Renders the range input that `useRange` drives, alone or with an output beside it, whose text
 * the hook writes directly into the element.
 */
import { useRef } from 'react';
import { classes } from '../classes';
import { type RangeProps, useRange } from './range';

type SliderProps = RangeProps & {
  /** Shows the value beside the slider, with a fixed width. */
  hasReadout?: boolean;
  className?: string;
};

export const Slider = ({ hasReadout = false, className, ...range }: SliderProps) => {
  // Stays null without a readout. The hook checks for that before it writes.
  const readout = useRef<HTMLOutputElement>(null);
  const slider = <input {...useRange(range, readout)} className={classes('slider', className)} />;
  if (!hasReadout) return slider;
  return (
    <span className="dial">
      {slider}
      <output ref={readout} aria-hidden />
    </span>
  );
};
