import type { CreatedInvite, ListedInvite, ProductionRecord } from '../../../bridge/production';
import type { InviteLinks } from '../remote';
import type { StatePart } from '../runtime';

/** The link that the operator shares, with all that the service said of it when it was made. */
export type RemoteInvite = (ListedInvite | CreatedInvite) & InviteLinks;

export type GuestsState = {
  /** The Studio's own. One that has ended stays until the next is open. */
  remoteProduction: ProductionRecord | null;
  remoteInvite: RemoteInvite | null;
};

declare module '../runtime/state' {
  interface StudioState extends GuestsState {}
}

export const guestsPart: StatePart<GuestsState> = {
  initial: () => ({ remoteProduction: null, remoteInvite: null }),
};

/** Of answers that took their time: the production may have ended since, and the next one begun. */
export const isOpenProduction = (state: GuestsState, productionId: string): boolean =>
  isProductionOpen(state) && state.remoteProduction?.id === productionId;

export const isProductionOpen = ({ remoteProduction }: GuestsState): boolean =>
  Boolean(remoteProduction?.id) && remoteProduction?.status !== 'ended';
