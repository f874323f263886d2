import type { InterruptedVero, VeroMemory } from '../../bridge/stream';

/** For how long the death of a page counts when the next one decides whether to go on by itself. */
const RECENT_MS = 120_000;

type Given = { signedInId: () => string | undefined; now?: () => number };

/**
 * What the page has on air, for the page that takes its place should it die. It holds stream keys: nothing of it may
 * be written or logged, and nobody gets it but the account that it belongs to.
 */
export const createOnAirMemory = ({ signedInId, now = () => performance.now() }: Given) => {
  let kept: VeroMemory | undefined;
  let toldAt = 0;
  let goneAt: number | undefined;
  let deaths: number[] = [];
  const ofSignedIn = () => (kept && kept.userId === signedInId() ? kept : undefined);

  return {
    /** Whether a page that loads now takes over a broadcast. */
    isHeld: () => ofSignedIn() !== undefined,
    remember: (memory: VeroMemory | null) => {
      kept = memory ?? undefined;
      toldAt = now();
      goneAt = undefined;
    },
    pageGone: () => {
      if (!kept) return;
      goneAt ??= now();
      deaths = [...deaths.filter((at) => now() - at < RECENT_MS), now()];
    },
    /** It stays until the new page has something on air itself, or gives it up: that page may die as well. */
    interrupted: (): InterruptedVero | null => {
      const memory = ofSignedIn();
      if (!memory) return null;
      const recentDeaths = deaths.filter((at) => now() - at < RECENT_MS).length;
      return { show: memory.show, goneForMs: now() - (goneAt ?? now()), toldForMs: now() - toldAt, recentDeaths };
    },
  };
};
export type OnAirMemory = ReturnType<typeof createOnAirMemory>;
