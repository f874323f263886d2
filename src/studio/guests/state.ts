import type { CreatedInvite, ListedInvite, PicturePublish, ProductionRecord } from '../../../bridge/guests/production';
import { textOf } from '../../../bridge/reading';
import { finiteOr, type UnknownRecord } from '../composition';
import {
  type InviteLinks,
  isContributor,
  isGuestGone,
  isOpenInvite,
  isWebinarOpen,
  keepUnchanged,
  type RelayRecord,
  withAnswer,
} from '../remote';
import { entriesLike, isBroadcasting, isHoldingWebinar, type StatePart, type StudioState } from '../runtime';

/** The newest link for guests, with everything that the service said about it when it was created. */
export type RemoteInvite = (ListedInvite | CreatedInvite) & InviteLinks;

export type GuestsState = {
  /** Studio's own production. After its end, it stays here until the next one is open. */
  remoteProduction: ProductionRecord | null;
  remoteInvite: RemoteInvite | null;
  /** The address to which Studio sends the picture for the audience of an open webinar. */
  audiencePicture: PicturePublish | null;
  /**
   * Who gets nothing of the show because the connection to them has failed: `THE_ROOM`, and single guests by the ids of
   * their relays.
   */
  unreached: readonly string[];
  /** The list of guests has been read at least once. Before that, a missing guest may still be there. */
  isGuestListRead: boolean;
  /** Names that the operator has given to guests, by relay id. */
  guestNames: Readonly<Record<string, string>>;
  /** Guests of Studio's own show, by relay id. They may come back to their places until the production ends. */
  metGuests: Readonly<Record<string, MetGuest>>;
};
/** Who somebody is, and what they had, for when they come back. Each change is saved. */
export type MetGuest = {
  productionId: string;
  /** Their account. A service may give them a new contribution, and so another relay, each time they join. */
  userId: string;
  /** The link by which they came. */
  inviteId: string;
  /** This Studio has let them in, and not another one of the account. */
  isLetInHere: boolean;
  cameAt: number;
  /** When they were first let in, or 0. */
  letInAt: number;
  /** They have stood in a scene. */
  wasShown: boolean;
  /** When they were last here, to the hour. */
  at: number;
};

declare module '../runtime/state' {
  interface StudioState extends GuestsState {}
}

/** Between rehearsal and show, Studio may be closed. The service knows them for as long after they have left. */
const MET_KEPT_MS = 36 * 60 * 60_000;

const restoreMetGuests = (saved: unknown): GuestsState['metGuests'] =>
  Object.fromEntries(
    Object.entries(entriesLike<UnknownRecord>({}, saved))
      .map(([id, met]) => {
        const { productionId, userId, inviteId } = met;
        const person = { productionId: textOf(productionId), userId: textOf(userId), inviteId: textOf(inviteId) };
        const times = { at: finiteOr(met.at, 0), cameAt: finiteOr(met.cameAt, 0), letInAt: finiteOr(met.letInAt, 0) };
        // Earlier versions did not note who had let them in.
        const marks = { isLetInHere: met.isLetInHere !== false, wasShown: met.wasShown === true };
        return [id, { ...person, ...times, ...marks }] as const;
      })
      .filter(([, { at }]) => Date.now() - at < MET_KEPT_MS),
  );

export const guestsPart: StatePart<GuestsState, 'guestNames' | 'metGuests'> = {
  initial: () => ({
    remoteProduction: null,
    remoteInvite: null,
    audiencePicture: null,
    unreached: [],
    isGuestListRead: false,
    guestNames: {},
    metGuests: {},
  }),
  saved: ['guestNames', 'metGuests'],
  restore: ({ guestNames, metGuests }) => ({
    guestNames: entriesLike('', guestNames),
    metGuests: restoreMetGuests(metGuests),
  }),
};

/** The audience of a webinar, which gets one picture and its sound. */
export const THE_ROOM = 'room';
export const isRoomReached = ({ unreached }: Pick<GuestsState, 'unreached'>): boolean => !unreached.includes(THE_ROOM);
/** For the place where a guest is listed; an empty text while the show reaches them. */
export const hearingProblem = ({ unreached }: Pick<GuestsState, 'unreached'>, relayId: string): string =>
  unreached.includes(relayId) ? 'Hears nothing. Reconnecting…' : '';

/** Checks an answer that may be late: its production may have ended, and another one may be open. */
export const isOpenProduction = (state: GuestsState, productionId: string): boolean =>
  isProductionOpen(state) && state.remoteProduction?.id === productionId;

/**
 * Several Studios may have the production open. Only the one that leads it tells guests where they are seen, and sends
 * them the show. During an open webinar, it must also have the webinar on its canvas.
 */
export const leadsProduction = (state: GuestsState & Pick<StudioState, 'system'>): boolean =>
  state.remoteProduction?.isLeading !== false && (state.system === 'varbinar' || !isWebinarOpen(state));

export const isProductionOpen = ({ remoteProduction }: GuestsState): boolean =>
  Boolean(remoteProduction?.id) && remoteProduction?.status !== 'ended';

/** The room of the webinar on the canvas is closed for a break, and its link works again afterwards. */
const isInBreak = ({ system, relays, remoteProduction }: StudioState): boolean =>
  system === 'varbinar' &&
  !isWebinarOpen({ remoteProduction }) &&
  relays.some((relay) => isOpenInvite(relay) && relay.inviteWebinarRole) &&
  // Guests of Studio's own show leave with the broadcast. The host's own phone may stay.
  !relays.some((relay) => isContributor(relay) && relay.contributionId && !relay.ownerDevice && !isGuestGone(relay));

/**
 * END VERO does not end the production: a webinar goes on until the operator ends it, and a scheduled one is still to
 * come after its rehearsal.
 */
export const outlivesBroadcast = (state: StudioState): boolean =>
  isHoldingWebinar(state) || Boolean(state.remoteProduction?.webinar?.scheduledFor) || isInBreak(state);

/** The id of Studio's production, or an empty text while none is open. */
export const openProductionId = (state: GuestsState): string =>
  (isProductionOpen(state) && state.remoteProduction?.id) || '';

/**
 * For a service that does not say which Studio leads the production. While this one is off air, a guest whom another
 * Studio has let in belongs to the show there.
 */
const isProbablyLeading = (
  state: Pick<StudioState, 'system' | 'isVero' | 'isStartingVero' | 'recoveryBanner' | 'metGuests'>,
  guests: readonly RelayRecord[],
  production: ProductionRecord,
): boolean =>
  isBroadcasting(state) ||
  state.system === 'varbinar' ||
  isWebinarOpen({ remoteProduction: production }) ||
  !guests.some(
    ({ id, contributionId, admissionStatus, autoApproved, ownerDevice, webinarRole, isLetInHere }) =>
      contributionId &&
      admissionStatus === 'approved' &&
      !autoApproved &&
      !ownerDevice &&
      !webinarRole &&
      !isLetInHere &&
      !state.metGuests[id]?.isLetInHere,
  );

/** The production after a decision. The service's answer may name only a part of it. */
export const productionAfter = (
  { remoteProduction }: Pick<GuestsState, 'remoteProduction'>,
  answer: ProductionRecord,
  asked: Partial<ProductionRecord> = {},
): ProductionRecord =>
  remoteProduction?.id === answer.id
    ? keepUnchanged(remoteProduction, withAnswer(remoteProduction, { asked, answer }))
    : answer;

/** The production in a list. Some lists leave out the webinar's room, and some services never say who leads. */
export const listedProduction = (
  state: Pick<GuestsState, 'remoteProduction'> & Parameters<typeof isProbablyLeading>[0],
  listed: ProductionRecord,
  guests: readonly RelayRecord[],
): ProductionRecord => {
  const known = state.remoteProduction ?? undefined;
  const webinar = listed.webinar ?? (known?.id === listed.id ? known.webinar : undefined);
  const production = webinar ? { ...listed, webinar } : listed;
  return keepUnchanged(known, {
    ...production,
    isLeading: production.isLeading ?? isProbablyLeading(state, guests, production),
  });
};
