import { useEffect, useEffectEvent } from 'react';

type Ticker = { timer: ReturnType<typeof setInterval>; listeners: Set<() => void> };

/** All users of the same interval share one timer. */
const tickers = new Map<number, Ticker>();

const startTicker = (everyMs: number): Ticker => {
  const listeners = new Set<() => void>();
  const timer = setInterval(() => {
    for (const listener of [...listeners]) listener();
  }, everyMs);
  return { timer, listeners };
};

/**
 * Calls `onTick` at an interval, for components that update themselves without React. It uses a timer, because each
 * animation frame makes the browser check the whole page, even if nothing has changed.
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
