import { useEffect, useRef, useState } from 'react';
import { type ElapsedClock, LEAD_IN_MS } from './linkedInLeadIn';

const TICK_MS = 500;
/** The last tick must find the lead-in over. */
const TICKS_FOR_MS = LEAD_IN_MS + 1500;

/** Counts from the moment in which a broadcast begins, while something is shown of it. `veroStartedAt` is known on air. */
export const useElapsedSince = (
  isActive: boolean,
  hasLeadIn: boolean,
  veroStartedAt: number | null,
): ElapsedClock | undefined => {
  const startedAtMs = useRef(0);
  const [clock, setClock] = useState<ElapsedClock>();

  useEffect(() => {
    // A panel that comes to the front again goes on counting.
    startedAtMs.current = isActive ? (veroStartedAt ?? (startedAtMs.current || Date.now())) : 0;
    if (!isActive || !hasLeadIn) {
      setClock(undefined);
      return;
    }
    const tick = () => setClock({ startedAtMs: startedAtMs.current, nowMs: Date.now() });
    tick();
    const ticking = setInterval(tick, TICK_MS);
    const ending = setTimeout(() => clearInterval(ticking), TICKS_FOR_MS);
    return () => {
      clearInterval(ticking);
      clearTimeout(ending);
    };
  }, [isActive, hasLeadIn, veroStartedAt]);

  return clock;
};
