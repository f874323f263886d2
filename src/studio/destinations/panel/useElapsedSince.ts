import { useEffect, useRef, useState } from 'react';
import { type ElapsedClock, LEAD_IN_MS } from './linkedInLeadIn';

const TICK_MS = 500;
/** Long enough for a last tick after the lead-in. */
const TICKS_FOR_MS = LEAD_IN_MS + 1500;

/**
 * Counts the time since a broadcast began, while a LinkedIn countdown needs it. `veroStartedAt` is null until it is on
 * air.
 */
export const useElapsedSince = (
  isActive: boolean,
  hasLeadIn: boolean,
  veroStartedAt: number | null,
): ElapsedClock | undefined => {
  const startedAtMs = useRef(0);
  const [clock, setClock] = useState<ElapsedClock>();

  useEffect(() => {
    // Keep the first time: the count must not start again when the panel is shown again.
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
