const LOOKS_EVERY_MS = 125;
/** The graph's time moves in steps of 21 ms. This many looks at this interval cover a whole step. */
const LOOKS = 8;
const TOLERATED_MS = 20;

export type ClockLoss = {
  lostMs: number;
  /** How late the page's own timer was meanwhile. */
  pageLateMs: number;
};

/** Compares the graph's time with the computer's. A delay that the graph makes up for is no loss. */
export const createClockComparison = () => {
  let behindMs: number[] = [];
  let knownMs = Number.POSITIVE_INFINITY;
  let lastAtMs = Number.POSITIVE_INFINITY;
  let pageLateMs = 0;

  return {
    look: (nowMs: number, graphMs: number): ClockLoss | undefined => {
      pageLateMs = Math.max(pageLateMs, nowMs - lastAtMs - LOOKS_EVERY_MS);
      lastAtMs = nowMs;
      behindMs.push(nowMs - graphMs);
      if (behindMs.length < LOOKS) return undefined;
      const staysMs = Math.min(...behindMs);
      behindMs = [];
      const loss = { lostMs: staysMs - knownMs, pageLateMs };
      pageLateMs = 0;
      if (loss.lostMs > 0 && loss.lostMs <= TOLERATED_MS) return undefined;
      knownMs = staysMs;
      return loss.lostMs > 0 ? loss : undefined;
    },
  };
};

/** Calls `lost` whenever the mix has lost time, for as long as the graph runs. */
export const watchClock = (context: AudioContext, lost: (loss: ClockLoss) => void) => {
  const sums = { clockLosses: 0, clockLostMs: 0 };
  let comparison = createClockComparison();
  const timer = setInterval(() => {
    // A suspended graph loses nothing.
    if (context.state !== 'running') {
      comparison = createClockComparison();
      return;
    }
    const loss = comparison.look(performance.now(), context.currentTime * 1000);
    if (!loss) return;
    sums.clockLosses += 1;
    sums.clockLostMs += Math.round(loss.lostMs);
    lost(loss);
  }, LOOKS_EVERY_MS);
  return { sums: () => ({ ...sums }), stop: () => clearInterval(timer) };
};
