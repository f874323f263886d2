/*
 * Tells connected programs about changes through Socket.IO rooms. A socket whose token is accepted
 * joins one room for its account and one for its sign-in. It can then ask for the room of a
 * production or a contribution, which a doorkeeper must grant. `tellAccount` and `tellRoom` send
 * to these rooms, and the end of a sign-in disconnects its sockets. Before `open`, sending does
 * nothing and `holds` returns false.
 */
import type { Namespace, Server, Socket } from 'socket.io';
import type { SignIns } from '../accounts/signIns';
import { asFields, asText } from '../http/fields';

const STREAM_EVERY_MS = 30_000;
const OWN_STUDIOS = ['studio_desktop', 'studio_web'];
const ID = /^[0-9a-f]{24}$/i;

export type RoomTarget = { productionId: string } | { contributionId: string };
export type Admission = { presence: boolean };
/** Says whether an account may follow a target. The resource that owns the target provides it. */
export type Doorkeeper = (accountId: string, target: RoomTarget) => Admission | undefined;

/**
 * A target has exactly one id. Two ids, none, or one that is not 24 hexadecimal digits give
 * undefined, which `join` and `leave` answer with `ok: false`.
 */
export const readTarget = (given: unknown): RoomTarget | undefined => {
  const [productionId, contributionId] = [asFields(given).productionId, asFields(given).contributionId].map(asText);
  if (productionId && contributionId) return undefined;
  if (productionId && ID.test(productionId)) return { productionId };
  return contributionId && ID.test(contributionId) ? { contributionId } : undefined;
};

/**
 * The prefix keeps a production and a contribution apart even if their ids are equal.
 */
export const roomOf = (target: RoomTarget): string =>
  'productionId' in target ? `p:${target.productionId}` : `c:${target.contributionId}`;

/** The `/rooms` namespace: tells an account about changes, so that nobody has to poll. */
export const createRooms = (signIns: SignIns) => {
  const doorkeepers = new Set<Doorkeeper>();
  let namespace: Namespace | undefined;

  // Asks the doorkeepers in the order in which they were added. The first admission wins, and its
  // `presence` goes into the answer to `join`.
  const admit = (accountId: string, target: RoomTarget): Admission | undefined => {
    for (const doorkeeper of doorkeepers) {
      const admission = doorkeeper(accountId, target);
      if (admission) return admission;
    }
    return undefined;
  };

  const welcome = (socket: Socket) => {
    const { accountId } = socket.data;
    socket.on('join', (given, acknowledge) => {
      const target = readTarget(given);
      const admission = target && admit(accountId, target);
      if (target && admission) socket.join(roomOf(target));
      const answer = target && admission ? { ok: true, ...admission, rooms: [roomOf(target)] } : { ok: false };
      // The client decides whether to pass a callback, so calling it unchecked would throw when
      // there is none.
      if (typeof acknowledge === 'function') acknowledge(answer);
    });
    socket.on('leave', (given, acknowledge) => {
      const target = readTarget(given);
      // Leaving needs no admission: for a socket that is not in the room, it changes nothing.
      if (target) socket.leave(roomOf(target));
      if (typeof acknowledge === 'function') acknowledge({ ok: target !== undefined });
    });
    socket.emit('stream', { open: true });
    socket.emit('presence', { ownDevice: OWN_STUDIOS.includes(socket.handshake.auth.client) });
  };

  // With `true`, the underlying connection is closed too, not just this namespace.
  signIns.onEnded((signInId) => namespace?.in(`sign-in:${signInId}`).disconnectSockets(true));

  const clock = setInterval(() => namespace?.emit('stream', { open: true }), STREAM_EVERY_MS);
  // The timer alone must not keep the process running.
  clock.unref();

  return {
    open: (server: Server): void => {
      namespace = server.of('/rooms');
      namespace.use((socket, next) => {
        const signedIn = signIns.findSignedIn(asText(socket.handshake.auth.token));
        if (!signedIn) return next(new Error('Unauthorized'));
        socket.data.accountId = signedIn.account.id;
        socket.join([`account:${signedIn.account.id}`, `sign-in:${signedIn.signIn.id}`]);
        next();
      });
      namespace.on('connection', welcome);
    },
    /** Lets the owner of some rooms decide who may join them. Until then, nobody may. */
    addDoorkeeper: (doorkeeper: Doorkeeper): void => {
      doorkeepers.add(doorkeeper);
    },
    tellAccount: (accountId: string, event: string, payload: unknown): void => {
      namespace?.in(`account:${accountId}`).emit(event, payload);
    },
    tellRoom: (target: RoomTarget, kind: string): void => {
      // A target has a single property, so its first value is the id of either kind.
      const [id] = Object.values(target);
      namespace?.in(roomOf(target)).emit('changed', { kind, id });
    },
    /** Says whether a program with this sign-in follows the target. */
    holds: (target: RoomTarget, signInId: string): boolean => {
      const rooms = namespace?.adapter.rooms;
      const followers = rooms?.get(roomOf(target));
      // Both sets hold socket ids, so one shared id is enough. If the sign-in has sockets a and b,
      // and the room has b and c, the answer is true because of b.
      return [...(rooms?.get(`sign-in:${signInId}`) ?? [])].some((socketId) => followers?.has(socketId));
    },
    dispose: () => clearInterval(clock),
  };
};
export type Rooms = ReturnType<typeof createRooms>;
