import type { Readable } from '../../store';
import { hasEnded } from '../remote';
import type { StudioState } from '../runtime';

/** A message that only the production's own people read. */
export type GuestMessage = { id: string; body: string; sender: { name: string; role: 'owner' | 'contributor' } };

/** As much as the chat needs of the production and its guests. */
export type GuestRoom = {
  /** Empty while none is open. */
  productionId: () => string;
  /** The oldest first. */
  backstage: Readable<{ messages: readonly GuestMessage[] }>;
  actions: { sendBackstageMessage: (text: string) => Promise<unknown> };
};

/** Whether somebody is there who could read it. */
export const hasContributors = ({ relays }: Pick<StudioState, 'relays'>): boolean =>
  relays.some(
    (relay) =>
      relay.sourceType === 'mobile-device' &&
      Boolean(relay.contributionId) &&
      relay.admissionStatus !== 'declined' &&
      !hasEnded(relay),
  );
