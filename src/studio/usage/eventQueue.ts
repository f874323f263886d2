import type { UsageEvent } from '../../../bridge/app/analytics';

const FLUSHES_AT = 50;
const FLUSH_EVERY_MS = 15_000;
const BATCH = 100;
const MOST_KEPT = 500;

type Given = {
  /** What an earlier page could not send. */
  waiting: readonly UsageEvent[];
  isOnline: () => Promise<boolean>;
  send: (events: UsageEvent[]) => Promise<boolean>;
  /** `now`: before anything else happens. */
  keep: (waiting: readonly UsageEvent[], how: { now: boolean }) => void;
};

/**
 * Events on their way to the service. They wait while there is no network. What was sent is never sent again, whatever
 * the answer: the service might count it twice.
 */
export const createEventQueue = ({ isOnline, send, keep, ...given }: Given) => {
  let waiting = given.waiting.slice(-MOST_KEPT);
  let isFlushing = false;
  /** Found so by the last flush: only the next regular one asks again. */
  let isOffline = false;
  let isOver = false;

  const sendBatch = (): Promise<boolean> => {
    const batch = waiting.slice(0, BATCH);
    waiting = waiting.slice(BATCH);
    // First: a page that dies now must not leave behind what is already under way.
    keep(waiting, { now: true });
    return send(batch);
  };
  const flush = async () => {
    if (isFlushing) return;
    isFlushing = true;
    try {
      while (waiting.length > 0) {
        isOffline = !(await isOnline());
        if (isOver || isOffline || waiting.length === 0 || !(await sendBatch())) return;
      }
    } finally {
      isFlushing = false;
    }
  };
  const timer = setInterval(flush, FLUSH_EVERY_MS);

  return {
    add: (event: UsageEvent) => {
      waiting = [...waiting.slice(1 - MOST_KEPT), event];
      keep(waiting, { now: false });
      if (waiting.length >= FLUSHES_AT && !isOffline) flush();
    },
    /** A page that goes at once cannot be sure that anything still leaves: what waits stays for the next start. */
    end: ({ isPageGoing }: { isPageGoing: boolean }) => {
      isOver = true;
      clearInterval(timer);
      if (isOffline || isPageGoing) keep(waiting, { now: true });
      else while (waiting.length > 0) sendBatch();
    },
  };
};
