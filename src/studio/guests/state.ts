import type { CreatedInvite, ListedInvite, ProductionRecord } from '../../../bridge/production';
import type { InviteLinks } from '../remote';
import { entriesLike, type StatePart } from '../runtime';

/** The link that the operator shares, with all that the service said of it when it was made. */
export type RemoteInvite = (ListedInvite | CreatedInvite) & InviteLinks;

export type GuestsState = {
  /** The Studio's own. One that has ended stays until the next is open. */
  remoteProduction: ProductionRecord | null;
  remoteInvite: RemoteInvite | null;
  /** Those that the operator has given to guests, by relay. */
  guestNames: Readonly<Record<string, string>>;
};

declare module '../runtime/state' {
  interface StudioState extends GuestsState {}
}

export const guestsPart: StatePart<GuestsState, 'guestNames'> = {
  initial: () => ({ remoteProduction: null, remoteInvite: null, guestNames: {} }),
  saved: ['guestNames'],
  restore: ({ guestNames }) => ({ guestNames: entriesLike('', guestNames) }),
};

/** Of answers that took their time: the production may have ended since, and the next one begun. */
export const isOpenProduction = (state: GuestsState, productionId: string): boolean =>
  isProductionOpen(state) && state.remoteProduction?.id === productionId;

/** Of several Studios that have it open, one tells guests where they are seen, and sends them the show. */
export const leadsProduction = ({ remoteProduction }: GuestsState): boolean => remoteProduction?.isLeading !== false;

export const isProductionOpen = ({ remoteProduction }: GuestsState): boolean =>
  Boolean(remoteProduction?.id) && remoteProduction?.status !== 'ended';
