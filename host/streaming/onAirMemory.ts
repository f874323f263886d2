import type { InterruptedVero, VeroMemory } from '../../bridge/broadcast/stream';

/** The next page decides whether to resume by itself. A page's death counts for this long. */
const RECENT_MS = 120_000;

export type OnAirRecord = {
  memory?: VeroMemory;
  toldAt: number;
  goneAt?: number;
  /** How long the computer has slept, until the page has ended its show. */
  sleptMs?: number;
  deaths: readonly number[];
};
/** Stores the record where the host itself ends together with the page, as in a browser. */
export type OnAirKeeper = {
  /** A clock that all pages share. */
  now: () => number;
  /** The record of the previous page. */
  left?: OnAirRecord;
  keep: (record: OnAirRecord) => void;
};

type Given = { signedInId: () => string | undefined; keeper?: OnAirKeeper };
const IN_THIS_PROCESS: OnAirKeeper = { now: () => performance.now(), keep: () => {} };

/**
 * Remembers what a page has on air, for the page that replaces it after a crash. It contains stream keys, so it must
 * never be written or logged unencrypted, and only its own account can read it.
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
    /** True when a page that loads now would take over a broadcast. */
    isHeld: () => ofSignedIn() !== undefined,
    /** The clock of this process stands still during a sleep, and the page may die at the wake-up. */
    slept: (ms: number) => change({ sleptMs: (record.sleptMs ?? 0) + ms }),
    sleepHandled: () => change({ sleptMs: undefined }),
    remember: (memory: VeroMemory | null) => {
      // The sleep is over for a page that has taken over after it, and when there is no show left.
      const isSettled = record.goneAt !== undefined || !memory;
      change({
        memory: memory ?? undefined,
        toldAt: now(),
        goneAt: undefined,
        ...(isSettled && { sleptMs: undefined }),
      });
    },
    pageGone: () => {
      if (record.memory) change({ goneAt: record.goneAt ?? now(), deaths: [...recentDeaths(), now()] });
    },
    /** The record stays until the new page is on air itself or gives up, because that page may die as well. */
    interrupted: (): InterruptedVero | null => {
      const memory = ofSignedIn();
      if (!memory) return null;
      return {
        show: memory.show,
        goneForMs: now() - (record.goneAt ?? now()) + (record.sleptMs ?? 0),
        toldForMs: now() - record.toldAt,
        recentDeaths: recentDeaths().length,
      };
    },
  };
};
export type OnAirMemory = ReturnType<typeof createOnAirMemory>;
