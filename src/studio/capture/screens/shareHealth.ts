import type { Feeds } from '../../feeds';
import { isBroadcasting, type Store, type StudioState } from '../../runtime';
import type { OnAir } from '../heldLayers';
import { createProgramCensus } from './programCensus';
import type { RunningShare, RunningShares } from './runningShares';

/** A still picture arrives once a second. Two missing ones are a delay, four a standstill. */
const DEGRADED_AFTER_MS = 2000;
const STALLED_AFTER_MS = 4000;
const LOOKS_EVERY_MS = 2000;
const TELLS_EVERY_MS = 60_000;

export type ShareHealth = 'healthy' | 'degraded' | 'stalled';
export const healthAfter = (ageMs: number): ShareHealth => {
  if (ageMs > STALLED_AFTER_MS) return 'stalled';
  return ageMs > DEGRADED_AFTER_MS ? 'degraded' : 'healthy';
};

type Measured = { id: string; health: ShareHealth; ageMs: number; fps: number };

const describe = ({ id, health, ageMs, fps }: Measured): string =>
  `id=${id} state=${health} ageMs=${ageMs} fps=${fps.toFixed(1)}`;

/** Names the slowest and the oldest share, which may be two different ones. */
const aggregateLine = (shares: readonly Measured[]): string => {
  const byRate = shares.toSorted((one, other) => other.fps - one.fps);
  const [oldest] = shares.toSorted((one, other) => other.ageMs - one.ageMs);
  const best = byRate.at(0);
  const worst = byRate.at(-1);
  const stalled = shares.filter(({ health }) => health === 'stalled').map(({ id }) => id);
  return (
    `[capture-agg] sources=${shares.length} bestFps=${best?.fps.toFixed(1)} worstFps=${worst?.fps.toFixed(1)} ` +
    `worstAgeMs=${oldest?.ageMs} worstAgeSourceId=${oldest?.id} stalledSourceIds=[${stalled.join(',')}]` +
    (best?.id === oldest?.id ? '' : ` NOTE=bestFps(${best?.id}) and worstAge(${oldest?.id}) are DIFFERENT sources`)
  );
};

type Given = {
  store: Store<StudioState>;
  onAir: OnAir;
  shown: RunningShares['shown'];
  heldFrame: Feeds['heldFrame'];
  isSaturated: () => boolean;
  repair: (id: string, share: RunningShare) => Promise<void>;
  addLog: (line: string) => void;
};

/** Watches the shared screens. If one stands still, this logs it and opens its source again, once. */
export const watchShareHealth = ({ store, onAir, shown, heldFrame, isSaturated, repair, addLog }: Given) => {
  let known = new Map<string, { health: ShareHealth; sequence: number }>();
  let lookedAt = performance.now();
  let toldAt = lookedAt;
  const tellCensus = createProgramCensus(addLog);

  const tellAll = (measured: readonly Measured[]) => {
    for (const share of measured) addLog(`[screen-src] ${describe(share)}`);
    if (measured.length > 0) addLog(aggregateLine(measured));
    const measuredIds = new Set(shown().map(({ share }) => share.identity.desktopSourceId ?? ''));
    tellCensus({ program: onAir.getState().composition, preview: store.getState(), measuredIds });
  };

  const look = () => {
    const now = performance.now();
    const sinceMs = now - lookedAt;
    lookedAt = now;
    // The page was blocked or the computer slept, so the times of the pictures are outdated.
    if (sinceMs > 2 * LOOKS_EVERY_MS) return;
    const next: typeof known = new Map();
    const measured: Measured[] = [];
    for (const { id, share } of shown()) {
      const { arrivedAtMs = 0, sequence = 0 } = heldFrame(id) ?? {};
      const ageMs = Math.max(0, Math.round(now - Math.max(share.shownSinceMs, arrivedAtMs)));
      const health = healthAfter(ageMs);
      const before = known.get(id) ?? { health: 'healthy', sequence };
      const fps = (Math.max(0, sequence - before.sequence) * 1000) / sinceMs;
      next.set(id, { health, sequence });
      measured.push({ id, health, ageMs, fps });
      if (health !== before.health) addLog(`[source-health] ${describe({ id, health, ageMs, fps })}`);
      if (health !== 'stalled') continue;
      if (share.isRepaired && before.health !== 'stalled')
        addLog(`[source-health] restart id=${id} restartSkipped reason=budget-used`);
      // On an overloaded computer every picture stands still, and opening them again would add to the load.
      if (!share.isRepaired && !isSaturated()) void repair(id, share);
    }
    known = next;
    if (!isBroadcasting(store.getState()) || now - toldAt < TELLS_EVERY_MS) return;
    toldAt = now;
    tellAll(measured);
  };

  const timer = setInterval(look, LOOKS_EVERY_MS);
  return () => clearInterval(timer);
};
