/*
 * Watches the relays of a "varbinar" session and writes a line for each new combination of person,
 * admission, role, device and stage. The returned function comes from watch and ends this.
 */
import { type Store, watch } from '../../../store';
import type { StudioState } from '../../runtime';

/** Logs when people came in and with which role, for questions after the webinar. */
export const logPeople = (store: Store<StudioState>, addLog: (line: string) => void): (() => void) => {
  // Entries are never removed, so somebody who goes from speaker to attendee and back is not
  // logged a third time.
  const told = new Set<string>();
  return watch(
    store,
    ({ relays }) => relays,
    (relays) => {
      if (store.getState().system !== 'varbinar') return;
      for (const { id, contributionId, guestName, name, stage, ...relay } of relays) {
        const { admissionStatus = '-', ownerDevice = false } = relay;
        const part = `admission=${admissionStatus} role=${relay.webinarRole || '-'} ownDevice=${ownerDevice} stage=${stage || '-'}`;
        if (!contributionId || told.has(id + part)) continue;
        told.add(id + part);
        addLog(`[webinar] ${guestName || name}: ${part}`);
      }
    },
  );
};
