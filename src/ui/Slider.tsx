import { type RefObject, useRef } from 'react';
import { type RangeProps, useRange } from './range';

type SliderProps = RangeProps & {
  /** Shows the value beside the slider, in a place of its own, so that nothing moves. */
  hasReadout?: boolean;
};

export const Slider = ({ hasReadout = false, ...range }: SliderProps) => {
  const readout = useRef<HTMLOutputElement>(null);
  const slider = <input {...useRange(range, readout)} className="slider" />;
  if (!hasReadout) return slider;
  return (
    <span className="dial">
      {slider}
      <output ref={readout} aria-hidden />
    </span>
  );
};

type FaderProps = RangeProps & {
  /** Where its value is written, beside it. */
  readout: RefObject<HTMLElement | null>;
};

/** The slider of a mixer strip, standing. */
export const Fader = ({ readout, ...range }: FaderProps) => <input {...useRange(range, readout)} className="fader" />;
