import type { Broadcasts } from '../mediaApi/broadcasts';
import type { Hosts } from './hosts';
import type { Production } from './records';
import { isRoomOpen, type Webinars } from './webinars';

/** `isBroadcast`: its guests take part in its broadcast, and not only in a recording. */
type Lead = { signInId?: string; isBroadcast: boolean };

type Given = { hosts: Hosts; webinars: Pick<Webinars, 'handOver'>; findLive: Broadcasts['findLive'] };

/**
 * Of the Studios that have a production open, one leads: it tells guests where they are seen, and sends them its show.
 */
export const createLeads = ({ hosts, webinars, findLive }: Given) => {
  const leads = new Map<string, Lead>();

  /** While the Studio that opened a webinar is away, another one can lead it, and keeps it after a minute. */
  const findInRoom = (production: Production): string => {
    const { openedBy = '' } = production.webinar ?? {};
    if (hosts.isHere(production, openedBy)) return openedBy;
    const next = hosts.here(production).find((signInId) => hosts.hasStage(production, signInId));
    if (next && hosts.isGone(production, openedBy)) webinars.handOver(production, next);
    return next ?? openedBy;
  };
  const findInShow = (production: Production): Lead => {
    const before = leads.get(production.id);
    const withGuests = hosts.withGuests(production);
    const own = withGuests.find((signInId) => signInId === before?.signInId);
    const live = findLive(production.accountId)?.signInId;
    const wasBroadcast = own !== undefined && before?.isBroadcast === true;
    // A recording keeps its guests. A broadcast that has broken off loses them to the Studio that carries it on.
    const onAir = own && !wasBroadcast && hosts.isRecording(production, own) ? own : live;
    if (onAir) hosts.takeIn(production, onAir);
    const signInId = onAir ?? own ?? withGuests[0] ?? hosts.here(production)[0];
    return { signInId, isBroadcast: signInId === live || (signInId === own && wasBroadcast) };
  };

  /** The sign-in of the Studio that leads. */
  return (production: Production): string | undefined => {
    const lead = isRoomOpen(production)
      ? { signInId: findInRoom(production), isBroadcast: false }
      : findInShow(production);
    if (lead.signInId) leads.set(production.id, lead);
    return lead.signInId;
  };
};
