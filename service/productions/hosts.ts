import type { Rooms } from '../realtime/rooms';
import type { Contribution, Invite, Production } from './records';
import type { Store } from './store';
import { isRoomOpen } from './webinars';

/** A Studio counts as there during a short network failure. */
const SILENT_AFTER_MS = 10_000;
/** After this time, another Studio may take over what it has. */
const GONE_AFTER_MS = 60_000;

/** What a Studio says about itself when it asks for its guests. */
export type HostSign = { /** A webinar is on its canvas. */ hasStage?: boolean; isRecording?: boolean };
type Host = HostSign & { heardAt: number };

type Given = { store: Store; rooms: Pick<Rooms, 'holds'> };

/** An account may have several Studios open on one production. Knows which of them are there, and whose guests are whose. */
export const createHosts = ({ store, rooms }: Given) => {
  const startedAt = performance.now();
  const startedOn = Date.now();
  /** By production and sign-in, in the order in which they were opened. */
  const hosts = new Map<string, Map<string, Host>>();
  const hostsOf = ({ id }: Production): Map<string, Host> => {
    const known = hosts.get(id) ?? new Map<string, Host>();
    hosts.set(id, known);
    return known;
  };

  const awayForMs = (production: Production, signInId: string): number => {
    const now = performance.now();
    const host = hostsOf(production).get(signInId);
    const isFollowing = rooms.holds({ productionId: production.id }, signInId);
    if (host && isFollowing) host.heardAt = now;
    // After a restart, everybody gets the full time to come back.
    return isFollowing ? 0 : now - (host?.heardAt ?? startedAt);
  };
  const isHere = (production: Production, signInId: string): boolean =>
    awayForMs(production, signInId) < SILENT_AFTER_MS;
  /** Says whether others may take over what the Studio has. */
  const isGone = (production: Production, signInId: string): boolean =>
    awayForMs(production, signInId) >= GONE_AFTER_MS;

  /** The Studio that holds the webinar for which an invite was made; `undefined` while its room is closed. */
  const holderOf = (invite: Invite | undefined, { webinar }: Production): string | undefined =>
    invite?.webinarRole && webinar?.openedBy;
  const ownerOf = (invite: Invite, production: Production): string =>
    holderOf(invite, production) ?? invite.signInId ?? '';
  /** Before they are let in, guests belong to the Studio that has made their link. */
  const hostOf = ({ inviteId, hostedBy, admissionStatus }: Contribution, production: Production): string => {
    const invite = store.find('invites', inviteId);
    const host = admissionStatus === 'approved' ? hostedBy : undefined;
    return holderOf(invite, production) ?? host ?? invite?.signInId ?? '';
  };
  const inside = ({ id }: Production): Contribution[] =>
    store.all('contributions').filter(({ productionId, endReason }) => productionId === id && !endReason);

  return {
    hear: (production: Production, signInId: string, sign: HostSign = {}): void => {
      const known = hostsOf(production);
      const before = known.get(signInId);
      // One that comes back after a while is the last again.
      if (!isHere(production, signInId)) known.delete(signInId);
      known.set(signInId, { ...before, ...sign, heardAt: performance.now() });
    },
    isHere,
    isGone,
    ownerOf,
    hostOf,
    /** The Studios that are there at this moment, the first one first. */
    here: (production: Production): string[] =>
      [...hostsOf(production).keys()].filter((signInId) => isHere(production, signInId)),
    /** The other Studios that are there or may still come back. */
    others: (production: Production, than: string): string[] =>
      [...hostsOf(production).keys()].filter((signInId) => signInId !== than && !isGone(production, signInId)),
    hasStage: (production: Production, signInId: string): boolean =>
      hostsOf(production).get(signInId)?.hasStage === true,
    isRecording: (production: Production, signInId: string): boolean =>
      hostsOf(production).get(signInId)?.isRecording === true,
    /** The Studios whose guests are inside. While nobody is, those whose guests wait at the door. */
    withGuests: (production: Production): string[] => {
      const guests = inside(production);
      const admitted = guests.filter(({ admissionStatus }) => admissionStatus === 'approved');
      const owners = (admitted.length > 0 ? admitted : guests).map((guest) => hostOf(guest, production));
      return [...new Set(owners)].filter((signInId) => signInId && !isGone(production, signInId));
    },
    /** Everybody who is inside takes part in this Studio's show from now on. */
    takeIn: (production: Production, signInId: string): void => {
      for (const guest of inside(production))
        if (guest.admissionStatus === 'approved' && hostOf(guest, production) !== signInId)
          store.put('contributions', { ...guest, hostedBy: signInId });
    },
    /** How long the production has been without a Studio that can hold its show. */
    goneForMs: (production: Production): number => {
      const { openedBy = '', openedAt, hostSeenAt = openedAt } = production.webinar ?? {};
      const isAble = ([signInId, { hasStage }]: [string, Host]) =>
        !isRoomOpen(production) || hasStage || signInId === openedBy;
      const able = [...hostsOf(production)].filter(isAble).map(([signInId]) => awayForMs(production, signInId));
      // The service may have been off for a night.
      const beforeStart = isRoomOpen(production) && hostSeenAt ? startedOn - Date.parse(hostSeenAt) : 0;
      return Math.min(...able, performance.now() - startedAt + beforeStart);
    },
  };
};
export type Hosts = ReturnType<typeof createHosts>;
