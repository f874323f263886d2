import { useEffect, useEffectEvent } from 'react';

type Ticker = { timer: ReturnType<typeof setInterval>; listeners: Set<() => void> };

/** One timer for everything that ticks at the same pace. */
const tickers = new Map<number, Ticker>();

const startTicker = (everyMs: number): Ticker => {
  const listeners = new Set<() => void>();
  const timer = setInterval(() => {
    for (const listener of [...listeners]) listener();
  }, everyMs);
  return { timer, listeners };
};

/**
 * Calls back again and again, for what writes to its element without rendering.
 * A timer and not an animation frame: each of those makes the browser go through the whole page, even when nothing
 * on it has changed.
 */
export const useTicks = (everyMs: number, onTick: () => void) => {
  const tick = useEffectEvent(onTick);
  useEffect(() => {
    const listener = () => tick();
    const ticker = tickers.get(everyMs) ?? startTicker(everyMs);
    tickers.set(everyMs, ticker);
    ticker.listeners.add(listener);
    return () => {
      ticker.listeners.delete(listener);
      if (ticker.listeners.size > 0) return;
      clearInterval(ticker.timer);
      tickers.delete(everyMs);
    };
  }, [everyMs]);
};
