import type { Broadcasts } from '../mediaApi/broadcasts';
import type { Rooms } from '../realtime/rooms';
import type { Production } from './records';

/** A Studio whose network stumbles keeps the lead. */
const KEPT_MS = 10_000;
/** Without any Studio of its host a show is over for its guests. */
const GONE_AFTER_MS = 60_000;

type Given = { rooms: Pick<Rooms, 'holds'>; findLive: Broadcasts['findLive'] };
type Lead = { signInId: string; heardAt: number };

/**
 * An account may have several Studios open, and one production. Only one of them tells guests where they are seen and
 * sends them the show: the one on air, else the first that has asked for the guests.
 */
export const createLeads = ({ rooms, findLive }: Given) => {
  const leads = new Map<string, Lead>();
  // After a restart every host has the time to come back.
  const startedAt = performance.now();
  const heardAt = new Map<string, number>();

  const find = ({ id, accountId }: Production): string | undefined => {
    const now = performance.now();
    const onAir = findLive(accountId)?.signInId;
    const lead = onAir ? { signInId: onAir, heardAt: now } : leads.get(id);
    if (lead && rooms.holds({ productionId: id }, lead.signInId)) lead.heardAt = now;
    if (lead) heardAt.set(id, lead.heardAt);
    if (lead && now - lead.heardAt < KEPT_MS) leads.set(id, lead);
    else leads.delete(id);
    return leads.get(id)?.signInId;
  };

  return {
    find,
    /** A Studio has asked for something of its production. */
    isLeading: (production: Production, signInId: string): boolean => {
      const isLeading = (find(production) ?? signInId) === signInId;
      if (isLeading) leads.set(production.id, { signInId, heardAt: performance.now() });
      heardAt.set(production.id, performance.now());
      return isLeading;
    },
    isHostGone: (production: Production): boolean => {
      find(production);
      return performance.now() - (heardAt.get(production.id) ?? startedAt) > GONE_AFTER_MS;
    },
  };
};
