import { useLayoutEffect, useRef } from 'react';
import { useTicks } from './ticks';

type TickingTextProps = {
  /** Read again and again; only a changed text is written. */
  read: () => string;
  everyMs?: number;
  className?: string;
};

/**
 * A text that changes by itself, as a clock. It is written to its element without rendering, and no screen reader reads
 * each change aloud.
 */
export const TickingText = ({ read, everyMs = 250, className }: TickingTextProps) => {
  const element = useRef<HTMLSpanElement>(null);
  const write = () => {
    const text = read();
    if (element.current && element.current.textContent !== text) element.current.textContent = text;
  };

  useTicks(everyMs, write);
  // Also after each render, which may have changed what is read.
  useLayoutEffect(write);

  return <span ref={element} className={className} aria-live="off" />;
};
