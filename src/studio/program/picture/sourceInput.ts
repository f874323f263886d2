import { filtersOf } from '../../drawing';
import type { Delivery, Order, Want } from '../../feeds';
import { type Shown, standInFor } from './standIn';

/**
 * A camera's frames arrive a little early or late. Two that fall into one tick are shown one after the other, and the
 * tick after them is not left without; but no frame waits longer than this many frame times.
 */
const LONGEST_WAIT = 1.5;
/** For a source's first picture, which takes seconds on a starved computer. */
const FIRST_WITHIN_MS = 5000;

type Arrived = Delivery & { arrivedAtMs: number };

const discard = (delivery?: Delivery) => {
  for (const bitmap of delivery?.bitmaps ?? []) bitmap.close();
};

/** The compositor's end of one intake: what it has ordered there, and the frames that came. */
export const createSourceInput = (now: () => number) => {
  let send = (_order: Order) => {};
  /** `since` is the edition that first asked for the want. Older deliveries may hold its key from another time. */
  let wanted = new Map<string, { want: Want; since: number; askedAtMs: number }>();
  let edition = 0;
  let firstAskedAtMs = 0;
  let current: Arrived | undefined;
  let queue: Arrived[] = [];
  /** With which key each layer was last drawn from a picture of its own. */
  const lastKeys = new Map<string, string>();

  const holds = (delivery: Delivery | undefined, key: string) =>
    !!delivery && delivery.edition >= (wanted.get(key)?.since ?? Number.POSITIVE_INFINITY) && key in delivery.placed;
  const newest = () => queue.at(-1) ?? current;

  const ask = (wants: Want[]) => {
    edition += 1;
    wanted = new Map(
      wants.map((want) => [want.key, { since: edition, askedAtMs: now(), ...wanted.get(want.key), want }]),
    );
    send({ edition, wants });
  };

  const step = () => {
    discard(current);
    current = queue.shift();
  };

  const clear = () => {
    for (const delivery of [current, ...queue]) discard(delivery);
    current = undefined;
    queue = [];
    lastKeys.clear();
  };

  return {
    /** An intake may take the place of another. What the source has shown stays until this one answers. */
    connect: (sendToIntake: typeof send) => {
      send = sendToIntake;
      const wants = [...wanted.values()].map(({ want }) => want);
      wanted.clear();
      if (wants.length > 0) ask(wants);
    },
    order: (wants: Want[]) => {
      if (wants.length === wanted.size && wants.every(({ key }) => wanted.has(key))) return;
      if (wanted.size === 0) firstAskedAtMs = now();
      ask(wants);
      if (wants.length === 0) clear();
    },
    receive: (delivery: Delivery) => {
      const isLost = !delivery.size && newest()?.size;
      if (wanted.size === 0 || isLost) return discard(delivery);
      // The same frame in more sizes is no further frame.
      if (queue.at(-1)?.sequence === delivery.sequence) discard(queue.pop());
      queue.push({ ...delivery, arrivedAtMs: now() });
      if (queue.length > 2) discard(queue.shift());
    },
    isReady: (key: string): boolean => holds(newest(), key),
    /**
     * It has shown nothing yet, and may still hang. The same goes for a picture that waits for its filters, which
     * nothing without them can stand in for.
     */
    isAwaited: (key: string): boolean => {
      const delivery = newest();
      if (!delivery) return now() - firstAskedAtMs < FIRST_WITHIN_MS;
      const asked = wanted.get(key);
      if (!asked || !filtersOf(asked.want.layer) || standInFor(asked.want, delivery)) return false;
      return now() - asked.askedAtMs < FIRST_WITHIN_MS;
    },
    /** Goes on to the frame of this tick, which must serve `keys`. False when it is the one before. */
    advance: (nowMs: number, frameMs: number, keys: readonly string[]): boolean => {
      if (queue.length === 0) return false;
      const isPassed = (delivery?: Arrived) =>
        !delivery || nowMs - delivery.arrivedAtMs > frameMs * LONGEST_WAIT || keys.some((key) => !holds(delivery, key));
      do step();
      while (queue.length > 0 && isPassed(current));
      return true;
    },
    pictureOf: (key: string): Shown | undefined => {
      const want = wanted.get(key)?.want;
      if (!current || !want) return undefined;
      const { id } = want.layer;
      if (!holds(current, key)) return standInFor(want, current, lastKeys.get(id));
      lastKeys.set(id, key);
      const placed = current.placed[key];
      const bitmap = placed && current.bitmaps[placed.bitmap];
      return placed && bitmap ? { placement: placed.placement, bitmap } : undefined;
    },
    clear,
  };
};
export type SourceInput = ReturnType<typeof createSourceInput>;
