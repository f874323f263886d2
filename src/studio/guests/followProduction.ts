import type { RoomTarget } from '../../../bridge/roomEvents';
import { type Store, watchFields } from '../../store';
import { hasEnded, isContributor, type RelayRecord } from '../remote';
import type { StudioState } from '../runtime';
import { followedRoom, idOfRoom } from './followedRoom';
import type { RoomEvents } from './roomEvents';
import { isWebinarOpen } from './state';

/** How long after an invitation the Studio looks out for its guest. */
const EXPECTED_FOR_MS = 180_000;
const WITH_EVENTS_MS = 10_000;
const WEBINAR_MS = 1200;
const CHANGES_LIST = ['all', 'people', 'invites', 'room'];
const CHANGES_BACKSTAGE = ['all', 'backstage'];
const BACKSTAGE_MS = 5000;
const AFTER_FAILURE_MS = 4000;

type Situation = {
  /** Whether the service tells of changes at once, and whether it knows that the host is there. */
  vero: boolean;
  presence: boolean;
  isExpecting: boolean;
  hasGuests: boolean;
  isWebinarOpen: boolean;
};

/** How long after one list the next is due; never, while the service tells by itself. */
const nextListAfterMs = ({
  vero,
  presence,
  isExpecting,
  hasGuests,
  isWebinarOpen: isOpen,
}: Situation): number | undefined => {
  if (vero) return presence && !isExpecting && !hasGuests && !isOpen ? undefined : WITH_EVENTS_MS;
  if (isExpecting) return 1000;
  if (isOpen) return WEBINAR_MS;
  return hasGuests ? 4000 : 8000;
};

/** Messages come from guests only. */
const nextMessagesAfterMs = ({ vero, hasGuests }: Situation): number | undefined =>
  vero || !hasGuests ? undefined : BACKSTAGE_MS;

const isGuestThere = (relay: RelayRecord): boolean =>
  isContributor(relay) && Boolean(relay.contributionId) && relay.status !== 'offline' && !hasEnded(relay);
const isArriving = (relay: RelayRecord): boolean => isGuestThere(relay) && relay.status === 'connected';

/** Does something again and again, at a distance that may change at any time. */
const createClock = (work: () => Promise<unknown>, distance: (hasFailed: boolean) => number | undefined) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastAt = 0;
  let hasFailed = false;
  const set = () => {
    clearTimeout(timer);
    const after = distance(hasFailed);
    // The computer's clock may be set back.
    if (after !== undefined) timer = setTimeout(run, Math.min(after, Math.max(0, lastAt + after - Date.now())));
  };
  const settle = (failed: boolean) => () => {
    hasFailed = failed;
    set();
  };
  const run = () => {
    lastAt = Date.now();
    work().then(settle(false), settle(true));
    set();
  };
  return { set, run, stop: () => clearTimeout(timer) };
};

type Given = {
  store: Store<StudioState>;
  token: () => string;
  events: RoomEvents;
  readList: () => Promise<void>;
  readMessages: () => Promise<void>;
};

/**
 * Keeps guests and messages as they are at the service: by its events, and on a clock while they do not arrive. In
 * somebody else's show only the messages are this Studio's business.
 */
export const followProduction = ({ store, token, events, readList, readMessages }: Given) => {
  let followed: RoomTarget | undefined;
  let leave = () => {};
  let liveness = { vero: false, presence: false };
  let expectedUntil = 0;
  let expectation: ReturnType<typeof setTimeout> | undefined;
  let guests = 0;

  const situation = (): Situation => {
    const state = store.getState();
    const { relays } = state;
    const isExpecting = Date.now() < expectedUntil || relays.some(isArriving);
    const isGuestHere = followed?.contributionId !== undefined;
    return {
      ...liveness,
      isExpecting,
      hasGuests: isGuestHere || relays.some(isGuestThere),
      isWebinarOpen: isWebinarOpen(state),
    };
  };
  // The service tells of a change once: what could not be read then is asked for again.
  const whileFollowed = (distance: (now: Situation) => number | undefined) => (hasFailed: boolean) =>
    followed ? (distance(situation()) ?? (hasFailed ? AFTER_FAILURE_MS : undefined)) : undefined;
  const list = createClock(readList, (hasFailed) =>
    followed?.productionId ? whileFollowed(nextListAfterMs)(hasFailed) : undefined,
  );
  const readAll = () => {
    if (followed?.productionId) list.run();
    messages.run();
  };
  const messages = createClock(readMessages, whileFollowed(nextMessagesAfterMs));
  const setClocks = () => {
    list.set();
    messages.set();
  };

  const follow = () => {
    const state = store.getState();
    const room = followedRoom(state);
    const present = state.relays.filter(isGuestThere).length;
    if (idOfRoom(room) !== idOfRoom(followed)) {
      followed = room;
      leave();
      leave = () => {};
      liveness = { vero: false, presence: false };
      if (room) {
        subscribe(room);
        readAll();
      }
    } else if (present < guests) messages.run(); // Somebody may have left with a last word.
    guests = present;
    setClocks();
  };
  const subscribe = (room: RoomTarget) => {
    const before = leave;
    leave = events.follow(room, token(), {
      changed: (kind) => {
        if (room.productionId && CHANGES_LIST.includes(kind)) list.run();
        if (CHANGES_BACKSTAGE.includes(kind)) messages.run();
      },
      liveness: ({ vero, presence }) => {
        liveness = { vero, presence };
        setClocks();
      },
    });
    before();
  };
  const stop = watchFields(store, ['relays', 'remoteProduction', 'contributorSession'], follow);
  follow();

  return {
    /** The next minutes somebody may come by a new invitation. */
    expectGuest: () => {
      expectedUntil = Date.now() + EXPECTED_FOR_MS;
      clearTimeout(expectation);
      expectation = setTimeout(setClocks, EXPECTED_FOR_MS);
      setClocks();
    },
    /** The subscription must not end with the token that it was made with. */
    tokenRenewed: () => {
      if (followed) subscribe(followed);
    },
    dispose: () => {
      stop();
      leave();
      clearTimeout(expectation);
      followed = undefined;
      list.stop();
      messages.stop();
    },
  };
};
