import type {
  ContributionRecord,
  ListedInvite,
  PicturePublish,
  ProductionRecord,
  WebinarRole,
} from '../../../bridge/guests/production';
import {
  asKnownHere,
  contributionRelayId,
  contributionToRelay,
  type GuestRecord,
  type InviteLinks,
  inviteToRelay,
  isAdmitted,
  isContributor,
  isGuestGone,
  isInviteSlot,
  isOver,
  isSharedScreen,
  isTurnedAway,
  isWebinarOpen,
  keepUnchanged,
  mergeInviteLinks,
  mergeServerRelay,
  type RelayRecord,
  shareScreenRelay,
  slotRelayId,
  withFields,
} from '../remote';
import type { StudioState } from '../runtime';
import { reconcileGuestAudioChannels } from '../sound';
import { pictureTargetOf } from './onAir/returns';
import { listedProduction, type RemoteInvite } from './state';

/** The service's answers about one production. */
export type FreshList = {
  production: ProductionRecord;
  contributions: readonly ContributionRecord[];
  picturePublish?: PicturePublish;
  /** `undefined` if the service refused the request; the known invitations then stay. */
  invites: readonly ListedInvite[] | undefined;
  /** When the list was requested (`performance.now()`). A decision confirmed after that is newer than the list. */
  askedAt: number;
};

type GuestState = Pick<
  StudioState,
  | 'relays'
  | 'absentGuests'
  | 'guestNames'
  | 'channels'
  | 'restingChannels'
  | 'remoteProduction'
  | 'remoteInvite'
  | 'audiencePicture'
  | 'isGuestListRead'
>;

type KnownGuests = GuestState &
  Pick<StudioState, 'metGuests' | 'system' | 'isVero' | 'isStartingVero' | 'recoveryBanner'>;

type Given = {
  mediaOrigin: string;
  linksOf: (inviteId: string) => InviteLinks | undefined;
  /** The relays that the operator has removed, with the time at which the service confirmed it. */
  removed?: ReadonlyMap<string, number>;
};

/** The operator's name for a guest replaces their own. */
export const named = (relay: GuestRecord, name: string | undefined): GuestRecord =>
  name ? { ...relay, name, guestName: name } : relay;

/**
 * By the clock of this computer: the newest sign of any guest tells what time it is at the service. Unknown if nobody has
 * been heard from since.
 */
const lastSeenAt = (relay: RelayRecord, contributions: readonly ContributionRecord[]): number | undefined => {
  const signs = contributions.map((one) => ({ id: one.id, at: Date.parse(one.lastSeenAt ?? '') || 0 }));
  const newest = Math.max(...signs.map(({ at }) => at));
  const { at = 0 } = signs.find(({ id }) => id === relay.contributionId) ?? {};
  return at && at < newest ? Date.now() - newest + at : undefined;
};

/** Guests whose connection is lost, with their last record. Guests who left on purpose are in neither list. */
const absentAfter = (
  { relays, absentGuests }: GuestState,
  known: readonly RelayRecord[],
  contributions: readonly ContributionRecord[],
): RelayRecord[] => {
  const isKnown = (id: string, isDeparted: boolean) =>
    known.some((relay) => relay.id === id && (relay.departed === true) === isDeparted);
  const lost = relays.filter(({ id }) => isKnown(id, true));
  const away = absentGuests.filter(({ id }) => !isKnown(id, false));
  if (lost.length === 0 && away.length === absentGuests.length) return absentGuests;
  return [...away, ...lost.map((relay) => withFields(relay, { lastSeenAt: lastSeenAt(relay, contributions) }))];
};

/** Drops the names of guests who cannot come back. */
const namesOf = ({ guestNames, metGuests, absentGuests }: KnownGuests, known: readonly RelayRecord[]) => {
  const ids = new Set([...Object.keys(metGuests), ...[...known, ...absentGuests].map(({ id }) => id)]);
  const kept = Object.entries(guestNames).filter(([id]) => ids.has(id));
  return kept.length === Object.keys(guestNames).length ? guestNames : Object.fromEntries(kept);
};

type Lists = Pick<FreshList, 'contributions' | 'invites'>;

/** Who has come since the last list, and which links have been used since. */
const arrivalsIn = (state: KnownGuests, { contributions, invites = [] }: Lists) => {
  const known = new Set([...state.relays, ...state.absentGuests].map(({ id }) => id));
  const isNew = (id: string) => !known.has(id) && !(id in state.metGuests);
  const used = invites.flatMap(({ id, useCount }) => {
    const before = state.relays.find((relay) => isInviteSlot(relay) && relay.inviteId === id)?.inviteUseCount;
    return before !== undefined && useCount > before ? [{ id, times: useCount - before }] : [];
  });
  // Some services go on listing whom the operator has removed.
  const isThere = (one: ContributionRecord) => !isOver(one) && one.status !== 'revoked';
  const newcomers = contributions.filter((one) => isThere(one) && isNew(contributionRelayId(one.id)));
  return { newcomers, used };
};

/**
 * Somebody has joined while both lists were read, so only one of them knows it. For a service that does not name the link
 * of each guest.
 */
export const isHalfKnown = (state: KnownGuests & Pick<StudioState, 'isGuestListRead'>, lists: Lists): boolean => {
  const hasNamedLinks = lists.contributions.some(({ inviteId }) => inviteId);
  if (!state.isGuestListRead || !lists.invites?.length || hasNamedLinks) return false;
  const { newcomers, used } = arrivalsIn(state, lists);
  return newcomers.length !== used.reduce((sum, { times }) => sum + times, 0);
};

/**
 * The link of newcomers, for a service that does not name it: the one that has been used since the last list. An empty
 * text if that is not clear.
 */
const linkOfNewcomers = (state: KnownGuests, lists: Lists): string => {
  const { newcomers, used } = arrivalsIn(state, lists);
  const unnamed = newcomers.filter(({ inviteId }) => !inviteId);
  const [link] = used;
  return link && used.length === 1 && unnamed.length <= link.times ? link.id : '';
};

/**
 * A list may not say which link is that of the webinar. Studio has noted the role of each link that it has made, and the
 * link of a scheduled webinar is older than all others.
 */
const withRoles = (
  invites: readonly ListedInvite[],
  { webinar }: ProductionRecord,
  notedRole: (invite: ListedInvite) => WebinarRole | undefined,
): readonly ListedInvite[] => {
  const hasRoles = invites.some(({ webinarRole }) => webinarRole);
  const [oldest] = invites.toSorted((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt));
  return invites.map((invite) => {
    const isOfSchedule = !hasRoles && Boolean(webinar?.scheduledFor) && invite === oldest;
    const webinarRole = invite.webinarRole ?? notedRole(invite) ?? (isOfSchedule ? 'attendee' : undefined);
    return webinarRole ? { ...invite, webinarRole } : invite;
  });
};

/** All guests get one picture, so the address that one of them names serves the whole audience. */
const pictureOfGuests = (guests: readonly RelayRecord[]): PicturePublish | undefined => {
  const admitted = guests.filter((relay) => isAdmitted(relay) && !isGuestGone(relay) && relay.authorization?.token);
  const target = pictureTargetOf(admitted);
  return target && { whipUrl: target.url, authorization: target.authorization, iceServers: target.iceServers };
};

/** Applies a fresh list to the state. Unchanged parts stay the same objects, so nothing is drawn again for them. */
export const withFreshList = <State extends KnownGuests>(
  state: State,
  fresh: FreshList,
  { mediaOrigin, linksOf, removed }: Given,
): State => {
  const { production, contributions, picturePublish, invites, askedAt } = fresh;
  const isRemoved = (id: string) => (removed?.get(id) ?? 0) > askedAt;
  const held = new Map([...state.absentGuests, ...state.relays].map((relay) => [relay.id, relay]));
  const newcomersLink = linkOfNewcomers(state, fresh);
  const present = contributions
    .filter((one) => !isOver(one))
    .map((one) => {
      const id = contributionRelayId(one.id);
      const known = asKnownHere(one, held.get(id));
      const cameBy = state.metGuests[id]?.inviteId ?? (held.has(id) ? '' : newcomersLink);
      return { ...known, inviteId: known.inviteId || cameBy };
    });
  const people = present.map((one, index) => contributionToRelay(one, production, mediaOrigin, index));
  const screens = present.flatMap((one) => shareScreenRelay(one, production, mediaOrigin) ?? []);
  const listedGuests = [...people, ...screens]
    .map((relay) => named(relay, state.guestNames[relay.id]))
    .filter(({ id }) => !isRemoved(id))
    .map((relay) => keepUnchanged(held.get(relay.id), mergeServerRelay(held.get(relay.id), relay, askedAt)));
  const guests = listedGuests.filter((relay) => !isGuestGone(relay) || isTurnedAway(relay));

  const remoteProduction = listedProduction(state, production, guests);
  const slotOf = ({ id }: ListedInvite) => slotRelayId(production.id, id);
  const notedRole = (invite: ListedInvite) =>
    held.get(slotOf(invite))?.inviteWebinarRole ?? linksOf(invite.id)?.webinarRole;
  const offered = withRoles(invites ?? [], remoteProduction, notedRole).filter((invite) => !isRemoved(slotOf(invite)));
  const knownSlots = state.relays.filter((relay) => isInviteSlot(relay) && relay.productionId === production.id);
  const listedSlots = offered
    .filter(({ status }) => status === 'active' || status === 'used')
    .map((invite, index) => {
      const before = held.get(slotOf(invite));
      const links = before?.inviteUrl ? undefined : linksOf(invite.id);
      const slot = inviteToRelay(production, invite, index, links ?? {});
      return keepUnchanged(before, mergeInviteLinks(before, slot));
    });

  const slots = invites ? listedSlots : knownSlots;

  const listed = new Set([...guests, ...slots].map(({ id }) => id));
  const isNewer = ({ addedAt = 0 }: RelayRecord) => addedAt > askedAt;
  const isOfThisList = (relay: RelayRecord) =>
    isContributor(relay) &&
    relay.productionId === production.id &&
    !isNewer(relay) &&
    Boolean(relay.contributionId || isSharedScreen(relay) || isInviteSlot(relay));
  const others = state.relays.filter((relay) => !listed.has(relay.id) && !isOfThisList(relay));
  const relays = [...guests, ...slots, ...others];
  const isSameList =
    relays.length === state.relays.length && relays.every((relay, index) => relay === state.relays[index]);

  const isJustMade = others.some(({ inviteId }) => inviteId !== undefined && inviteId === state.remoteInvite?.id);
  // A used link works again when its guest leaves, so there may be several: offer the newest.
  const shared = offered
    .filter(({ status, invitee, webinarRole }) => status === 'active' && !invitee && !webinarRole)
    .toSorted((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))[0];
  const known = state.remoteInvite?.id === shared?.id ? state.remoteInvite : undefined;
  const links = known ?? (shared && linksOf(shared.id));
  const listedInvite = shared
    ? { ...shared, code: links?.code, universalLink: links?.universalLink, deepLink: links?.deepLink }
    : null;
  const remoteInvite = isJustMade || !invites ? state.remoteInvite : listedInvite;

  const audiencePicture = picturePublish ?? (isWebinarOpen({ remoteProduction }) ? pictureOfGuests(guests) : undefined);
  const next = {
    relays: isSameList ? state.relays : relays,
    isGuestListRead: true,
    absentGuests: absentAfter(state, listedGuests, contributions),
    guestNames: namesOf(state, listedGuests),
    ...reconcileGuestAudioChannels(relays, state),
    remoteProduction,
    audiencePicture: audiencePicture ? keepUnchanged(state.audiencePicture ?? undefined, audiencePicture) : null,
    remoteInvite: remoteInvite && keepUnchanged<RemoteInvite>(state.remoteInvite ?? undefined, remoteInvite),
  };
  const isNews = (Object.keys(next) as (keyof GuestState)[]).some((field) => next[field] !== state[field]);
  return isNews ? { ...state, ...next } : state;
};
