import type { RoomTarget } from '../../../bridge/guests/roomEvents';
import { type Store, watchFields } from '../../store';
import { hasEnded, isContributor, isWebinarOpen, type RelayRecord } from '../remote';
import type { StudioState } from '../runtime';
import { hostsRoom, idOfRoom, ownRoom } from './followedRoom';
import type { RoomEvents } from './roomEvents';

/** How long Studio reads the list more often after an invitation, to notice its guest early. */
const EXPECTED_FOR_MS = 180_000;
const WITH_EVENTS_MS = 10_000;
const WEBINAR_MS = 1200;
const CHANGES_LIST = ['all', 'people', 'invites', 'room'];
const CHANGES_BACKSTAGE = ['all', 'backstage'];
const BACKSTAGE_MS = 5000;
const AFTER_FAILURE_MS = 4000;
const SILENT = { vero: false, presence: false };

type Situation = {
  /** Whether the service announces changes immediately, and whether it knows that the host is there. */
  vero: boolean;
  presence: boolean;
  isExpecting: boolean;
  hasGuests: boolean;
  isWebinarOpen: boolean;
};

/** The pause before the list is read again; `undefined` while the events of the service are enough. */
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

/** Without guests there is nobody to write a message. */
const nextMessagesAfterMs = ({ vero, hasGuests }: Situation): number | undefined =>
  vero || !hasGuests ? undefined : BACKSTAGE_MS;

const isGuestThere = (relay: RelayRecord): boolean =>
  isContributor(relay) && Boolean(relay.contributionId) && relay.status !== 'offline' && !hasEnded(relay);
const isArriving = (relay: RelayRecord): boolean => isGuestThere(relay) && relay.status === 'connected';

/** Repeats some work, with a pause that may change at any time. */
const createClock = (work: () => Promise<unknown>, distance: (hasFailed: boolean) => number | undefined) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastAt = 0;
  let hasFailed = false;
  const set = () => {
    clearTimeout(timer);
    const after = distance(hasFailed);
    // Somebody may have set the computer's clock back.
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

type Listened = {
  events: RoomEvents;
  token: () => string;
  changed: (kind: string) => void;
  /** The service has started or stopped announcing changes. */
  onLiveness: () => void;
};

/** Listens to the events of one room at a time. */
const createListening = ({ events, token, changed, onLiveness }: Listened) => {
  let room: RoomTarget | undefined;
  let liveness = SILENT;
  let leave = () => {};
  const subscribe = () => {
    const before = leave;
    const told = ({ vero, presence }: typeof SILENT) => {
      liveness = { vero, presence };
      onLiveness();
    };
    leave = room ? events.follow(room, token(), { changed, liveness: told }) : () => {};
    before();
  };
  return {
    room: () => room,
    liveness: () => liveness,
    /** True if this is a different room. */
    moveTo: (next: RoomTarget | undefined): boolean => {
      if (idOfRoom(next) === idOfRoom(room)) return false;
      room = next;
      liveness = SILENT;
      subscribe();
      return true;
    },
    tokenRenewed: subscribe,
    stop: () => {
      room = undefined;
      leave();
    },
  };
};

type Given = {
  store: Store<StudioState>;
  token: () => string;
  events: RoomEvents;
  readList: () => Promise<void>;
  readMessages: () => Promise<void>;
};

/**
 * Keeps guests and messages up to date: by the events of the service, and on a clock while none arrive. In somebody
 * else's show, the messages are those of that show. Studio still follows its own production then, because the service
 * would otherwise disconnect its guests.
 */
export const followProduction = ({ store, token, events, readList, readMessages }: Given) => {
  let expectedUntil = 0;
  let expectation: ReturnType<typeof setTimeout> | undefined;
  let guests = 0;

  const setClocks = () => {
    list.set();
    messages.set();
  };
  const own = createListening({
    events,
    token,
    onLiveness: setClocks,
    changed: (kind) => {
      if (CHANGES_LIST.includes(kind)) list.run();
      if (CHANGES_BACKSTAGE.includes(kind) && !hosts.room()) messages.run();
    },
  });
  const hosts = createListening({
    events,
    token,
    onLiveness: setClocks,
    changed: (kind) => {
      if (CHANGES_BACKSTAGE.includes(kind)) messages.run();
    },
  });
  const talked = () => (hosts.room() ? hosts : own);

  const situation = ({ liveness }: typeof own): Situation => {
    const state = store.getState();
    const { relays } = state;
    return {
      ...liveness(),
      isExpecting: Date.now() < expectedUntil || relays.some(isArriving),
      hasGuests: relays.some(isGuestThere),
      isWebinarOpen: isWebinarOpen(state),
    };
  };
  // The service announces a change only once, so a failed read has to be repeated.
  const orAfterFailure = (after: number | undefined, hasFailed: boolean) =>
    after ?? (hasFailed ? AFTER_FAILURE_MS : undefined);
  const list = createClock(
    readList,
    (hasFailed) => own.room() && orAfterFailure(nextListAfterMs(situation(own)), hasFailed),
  );
  const messages = createClock(readMessages, (hasFailed) => {
    const now = situation(talked());
    const hasGuests = now.hasGuests || hosts.room() !== undefined;
    return talked().room() && orAfterFailure(nextMessagesAfterMs({ ...now, hasGuests }), hasFailed);
  });

  const follow = () => {
    const state = store.getState();
    const present = state.relays.filter(isGuestThere).length;
    const isOtherProduction = own.moveTo(ownRoom(state));
    const isOtherHost = hosts.moveTo(hostsRoom(state));
    if (isOtherProduction && own.room()) list.run();
    // Somebody who has just left may have written a last message.
    if (((isOtherProduction || isOtherHost) && talked().room()) || present < guests) messages.run();
    guests = present;
    setClocks();
  };
  /** Each request for the list says what this Studio does. By that, the service decides which Studio leads. */
  const tellSign = () => {
    if (own.room()) list.run();
  };
  const stops = [
    watchFields(store, ['relays', 'remoteProduction', 'contributorSession'], follow),
    watchFields(store, ['system', 'isRecordingLocal', 'isVero'], tellSign),
  ];
  follow();

  return {
    /** Call this after an invitation: its guest may arrive within the next minutes. */
    expectGuest: () => {
      expectedUntil = Date.now() + EXPECTED_FOR_MS;
      clearTimeout(expectation);
      expectation = setTimeout(setClocks, EXPECTED_FOR_MS);
      setClocks();
    },
    /** Subscribes again, because a subscription ends with its token. */
    tokenRenewed: () => {
      own.tokenRenewed();
      hosts.tokenRenewed();
    },
    dispose: () => {
      for (const stop of stops) stop();
      own.stop();
      hosts.stop();
      clearTimeout(expectation);
      list.stop();
      messages.stop();
    },
  };
};
