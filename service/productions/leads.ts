import type { Broadcasts } from '../mediaApi/broadcasts';
import type { Rooms } from '../realtime/rooms';
import type { Production } from './records';
import { isRoomOpen } from './webinars';

/** A Studio keeps the lead during a short network failure. */
const KEPT_MS = 10_000;
/** After this time without any Studio of its host, a show is over for its guests. */
const GONE_AFTER_MS = 60_000;
/** A webinar waits longer, because its host may have to restart a computer. */
const ROOM_WAITS_MS = 10 * 60_000;

type Given = { rooms: Pick<Rooms, 'holds'>; findLive: Broadcasts['findLive'] };
type Lead = { signInId: string; heardAt: number };

/**
 * An account may have several Studios open on one production. Only one of them leads: it tells guests where they are
 * seen, and sends them the show. That is the Studio on air, else the first that has asked for the guests. A webinar is
 * led by the Studio that opened its doors, even if the account goes on air elsewhere. Another Studio leads it only
 * while that one is away.
 */
export const createLeads = ({ rooms, findLive }: Given) => {
  const leads = new Map<string, Lead>();
  // After a restart, every host gets the full time to come back.
  const startedAt = performance.now();
  /** When a Studio that can hold the show was last heard from. */
  const heardAt = new Map<string, number>();

  const hasOpened = (production: Production, signInId: string): boolean =>
    isRoomOpen(production) && production.webinar?.openedBy === signInId;
  const findFirst = (production: Production): string | undefined => {
    if (!isRoomOpen(production)) return findLive(production.accountId)?.signInId;
    const { openedBy = '' } = production.webinar ?? {};
    return rooms.holds({ productionId: production.id }, openedBy) ? openedBy : undefined;
  };

  const find = (production: Production): string | undefined => {
    const { id } = production;
    const now = performance.now();
    const first = findFirst(production);
    const lead = first ? { signInId: first, heardAt: now } : leads.get(id);
    if (lead && rooms.holds({ productionId: id }, lead.signInId)) lead.heardAt = now;
    // A Studio that has the production open beside its own show cannot hold a webinar.
    if (lead && (first || !isRoomOpen(production))) heardAt.set(id, lead.heardAt);
    if (lead && now - lead.heardAt < KEPT_MS) leads.set(id, lead);
    else leads.delete(id);
    return leads.get(id)?.signInId;
  };

  return {
    find,
    /** Called when a Studio asks for something of its production. `hasStage`: a webinar is on its canvas. */
    isLeading: (production: Production, signInId: string, hasStage = false): boolean => {
      const isOpener = hasOpened(production, signInId);
      const isLeading = isOpener || (find(production) ?? signInId) === signInId;
      if (isLeading) leads.set(production.id, { signInId, heardAt: performance.now() });
      if (isOpener || hasStage || !isRoomOpen(production)) heardAt.set(production.id, performance.now());
      return isLeading;
    },
    /** How long the show has been over without its host; 0 while they are there, or may still come back. */
    hostGoneForMs: (production: Production): number => {
      find(production);
      const waitsMs = isRoomOpen(production) ? ROOM_WAITS_MS : GONE_AFTER_MS;
      return Math.max(0, performance.now() - (heardAt.get(production.id) ?? startedAt) - waitsMs);
    },
  };
};
