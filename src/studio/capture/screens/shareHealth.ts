import type { Feeds } from '../../feeds';
import { isBroadcasting, type Store, type StudioState } from '../../runtime';
import type { RunningShare, RunningShares } from './runningShares';

/** A still picture comes once a second: two that are missing are a delay, four a standstill. */
const DEGRADED_AFTER_MS = 2000;
const STALLED_AFTER_MS = 4000;
const LOOKS_EVERY_MS = 2000;
const TELLS_EVERY_MS = 60_000;

export type ShareHealth = 'healthy' | 'degraded' | 'stalled';
export const healthAfter = (ageMs: number): ShareHealth => {
  if (ageMs > STALLED_AFTER_MS) return 'stalled';
  return ageMs > DEGRADED_AFTER_MS ? 'degraded' : 'healthy';
};

type Given = {
  store: Store<StudioState>;
  shown: RunningShares['shown'];
  heldFrame: Feeds['heldFrame'];
  isSaturated: () => boolean;
  repair: (id: string, share: RunningShare) => Promise<void>;
  addLog: (line: string) => void;
};

/** Notices a shared screen that stands still, says so once, and has its source opened anew, once. */
export const watchShareHealth = ({ store, shown, heldFrame, isSaturated, repair, addLog }: Given) => {
  let known = new Map<string, { health: ShareHealth; sequence: number }>();
  let lookedAt = performance.now();
  let toldAt = lookedAt;

  const look = () => {
    const now = performance.now();
    const sinceMs = now - lookedAt;
    lookedAt = now;
    // The page itself stood still, or the computer slept: the news of the pictures is yet to come.
    if (sinceMs > 2 * LOOKS_EVERY_MS) return;
    const next: typeof known = new Map();
    const told: string[] = [];
    for (const { id, share } of shown()) {
      const { arrivedAtMs = 0, sequence = 0 } = heldFrame(id) ?? {};
      const ageMs = Math.max(0, Math.round(now - Math.max(share.shownSinceMs, arrivedAtMs)));
      const health = healthAfter(ageMs);
      const before = known.get(id) ?? { health: 'healthy', sequence };
      const fps = (Math.max(0, sequence - before.sequence) * 1000) / sinceMs;
      const state = `id=${id} state=${health} ageMs=${ageMs} fps=${fps.toFixed(1)}`;
      next.set(id, { health, sequence });
      told.push(state);
      if (health !== before.health) addLog(`[source-health] ${state}`);
      if (health !== 'stalled') continue;
      if (share.isRepaired && before.health !== 'stalled')
        addLog(`[source-health] restart id=${id} restartSkipped reason=budget-used`);
      // On a starved computer every picture stands still, and opening them anew would take what is left.
      if (!share.isRepaired && !isSaturated()) void repair(id, share);
    }
    known = next;
    if (!isBroadcasting(store.getState()) || now - toldAt < TELLS_EVERY_MS) return;
    toldAt = now;
    for (const state of told) addLog(`[screen-src] ${state}`);
  };

  const timer = setInterval(look, LOOKS_EVERY_MS);
  return () => clearInterval(timer);
};
