import { useLayoutEffect, useRef } from 'react';
import { useTicks } from './ticks';

type TickingTextProps = {
  /** Called every `everyMs`. */
  read: () => string;
  everyMs?: number;
  className?: string;
};

/** A text that changes by itself, such as a clock. It changes without React, and screen readers ignore the changes. */
export const TickingText = ({ read, everyMs = 250, className }: TickingTextProps) => {
  const element = useRef<HTMLSpanElement>(null);
  const write = () => {
    const text = read();
    if (element.current && element.current.textContent !== text) element.current.textContent = text;
  };

  useTicks(everyMs, write);
  // Also after each render, because `read` may have changed.
  useLayoutEffect(write);

  return <span ref={element} className={className} aria-live="off" />;
};
