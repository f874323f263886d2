import { type Account, type Accounts, newId, type SignIn } from '../accounts/accounts';
import type { InviteSettings } from '../accounts/inviteSettings';
import type { SignedIn } from '../accounts/signIns';
import type { DataFile } from '../data/dataFile';
import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Broadcasts } from '../mediaApi/broadcasts';
import type { Plain } from '../plain/differences';
import type { Rooms } from '../realtime/rooms';
import { createBackstage } from './backstage';
import { createContributions } from './contributions';
import { createHosts, type HostSign } from './hosts';
import { createInvites } from './invites';
import { createLeads } from './leads';
import { createPresence } from './presence';
import type { Contribution, EndReason, Production } from './records';
import { createRoomChat } from './roomChat';
import { type Content, createStore } from './store';
import { createStreams } from './streams';
import { createVeroComments } from './veroComments';
import { createWebinars, isPlanned, isRoomOpen } from './webinars';

const LONGEST_TITLE = 100;
const LOOK_EVERY_MS = 500;
const LIVE_ELSEWHERE =
  'You are live on another computer. End that broadcast first. If that computer has stopped working, try again in 20 seconds.';
/** Guests and webinars wait this long for a lost host, who may have to restart a computer. */
const WAITS_FOR_HOST_MS = 10 * 60_000;
/**
 * Longer than the pause between two questions of a Studio, but soon enough to be known before a guest counts as away: a
 * lost connection is noticed after up to 15 seconds.
 */
const HOST_SILENT_AFTER_MS = 12_000;

type Given = {
  openFile: (initial: Content) => DataFile<Content>;
  accounts: Accounts;
  inviteSettings: InviteSettings;
  rooms: Rooms;
  broadcasts: Pick<Broadcasts, 'media' | 'findLive'>;
  plain: Plain;
};

/** Productions with their guests. Each account has one open production. */
export const createProductions = ({ openFile, accounts, inviteSettings, rooms, broadcasts, plain }: Given) => {
  const store = createStore(openFile);
  const presence = createPresence();
  const streams = createStreams({ store, media: broadcasts.media, plain });
  const invites = createInvites({ store, accounts, settings: inviteSettings, presence });
  const contributions = createContributions({ store, accounts, invites, presence, streams, plain });
  const backstage = createBackstage(store);
  const veroComments = createVeroComments();
  const webinars = createWebinars(store);
  const hosts = createHosts({ store, rooms });
  const findLead = createLeads({ hosts, webinars, findLive: broadcasts.findLive });
  const roomChat = createRoomChat();

  /**
   * Finds the account's usual production. Planned webinars are beside it: a Studio works in one for as long as it holds
   * it open.
   */
  const findOpen = (accountId: string, signInId: string, isFromPhone: boolean): Production | undefined => {
    const open = store
      .all('productions')
      .filter((production) => production.accountId === accountId && !production.endedAt)
      .filter((production) => Boolean(production.isFromPhone) === isFromPhone);
    const isHeldHere = (one: Production) => isPlanned(one) && isRoomOpen(one) && one.webinar?.openedBy === signInId;
    return open.find(isHeldHere) ?? open.find((production) => !isPlanned(production));
  };

  const told = new Map<string, string>();
  /** `isChange` is false for a regular check, when nothing may have happened. */
  const isNews = (key: string, state: string, isChange: boolean): boolean => {
    const before = told.get(key);
    told.set(key, state);
    return before !== state && (isChange || before !== undefined);
  };
  /** Tells a guest's program what is new, and says whether the host's list has changed. */
  const tellGuest = (guest: Contribution, productionState: string, isChange: boolean): boolean => {
    const state = JSON.stringify(contributions.shown(guest));
    const ofGuest = `room ${guest.id}`;
    const inList = `people ${guest.id}`;
    if (isNews(ofGuest, state + productionState, isChange)) rooms.tellRoom({ contributionId: guest.id }, 'room');
    const isNewToHost = isNews(inList, state, isChange);
    // Nothing new can happen to a guest who has left.
    if (guest.endReason) for (const key of [ofGuest, inList]) told.delete(key);
    return isNewToHost;
  };
  const stateOf = (production: Production): string => JSON.stringify(shown(production));

  /** Compares the production with what its rooms were told last, and tells them what is new. */
  const tellNews = (production: Production, isChange = true): void => {
    const productionId = production.id;
    const tell = (kind: string) => rooms.tellRoom({ productionId }, kind);
    const guests = contributions.of(productionId).filter(({ id, endReason }) => !endReason || told.has(`people ${id}`));
    const state = stateOf(production);
    const isNewToHost = guests.map((guest) => tellGuest(guest, state, isChange)).includes(true);
    const turnedAway = contributions.listed(production).filter(({ endReason }) => endReason);
    const others = JSON.stringify(turnedAway.map(({ id, admissionStatus }) => [id, admissionStatus]));
    if (isNews(`turned away ${productionId}`, others, isChange) || isNewToHost) tell('people');
    const leadingState = JSON.stringify([production, findLead(production)]);
    if (isNews(`room ${productionId}`, leadingState, isChange)) tell('room');
    const invited = JSON.stringify(invites.list(productionId).map(invites.shown));
    if (isNews(`invites ${productionId}`, invited, isChange)) tell('invites');
  };

  /** The doors have closed: webinar guests leave, the Studio's own guests stay, and the chat is forgotten. */
  const emptyRoom = async ({ id }: Production, reason: EndReason): Promise<void> => {
    for (const one of contributions.present(id)) {
      if (contributions.isForWebinar(one)) await contributions.end(one, reason);
      else if (one.webinar) streams.applyControls(contributions.change(one, { webinar: undefined }));
    }
    veroComments.forget(id);
    roomChat.forget(id);
  };

  const followHost = (production: Production): void => {
    const goneForMs = hosts.goneForMs(production);
    // Whoever has come since waits just as long.
    const isLeftAlone = (guest: Contribution) => Math.min(goneForMs, presence.hereForMs(guest)) >= WAITS_FOR_HOST_MS;
    for (const guest of contributions.present(production.id)) {
      if (goneForMs >= HOST_SILENT_AFTER_MS) presence.excuse(guest);
      if (isLeftAlone(guest) || presence.isAway(guest))
        contributions.end(guest, isLeftAlone(guest) ? 'host-gone' : 'away').catch(console.error);
    }
    if (!isRoomOpen(production)) return;
    if (goneForMs < WAITS_FOR_HOST_MS) {
      webinars.noteHost(production, goneForMs);
    } else {
      // Its host has left it open, and nobody should join it.
      webinars.configure(production, { state: 'closed' }, '');
      emptyRoom(production, 'host-gone').catch(console.error);
    }
  };
  const openOnes = () => store.all('productions').filter(({ endedAt }) => !endedAt);
  // Before a Studio asks: the service may have been off for a night.
  openOnes().forEach(followHost);
  // Some things change by themselves: an invite expires, a guest falls silent, a Studio goes on air.
  const clock = setInterval(() => {
    for (const production of openOnes()) {
      followHost(production);
      tellNews(find(production.id), false);
    }
  }, LOOK_EVERY_MS);
  clock.unref();

  rooms.addDoorkeeper((accountId, target) => {
    if ('productionId' in target)
      return store.find('productions', target.productionId)?.accountId === accountId ? { presence: true } : undefined;
    const contribution = store.find('contributions', target.contributionId);
    return contribution?.userId === accountId && !contribution.endReason ? { presence: false } : undefined;
  });

  const find = (id: string): Production => {
    const production = store.find('productions', id);
    if (!production) throw new Refusal(404, 'This production was not found.');
    return production;
  };

  const shown = (production: Production) => {
    const { id, title, hostMicMuted, endedAt } = production;
    const webinar = webinars.shown(production);
    const isLive = broadcasts.findLive(production.accountId) !== undefined || isRoomOpen(production);
    const status = endedAt ? 'ended' : isLive ? 'vero' : 'draft';
    const talking = roomChat.talkingIn(id);
    return { id, title, status, hostMicMuted, endedAt, ...(webinar && { webinar: { ...webinar, talking } }) };
  };

  const tellGuests = ({ id: productionId }: Production, kind: 'chat' | 'questions' | 'reactions'): void => {
    for (const { id, admissionStatus } of contributions.present(productionId))
      if (admissionStatus === 'approved') rooms.tellRoom({ contributionId: id }, kind);
  };

  const end = async (production: Production): Promise<{ production: Production; terminated: number }> => {
    const ended = store.put('productions', {
      ...production,
      endedAt: production.endedAt ?? new Date().toISOString(),
    });
    const inside = contributions.present(production.id);
    await Promise.all(inside.map((contribution) => contributions.end(contribution, 'production-ended')));
    await streams.cutPicture(production.id);
    veroComments.forget(production.id);
    roomChat.forget(production.id);
    return { production: ended, terminated: inside.length };
  };

  return {
    presence,
    invites,
    contributions,
    backstage,
    veroComments,
    webinars,
    roomChat,
    streams,
    tellNews,
    /** Checks one guest only. Each reports every two seconds, which makes fifty reports a second in a full room. */
    tellNewsOf: (production: Production, guest: Contribution): void => {
      if (tellGuest(guest, stateOf(production), true)) rooms.tellRoom({ productionId: production.id }, 'people');
    },
    emptyRoom,
    /** The production is no webinar any more, and its links are over. */
    endWebinar: (production: Production): Production => {
      for (const invite of invites.list(production.id)) if (invite.webinarRole) invites.revoke(invite);
      return store.put('productions', { ...production, webinar: undefined });
    },
    /** The Studio on air uses the account's usual production, so its show would go to the webinar's audience. */
    checkNotLiveElsewhere: ({ accountId }: Production, signInId: string): void => {
      const live = broadcasts.findLive(accountId);
      if (live && live.signInId !== signInId) throw new Refusal(409, LIVE_ELSEWHERE, { code: 'LIVE_ELSEWHERE' });
    },
    /** Only the Studio that leads an open webinar can close it. */
    mayClose: (production: Production, signInId: string): boolean =>
      !isRoomOpen(production) || findLead(production) === signInId,
    find,
    /** Finds a production for its host. */
    findOwn: (account: Account, id: string): Production => {
      const production = find(id);
      if (production.accountId !== account.id) throw new Refusal(403, 'This is not your production.');
      return production;
    },
    open: ({ account, signIn }: SignedIn, given: Fields): Production => {
      store.forgetOld();
      const isFromPhone = given.device === 'phone';
      const known = plain.has('fresh') ? undefined : findOpen(account.id, signIn.id, isFromPhone);
      const open = known ?? {
        id: newId(),
        accountId: account.id,
        isFromPhone,
        title: '',
        streamId: '',
        hostMicMuted: false,
        endedAt: null,
      };
      const asked = isPlanned(open) ? '' : asText(given.title).slice(0, LONGEST_TITLE);
      const title = asked || open.title || 'VarNelo Studio Production';
      return store.put('productions', { ...open, title, streamId: asText(given.streamId) || open.streamId });
    },
    /**
     * Ends what one Studio has in a production. While another one is there, the production goes on with its guests, its
     * links and its webinar, and is over for the first one alone.
     */
    endFor: async (given: Production, signInId: string) => {
      const isLeadingRoom = isRoomOpen(given) && findLead(given) === signInId;
      const production = isLeadingRoom ? webinars.handOver(given, signInId) : given;
      const others = hosts.others(production, signInId);
      const isOthers = (owner = '') => others.includes(owner);
      if (isPlanned(production) && isOthers(production.webinar?.openedBy))
        throw new Refusal(409, 'This webinar is open on another computer. End it there.', { code: 'OPEN_ELSEWHERE' });
      if (isPlanned(production) || others.length === 0) return end(production);
      // Also those who are away, so that nobody comes back after the end.
      const own = contributions.expected(production.id).filter((guest) => !isOthers(hosts.hostOf(guest, production)));
      await Promise.all(own.map((guest) => contributions.end(guest, 'production-ended')));
      for (const invite of invites.list(production.id))
        if (!isOthers(hosts.ownerOf(invite, production))) invites.revoke(invite);
      if (isLeadingRoom)
        await emptyRoom(webinars.configure(production, { state: 'closed' }, signInId), 'production-ended');
      return {
        production: { ...find(production.id), endedAt: new Date().toISOString() },
        terminated: own.filter(({ endReason }) => !endReason).length,
      };
    },
    /** Tells everybody in the room. */
    tellTalk: (production: Production, kind: 'chat' | 'questions' | 'reactions'): void => {
      rooms.tellRoom({ productionId: production.id }, kind);
      tellGuests(production, kind);
    },
    tellGuests,
    tellMessage: ({ id: productionId }: Production): void => {
      rooms.tellRoom({ productionId }, 'backstage');
      for (const contribution of contributions.of(productionId).filter(backstage.mayRead))
        rooms.tellRoom({ contributionId: contribution.id }, 'backstage');
    },
    setHostMic: (production: Production, isMuted: boolean): Production =>
      store.put('productions', { ...production, hostMicMuted: isMuted }),
    shown,
    /** A guest, with the addresses of their picture and sound. */
    shownGuest: (contribution: Contribution, mediaAddress: string) => {
      const preview = streams.forHost(contribution, mediaAddress);
      return { ...contributions.shown(contribution), ...presence.lastSign(contribution), preview };
    },
    /** The production, as one of the host's Studios reads it. */
    shownToHost: (production: Production, signInId: string, sign?: HostSign) => {
      hosts.hear(production, signInId, sign);
      return { ...shown(production), isLeading: findLead(production) === signInId };
    },
    /** Says whether this sign-in leads an open webinar, has guests, or takes part in somebody's show. */
    isInShow: ({ id, accountId }: SignIn): boolean =>
      openOnes()
        .filter((one) => one.accountId === accountId)
        .some((one) => (isRoomOpen(one) && findLead(one) === id) || hosts.withGuests(one).includes(id)) ||
      store
        .all('contributions')
        .some((one) => one.userId === accountId && !one.endReason && rooms.holds({ contributionId: one.id }, id)),
    dispose: () => clearInterval(clock),
  };
};
export type Productions = ReturnType<typeof createProductions>;
