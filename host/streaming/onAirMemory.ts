import type { InterruptedVero, VeroMemory } from '../../bridge/broadcast/stream';

/** For how long the death of a page counts when the next one decides whether to go on by itself. */
const RECENT_MS = 120_000;

export type OnAirRecord = {
  memory?: VeroMemory | undefined;
  toldAt: number;
  goneAt?: number | undefined;
  deaths: readonly number[];
};
/** Where the host itself ends with the page, its memory must outlive it. */
export type OnAirKeeper = {
  /** The same clock for all pages. */
  now: () => number;
  /** What the page before this one has left. */
  left?: OnAirRecord | undefined;
  keep: (record: OnAirRecord) => void;
};

type Given = { signedInId: () => string | undefined; keeper?: OnAirKeeper | undefined };
const IN_THIS_PROCESS: OnAirKeeper = { now: () => performance.now(), keep: () => {} };

/**
 * What the page has on air, for the page that takes its place should it die. It holds stream keys: nothing of it may
 * be written or logged in the clear, and nobody gets it but the account that it belongs to.
 */
export const createOnAirMemory = ({ signedInId, keeper = IN_THIS_PROCESS }: Given) => {
  const { now } = keeper;
  let record: OnAirRecord = keeper.left ?? { toldAt: 0, deaths: [] };
  const change = (changed: Partial<OnAirRecord>) => {
    record = { ...record, ...changed };
    keeper.keep(record);
  };
  const recentDeaths = () => record.deaths.filter((at) => now() - at < RECENT_MS);
  const ofSignedIn = () => (record.memory && record.memory.userId === signedInId() ? record.memory : undefined);

  return {
    /** Whether a page that loads now takes over a broadcast. */
    isHeld: () => ofSignedIn() !== undefined,
    remember: (memory: VeroMemory | null) => change({ memory: memory ?? undefined, toldAt: now(), goneAt: undefined }),
    pageGone: () => {
      if (record.memory) change({ goneAt: record.goneAt ?? now(), deaths: [...recentDeaths(), now()] });
    },
    /** It stays until the new page has something on air itself, or gives it up: that page may die as well. */
    interrupted: (): InterruptedVero | null => {
      const memory = ofSignedIn();
      if (!memory) return null;
      return {
        show: memory.show,
        goneForMs: now() - (record.goneAt ?? now()),
        toldForMs: now() - record.toldAt,
        recentDeaths: recentDeaths().length,
      };
    },
  };
};
export type OnAirMemory = ReturnType<typeof createOnAirMemory>;
