import type { Readable } from '../../store';
import { hasEnded, isAttendee } from '../remote';
import type { StudioState } from '../runtime';

/** A message that only the host and their guests can read. */
export type GuestMessage = { id: string; body: string; sender: { name: string; role: 'owner' | 'contributor' } };

/** What the chat needs from the production and its guests. */
export type GuestRoom = {
  /** Empty while none is open. */
  productionId: () => string;
  /** The room that the operator reads and writes: their own, or that of a host. The oldest message comes first. */
  backstage: Readable<{ roomId: string; messages: readonly GuestMessage[] }>;
  actions: { sendBackstageMessage: (text: string) => Promise<unknown> };
};

/** Whether there is a guest who could read a backstage message. */
export const hasContributors = ({ relays }: Pick<StudioState, 'relays'>): boolean =>
  relays.some(
    (relay) =>
      relay.sourceType === 'mobile-device' &&
      Boolean(relay.contributionId) &&
      !isAttendee(relay) &&
      relay.admissionStatus !== 'declined' &&
      !hasEnded(relay),
  );
