import type { CreatedInvite, ListedInvite, PicturePublish, ProductionRecord } from '../../../bridge/guests/production';
import type { InviteLinks } from '../remote';
import { entriesLike, type StatePart, type StudioState } from '../runtime';

/** The link that the operator shares, with all that the service said of it when it was made. */
export type RemoteInvite = (ListedInvite | CreatedInvite) & InviteLinks;

export type GuestsState = {
  /** The Studio's own. One that has ended stays until the next is open. */
  remoteProduction: ProductionRecord | null;
  remoteInvite: RemoteInvite | null;
  /** Where the audience of an open webinar gets the show from, whoever is on stage. */
  audiencePicture: PicturePublish | null;
  /** The service has told who is there. Before that, nobody is known to have gone. */
  isGuestListRead: boolean;
  /** Those that the operator has given to guests, by relay. */
  guestNames: Readonly<Record<string, string>>;
};

declare module '../runtime/state' {
  interface StudioState extends GuestsState {}
}

export const guestsPart: StatePart<GuestsState, 'guestNames'> = {
  initial: () => ({
    remoteProduction: null,
    remoteInvite: null,
    audiencePicture: null,
    isGuestListRead: false,
    guestNames: {},
  }),
  saved: ['guestNames'],
  restore: ({ guestNames }) => ({ guestNames: entriesLike('', guestNames) }),
};

/** Of answers that took their time: the production may have ended since, and the next one begun. */
export const isOpenProduction = (state: GuestsState, productionId: string): boolean =>
  isProductionOpen(state) && state.remoteProduction?.id === productionId;

/**
 * Of several Studios that have it open, one tells guests where they are seen, and sends them the show. The people of an open
 * webinar get it from one that has the webinar on its canvas, or from nobody.
 */
export const leadsProduction = (state: GuestsState & Pick<StudioState, 'system'>): boolean =>
  state.remoteProduction?.isLeading !== false && (state.system === 'varbinar' || !isWebinarOpen(state));

export const isProductionOpen = ({ remoteProduction }: GuestsState): boolean =>
  Boolean(remoteProduction?.id) && remoteProduction?.status !== 'ended';

/** An answer may come without the room, which is open all the same. */
export const withRoomKept = ({ remoteProduction }: Pick<GuestsState, 'remoteProduction'>, next: ProductionRecord) =>
  next.webinar || next.id !== remoteProduction?.id || !remoteProduction.webinar
    ? next
    : { ...next, webinar: remoteProduction.webinar };

export const isWebinarOpen = (state: Pick<GuestsState, 'remoteProduction'>): boolean => {
  const { status, webinar } = state.remoteProduction ?? {};
  return status !== 'ended' && webinar?.enabled === true && webinar.state === 'open';
};
