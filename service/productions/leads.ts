import type { Broadcasts } from '../mediaApi/broadcasts';
import type { Hosts } from './hosts';
import type { Production } from './records';
import { isRoomOpen, type Webinars } from './webinars';

type Given = { hosts: Hosts; webinars: Pick<Webinars, 'handOver'>; findLive: Broadcasts['findLive'] };

/**
 * Of the Studios that have a production open, one leads: it tells guests where they are seen, and sends them its show.
 */
export const createLeads = ({ hosts, webinars, findLive }: Given) => {
  const leads = new Map<string, string>();

  /** While the Studio that opened a webinar is away, another one can lead it, and keeps it after a minute. */
  const findInRoom = (production: Production): string => {
    const { openedBy = '' } = production.webinar ?? {};
    if (hosts.isHere(production, openedBy)) return openedBy;
    const next = hosts.here(production).find((signInId) => hosts.hasStage(production, signInId));
    if (next && hosts.isGone(production, openedBy)) webinars.handOver(production, next);
    return next ?? openedBy;
  };
  const findInShow = (production: Production): string | undefined => {
    const withGuests = hosts.withGuests(production);
    const own = withGuests.find((signInId) => signInId === leads.get(production.id));
    const onAir = own && hosts.isRecording(production, own) ? own : findLive(production.accountId)?.signInId;
    if (onAir) hosts.takeIn(production, onAir);
    return onAir ?? own ?? withGuests[0] ?? hosts.here(production)[0];
  };

  /** The sign-in of the Studio that leads. */
  return (production: Production): string | undefined => {
    const lead = isRoomOpen(production) ? findInRoom(production) : findInShow(production);
    if (lead) leads.set(production.id, lead);
    return lead;
  };
};
