import type { Delivery, Order, Want } from '../../feeds';

/**
 * A camera's frames arrive a little early or late. Two that fall into one tick are shown one after the other, and the
 * tick after them is not left without; but no frame waits longer than this many frame times.
 */
const LONGEST_WAIT = 1.5;

type Arrived = Delivery & { arrivedAtMs: number };

const discard = (delivery?: Delivery) => {
  for (const bitmap of delivery?.bitmaps ?? []) bitmap.close();
};

type Given = { send: (order: Order) => void };

/** The compositor's end of one intake: what it has ordered there, and the frames that came. */
export const createSourceInput = ({ send }: Given) => {
  /** The edition of the order that first asked for each key. Older deliveries may hold the key from another time. */
  let wantedSince = new Map<string, number>();
  let edition = 0;
  let current: Arrived | undefined;
  let queue: Arrived[] = [];

  const holds = (delivery: Delivery | undefined, key: string) =>
    !!delivery && delivery.edition >= (wantedSince.get(key) ?? Number.POSITIVE_INFINITY);

  const step = () => {
    discard(current);
    current = queue.shift();
  };

  const clear = () => {
    for (const delivery of [current, ...queue]) discard(delivery);
    current = undefined;
    queue = [];
  };

  return {
    order: (wants: Want[]) => {
      if (wants.length === wantedSince.size && wants.every(({ key }) => wantedSince.has(key))) return;
      edition += 1;
      wantedSince = new Map(wants.map(({ key }) => [key, wantedSince.get(key) ?? edition]));
      if (wants.length === 0) clear();
      send({ edition, wants });
    },
    receive: (delivery: Delivery, arrivedAtMs: number) => {
      if (wantedSince.size === 0) return discard(delivery);
      // The same frame in more sizes is no further frame.
      if (queue.at(-1)?.sequence === delivery.sequence) discard(queue.pop());
      queue.push({ ...delivery, arrivedAtMs });
      if (queue.length > 2) discard(queue.shift());
    },
    isReady: (key: string): boolean => holds(queue.at(-1) ?? current, key),
    /** Goes on to the frame of this tick, which must serve `keys`. False when it is the one before. */
    advance: (nowMs: number, frameMs: number, keys: readonly string[]): boolean => {
      if (queue.length === 0) return false;
      const isPassed = (delivery?: Arrived) =>
        !delivery || nowMs - delivery.arrivedAtMs > frameMs * LONGEST_WAIT || keys.some((key) => !holds(delivery, key));
      do step();
      while (queue.length > 0 && isPassed(current));
      return true;
    },
    pictureOf: (key: string) => {
      const placed = holds(current, key) ? current?.placed[key] : undefined;
      const bitmap = placed && current?.bitmaps[placed.bitmap];
      return placed && bitmap ? { placement: placed.placement, bitmap } : undefined;
    },
    clear,
  };
};
export type SourceInput = ReturnType<typeof createSourceInput>;
