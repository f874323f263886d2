/*
 * Holds the account's Socket.IO connection and turns what the service sends into notices for the
 * page. Subscribing records what is wanted and opens the connection; once connected, each followed
 * room is joined. State changes then go through `tellLiveness`, which reports differences only,
 * while "changed" events go through `routeChange`. `open` and `close` may be called at any time,
 * because both look at the shared state first. Room entries outlive a lost connection, so they can
 * be joined again on the next one.
 */
import { io, type Socket } from 'socket.io-client';
import type { Failure, Result } from '../../bridge/declaration';
import type { AccountNotice, RoomChange, RoomLiveness, RoomTarget, TicketReply } from '../../bridge/guests/roomEvents';
import { fieldsOf, isObjectId, textOf } from '../../bridge/reading';
import { signedOut } from '../api/refusals';

/** Spreads the requests of the Studios in one room over this time. */
const JITTER_MS = 150;
/**
 * With a limit of 75 s, a silent connection is noticed after 75 to 90 s.
 */
const SILENCE_CHECK_MS = 15_000;
/** The service sends something at least every 30 s. */
const SILENCE_MS = 75_000;
const SENT_AWAY_RETRY_MS = 5000;
/** After one of these refusals, there is no point in trying the same token again. */
const FINAL_REFUSALS = ['room events are off', 'Unauthorized'];
/**
 * This kind goes to the account alone and without the random delay.
 */
const ACCOUNT_DELETED = 'account';
/**
 * These kinds reach the account even if a followed room hears them too.
 */
const ACCOUNT_KINDS = ['invitations', 'devices'];

const NO_TARGET: Failure = { ok: false, message: 'A productionId or a contributionId is required.' };
const NO_SERVER: Failure = { ok: false, message: 'The user server is not configured.' };

/**
 * Accepts exactly one id. If both are given, neither is preferred and the target is invalid.
 */
export const normalizeTarget = (given: unknown): RoomTarget | undefined => {
  const [productionId, contributionId] = [fieldsOf(given).productionId, fieldsOf(given).contributionId].map(textOf);
  if (productionId && contributionId) return undefined;
  if (productionId && isObjectId(productionId)) return { productionId };
  return contributionId && isObjectId(contributionId) ? { contributionId } : undefined;
};
/**
 * Gives "productionId:" or "contributionId:" followed by the id, so the same id under both names
 * makes two entries. A normalized target has one property, so its key does not depend on order.
 */
const keyOf = (target: RoomTarget): string => Object.entries(target).flat().join(':');

/**
 * A reply without a proper ticket id is dropped as a whole. Overlong texts are merely cut, to 40
 * and 80 characters.
 */
export const readTicketReply = (given: unknown): TicketReply | undefined => {
  const [ticketId = '', reference = '', authorName = ''] = ['ticketId', 'reference', 'authorName'].map((name) =>
    textOf(fieldsOf(given)[name]).trim(),
  );
  if (!/^[A-Za-z0-9]{1,64}$/.test(ticketId)) return undefined;
  return { ticketId, reference: reference.slice(0, 40), authorName: authorName.slice(0, 80) };
};

type Followed = {
  target: RoomTarget;
  isJoined: boolean;
  /** This connection tells the service that the host is there. */
  hasPresence: boolean;
  /** The service has refused it. It is joined again only when the page asks. */
  isRefused: boolean;
  /**
   * The ids that a "changed" event is compared with. They come from the service's answer to the
   * join.
   */
  roomIds: readonly string[];
  /** The last state that the page was told. */
  told: { vero: boolean; presence: boolean };
};

type Given = {
  /** The address of the user API; empty when there is none. */
  address: string;
  /** Identifies the device of the account to the service. */
  client: string;
  tell: {
    live: (notice: RoomLiveness) => void;
    changed: (notice: RoomChange) => void;
    account: (notice: AccountNotice) => void;
    ticketReply: (reply: TicketReply) => void;
  };
  connect?: typeof io;
};

/**
 * Keeps one connection for the signed-in account, over which the service reports changes. Nothing depends on it: while
 * it is down, pages poll instead.
 */
export const createUserEvents = ({ address, client, tell, connect = io }: Given) => {
  const followed = new Map<string, Followed>();
  let followsAccount = false;
  let socket: Socket | undefined;
  let token = '';
  // `open` does not try this token. It is cleared by a different token, or by a room request while
  // there is no connection.
  let refusedToken = '';
  let isConnected = false;
  // Stays as it is during an automatic reconnect. The service's "stream" event sets it, and
  // `close` resets it.
  let isStreamOpen = false;
  let knowsThisComputer = false;
  let isAccountLive = false;
  // Measured with `performance.now()`, so a change of the computer's clock cannot look like
  // silence.
  let heardAt = 0;
  let watchdog: ReturnType<typeof setInterval> | undefined;

  const isLive = ({ isJoined }: Followed) => isConnected && isStreamOpen && isJoined;

  // Compares the present state with what the page was last told, so it can be called after any
  // change and stays quiet if nothing differs. A room that goes live gets two notices: its
  // liveness, then a change of kind "all", which makes the page read it again.
  const tellLiveness = () => {
    for (const one of followed.values()) {
      const vero = isLive(one);
      const presence = vero && one.hasPresence;
      const { told, target } = one;
      if (vero === told.vero && presence === told.presence) continue;
      one.told = { vero, presence };
      tell.live({ ...target, vero, presence });
      // Changes during the interruption were reported to nobody.
      if (vero && !told.vero) tell.changed({ ...target, kind: 'all' });
    }
    const isAccountNowLive = followsAccount && isConnected && isStreamOpen && knowsThisComputer;
    if (isAccountNowLive === isAccountLive) return;
    isAccountLive = isAccountNowLive;
    tell.account({ vero: isAccountLive });
    if (isAccountLive) tell.account({ kind: 'all' });
  };

  // Asks the service for one room. Without a connection it does nothing, because the "connect"
  // handler joins the followed rooms later.
  const join = async (key: string, one: Followed) => {
    const asked = socket;
    if (!asked?.connected) return;
    const answer = fieldsOf(await asked.emitWithAck('join', one.target).catch(() => undefined));
    // While the answer was on its way, the connection may have been replaced or lost, or the room
    // unsubscribed and subscribed anew. An old answer must not mark the new entry as joined.
    if (asked !== socket || !isConnected || followed.get(key) !== one) return;
    one.isJoined = Boolean(answer.ok);
    one.isRefused = !one.isJoined;
    one.hasPresence = answer.presence === true;
    // Cuts the two-character prefix: "p:abc" becomes "abc". If the service names no rooms, the
    // target's own id is used.
    const rooms = Array.isArray(answer.rooms) ? answer.rooms.map((room) => textOf(room).slice(2)) : [];
    one.roomIds = rooms.length > 0 ? rooms : Object.values(one.target);
    tellLiveness();
  };

  const routeChange = (given: unknown) => {
    const { kind: givenKind, id } = fieldsOf(given);
    const kind = String(givenKind ?? '');
    if (!kind) return;
    if (kind === ACCOUNT_DELETED) {
      if (followsAccount) tell.account({ kind });
      return;
    }
    // An event without a text id concerns each live room. One with an id concerns the rooms whose
    // `roomIds` contain it.
    const hearing = [...followed.values()].filter(
      (one) => isLive(one) && (typeof id !== 'string' || one.roomIds.includes(id)),
    );
    // A change that no followed room hears falls to the account. If a room hears "people", the
    // account is not told; it is told of "devices" in both cases.
    const isForAccount = isAccountLive && (ACCOUNT_KINDS.includes(kind) || hearing.length === 0);
    const heardOn = socket;
    // The receivers are chosen before the delay and checked again after it, since up to 150 ms
    // later a room may be gone or the connection replaced.
    setTimeout(() => {
      if (socket !== heardOn) return;
      for (const one of hearing)
        if (isLive(one) && followed.get(keyOf(one.target)) === one) tell.changed({ ...one.target, kind });
      if (isForAccount && isAccountLive) tell.account({ kind });
    }, Math.random() * JITTER_MS);
  };

  // Joins belong to a connection, so each room has to be joined again. `isRefused` is kept, so a
  // reconnect does not ask for refused rooms again.
  const lose = () => {
    isConnected = false;
    knowsThisComputer = false;
    for (const one of followed.values()) one.isJoined = false;
  };

  const close = () => {
    const closing = socket;
    clearInterval(watchdog);
    // Cleared before `disconnect()`, so that `hear` ignores the events that the closing socket
    // still sends.
    socket = undefined;
    isStreamOpen = false;
    lose();
    tellLiveness();
    closing?.disconnect();
  };

  const open = () => {
    const isWanted = followsAccount || followed.size > 0;
    // Does nothing if a connection exists, nobody wants one, or the token or address is missing.
    // This lets callers use it without checking first.
    if (socket || !isWanted || !token || !address || token === refusedToken) return;
    heardAt = performance.now();
    // Trailing slashes are removed, so "/rooms" follows exactly one. `forceNew` keeps the library
    // from sharing an earlier connection to the same address, which would carry the old token.
    const opened = connect(`${address.replace(/\/+$/, '')}/rooms`, {
      transports: ['websocket'],
      auth: { token, client },
      forceNew: true,
      reconnectionDelay: 1000,
      reconnectionDelayMax: 30_000,
      randomizationFactor: 0.5,
      timeout: 10_000,
    });
    socket = opened;
    const hear = (event: string, listener: (given: unknown) => void) =>
      opened.on(event, (given: unknown) => {
        // Events of a socket that has been replaced are dropped here, so the listeners need no
        // such check.
        if (socket === opened) listener(given);
      });
    const hearAsLife = (event: string, listener: (given: unknown) => void) =>
      hear(event, (given) => {
        // Only events registered this way count as a sign of life. "changed" and "ticket-reply" do
        // not move the time.
        heardAt = performance.now();
        listener(given);
        tellLiveness();
      });

    hearAsLife('connect', () => {
      isConnected = true;
      for (const [key, one] of followed) if (!one.isRefused) void join(key, one);
    });
    hearAsLife('stream', (given) => {
      isStreamOpen = Boolean(fieldsOf(given).open);
    });
    hearAsLife('presence', (given) => {
      knowsThisComputer = Boolean(fieldsOf(given).ownDevice);
    });
    hear('changed', routeChange);
    hear('ticket-reply', (given) => {
      const reply = readTicketReply(given);
      if (followsAccount && reply) tell.ticketReply(reply);
    });
    /** The client library reconnects by itself, except after a refusal by the service. */
    const comeBack = () => {
      const again = () => socket === opened && !opened.connected && opened.connect();
      // Waits 5 to 10 s, so that Studios sent away together do not all return together. `unref`
      // lets the process end meanwhile.
      setTimeout(again, SENT_AWAY_RETRY_MS * (1 + Math.random())).unref?.();
    };
    hear('disconnect', (reason) => {
      lose();
      tellLiveness();
      if (reason === 'io server disconnect') comeBack();
    });
    hear('connect_error', (error) => {
      if (FINAL_REFUSALS.includes((error as Error).message)) {
        // Noted before closing, so that a later `open` with this token stays without effect until
        // the page asks again.
        refusedToken = token;
        close();
      } else if (!opened.active) comeBack();
    });

    watchdog = setInterval(() => {
      // While the connection is down, the library's own reconnecting is at work, and the watchdog
      // must not interfere.
      if (!isConnected || !isStreamOpen || performance.now() - heardAt <= SILENCE_MS) return;
      // `open` returns at once while a socket is set, so closing has to come first. Closing also
      // stops this interval, and opening starts a new one.
      close();
      open();
    }, SILENCE_CHECK_MS);
    // In a browser, a timer is a number, and does not keep anything running.
    watchdog.unref?.();
  };

  const closeUnlessWanted = () => {
    if (!followsAccount && followed.size === 0) close();
  };
  /** Takes a renewed token, or the token of another account. */
  const takeToken = (given: string) => {
    if (!given || given === token) return;
    token = given;
    refusedToken = '';
    // Only closes. The followed rooms stay, and the caller must call `open` to join them with the
    // new token.
    if (socket) close();
  };

  return {
    subscribe: (given: string, request: unknown): Result<{ vero: boolean }> => {
      const target = normalizeTarget(request);
      if (!target) return NO_TARGET;
      if (!given) return signedOut;
      if (!address) return NO_SERVER;
      takeToken(given);
      const key = keyOf(target);
      const known = followed.get(key);
      // A known entry is reused, because `join` and `routeChange` recognize entries by identity,
      // and `told` must stay what the page last heard.
      const one = known ?? {
        target,
        isJoined: false,
        hasPresence: false,
        isRefused: false,
        roomIds: [],
        told: { vero: false, presence: false },
      };
      followed.set(key, one);
      if (!known || known.isRefused) {
        one.isRefused = false;
        void join(key, one);
      }
      // A new request is worth another attempt.
      if (!socket) refusedToken = '';
      open();
      // A new room is not live yet, so the answer is false and a liveness notice follows.
      return { ok: true, vero: one.told.vero };
    },
    unsubscribe: (request: unknown): Result => {
      const target = normalizeTarget(request);
      if (!target) return NO_TARGET;
      const one = followed.get(keyOf(target));
      if (one) {
        // Removed before the check in `closeUnlessWanted`, so that the last room to leave also
        // closes the connection.
        followed.delete(keyOf(target));
        if (socket?.connected) socket.emit('leave', target);
        if (one.told.vero) tell.live({ ...target, vero: false, presence: false });
        closeUnlessWanted();
      }
      return { ok: true };
    },
    subscribeAccount: (given: string): Result<{ vero: boolean }> => {
      if (!given) return signedOut;
      if (!address) return NO_SERVER;
      // Set before `open`, which would otherwise find that nobody wants a connection.
      followsAccount = true;
      takeToken(given);
      open();
      // On a connection that is already up, no further event may come, so the account's state is
      // worked out now.
      tellLiveness();
      return { ok: true, vero: isAccountLive };
    },
    unsubscribeAccount: (): Result => {
      followsAccount = false;
      tellLiveness();
      closeUnlessWanted();
      return { ok: true };
    },
    /** The page or the account that subscribed is gone. */
    closeAll: (): void => {
      // Cleared before closing, so rooms get no last notice. An account that was live is still
      // told that it no longer is.
      followed.clear();
      followsAccount = false;
      close();
    },
  };
};
