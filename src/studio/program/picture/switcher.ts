import type { RenderScene, RenderState } from './messages';

/**
 * Whether a scene's sources have delivered: all in their new sizes, all something that can stand in for these, or one
 * nothing at all yet.
 */
export type Readiness = 'ready' | 'late' | 'empty';
/** Then the scene goes on air with what stands in. A source that hangs must not hold up a TAKE. */
export const READY_WITHIN_MS = 250;
/** Every scene of a mix is drawn whole. Takes in quick succession leave faint ones, and the faintest goes. */
const MOST_OUTGOING = 3;

export type Share = { scene: RenderScene; weight: number };

type Fade = { startedAtMs: number; durationMs: number; from: Share[] };

const strongest = (shares: readonly Share[]): Share[] => {
  const kept = shares.toSorted((a, b) => b.weight - a.weight).slice(0, MOST_OUTGOING);
  const total = kept.reduce((sum, { weight }) => sum + weight, 0);
  return kept.map(({ scene, weight }) => ({ scene, weight: weight / total }));
};

/**
 * Which scenes are in the picture, and how strongly. A new state goes on air when its sources are there, so that no
 * frame lacks one; the picture before it goes on until then.
 */
export const createSwitcher = () => {
  let shown: RenderState | undefined;
  let fade: Fade | undefined;
  let preparing: { state: RenderState; sinceMs: number } | undefined;
  /** Waits its turn. If it took the place of what is being prepared, a drag would never be ready. */
  let next: RenderState | undefined;

  const progressAt = (atMs: number): number => (fade ? Math.min(1, (atMs - fade.startedAtMs) / fade.durationMs) : 1);

  const mixAt = (atMs: number): Share[] => {
    if (!shown) return [];
    const progress = progressAt(atMs);
    const outgoing = (fade?.from ?? []).map(({ scene, weight }) => ({ scene, weight: weight * (1 - progress) }));
    return [...outgoing, { scene: shown.scene, weight: progress }].filter(({ weight }) => weight > 0);
  };

  const show = (state: RenderState, atMs: number) => {
    const { number, durationMs } = state.take;
    if (shown && number !== shown.take.number)
      fade = durationMs > 0 ? { startedAtMs: atMs, durationMs, from: strongest(mixAt(atMs)) } : undefined;
    shown = state;
  };

  return {
    shown: () => shown,
    isFading: () => fade !== undefined,
    mixAt,
    offer: (state: RenderState, nowMs: number) => {
      if (preparing) next = state;
      else preparing = { state, sinceMs: nowMs };
    },
    /** True when other scenes are wanted than before. */
    advance: (atMs: number, readinessOf: (scene: RenderScene) => Readiness): boolean => {
      const hasEnded = fade !== undefined && progressAt(atMs) >= 1;
      if (hasEnded) fade = undefined;
      if (!preparing) return hasEnded;
      const readiness = readinessOf(preparing.state.scene);
      const isDue = readiness === 'ready' || (readiness === 'late' && atMs - preparing.sinceMs >= READY_WITHIN_MS);
      if (isDue) show(preparing.state, atMs);
      // Who takes another scene does not want to wait for one that may never come.
      else if (readiness !== 'empty' || !next) return hasEnded;
      preparing = next && { state: next, sinceMs: atMs };
      next = undefined;
      return true;
    },
    /** The scenes whose sources must deliver. */
    wanted: (): RenderScene[] =>
      [
        ...(fade?.from ?? []).map(({ scene }) => scene),
        shown?.scene,
        preparing?.state.scene,
        (preparing?.state ?? shown)?.standby,
      ].flatMap((scene) => scene ?? []),
    /** Scenes that will be wanted. */
    waiting: (): RenderScene[] => [next?.scene, next?.standby].flatMap((scene) => scene ?? []),
  };
};
