import type { UsageEvent } from '../../../bridge/app/analytics';

const FLUSHES_AT = 50;
const FLUSH_EVERY_MS = 15_000;
const BATCH = 100;
const MOST_KEPT = 500;

type Given = {
  /** Events that an earlier page could not send. */
  waiting: readonly UsageEvent[];
  isOnline: () => Promise<boolean>;
  send: (events: UsageEvent[]) => Promise<boolean>;
  /** `now`: write them before returning. */
  keep: (waiting: readonly UsageEvent[], how: { now: boolean }) => void;
};

/**
 * Sends events to the service, and keeps them while there is no network. An event is never sent twice, even if the
 * answer was lost: the service might count it twice.
 */
export const createEventQueue = ({ isOnline, send, keep, ...given }: Given) => {
  let waiting = given.waiting.slice(-MOST_KEPT);
  let isFlushing = false;
  /** The last flush found no network. Only the next regular flush checks again. */
  let isOffline = false;
  let isOver = false;

  const sendBatch = (): Promise<boolean> => {
    const batch = waiting.slice(0, BATCH);
    waiting = waiting.slice(BATCH);
    // Before sending: if the page dies now, the next one must not send this batch again.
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
    /** A page that is closing cannot be sure that a request still leaves, so its events wait for the next start. */
    end: ({ isPageGoing }: { isPageGoing: boolean }) => {
      isOver = true;
      clearInterval(timer);
      if (isOffline || isPageGoing) keep(waiting, { now: true });
      else while (waiting.length > 0) sendBatch();
    },
  };
};
