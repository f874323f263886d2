import { type Account, type Accounts, newId, type SignIn } from '../accounts/accounts';
import type { InviteSettings } from '../accounts/inviteSettings';
import type { DataFile } from '../data/dataFile';
import { asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Broadcasts } from '../mediaApi/broadcasts';
import { type Rooms, type RoomTarget, roomOf } from '../realtime/rooms';
import { createBackstage } from './backstage';
import { createContributions } from './contributions';
import { createInvites } from './invites';
import { createLeads } from './leads';
import { createPresence } from './presence';
import type { Contribution, Production } from './records';
import { createRoomChat } from './roomChat';
import { type Content, createStore } from './store';
import { createStreams } from './streams';
import { createVeroComments } from './veroComments';
import { createWebinars, isPlanned, isRoomOpen } from './webinars';

const LONGEST_TITLE = 100;
const LOOK_EVERY_MS = 500;

type Given = {
  openFile: (initial: Content) => DataFile<Content>;
  accounts: Accounts;
  inviteSettings: InviteSettings;
  rooms: Rooms;
  broadcasts: Pick<Broadcasts, 'media' | 'findLive'>;
};

/** Productions with their guests. Each account has one open production. */
export const createProductions = ({ openFile, accounts, inviteSettings, rooms, broadcasts }: Given) => {
  const store = createStore(openFile);
  const presence = createPresence();
  const streams = createStreams({ store, media: broadcasts.media });
  const leads = createLeads({ rooms, findLive: broadcasts.findLive });
  const invites = createInvites({ store, accounts, settings: inviteSettings, presence });
  const contributions = createContributions({ store, accounts, invites, presence, streams });
  const backstage = createBackstage(store);
  const veroComments = createVeroComments();
  const webinars = createWebinars(store);
  const roomChat = createRoomChat();

  /** A webinar with an audience, else the usual one. Others are planned, and wait for their host to open them. */
  const findOpen = (accountId: string, isFromPhone: boolean): Production | undefined => {
    const open = store
      .all('productions')
      .filter((production) => production.accountId === accountId && !production.endedAt)
      .filter((production) => Boolean(production.isFromPhone) === isFromPhone);
    return open.find(isRoomOpen) ?? open.find((production) => !isPlanned(production));
  };

  const told = new Map<string, string>();
  /** Compares with what the rooms know. `isChange` is false when nothing may have happened. */
  const tellNews = (production: Production, isChange = true): void => {
    const tellIfNew = (target: RoomTarget, kind: string, shown: unknown): void => {
      const [key, state] = [`${kind} ${roomOf(target)}`, JSON.stringify(shown)];
      const before = told.get(key);
      told.set(key, state);
      if (before !== state && (isChange || before !== undefined)) rooms.tellRoom(target, kind);
    };
    const productionId = production.id;
    const guests = contributions.of(productionId).map(contributions.shown);
    tellIfNew({ productionId }, 'room', [production, leads.find(production)]);
    tellIfNew({ productionId }, 'people', guests);
    tellIfNew({ productionId }, 'invites', invites.list(productionId).map(invites.shown));
    const talking = roomChat.talkingIn(productionId);
    for (const guest of guests) tellIfNew({ contributionId: guest.id }, 'room', [guest, production, talking]);
  };

  // Some things change by themselves: an invite expires, a guest falls silent, a Studio goes on air.
  const clock = setInterval(() => {
    for (const production of store.all('productions').filter(({ endedAt }) => !endedAt)) {
      const present = contributions.of(production.id).filter(({ endReason }) => !endReason);
      const isHostGone = present.length > 0 && leads.isHostGone(production);
      for (const contribution of present)
        if (isHostGone || presence.isAway(contribution))
          contributions.end(contribution, isHostGone ? 'host-gone' : 'away').catch(console.error);
      tellNews(production, false);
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
    const { id, title, streamId, hostMicMuted, endedAt } = production;
    const webinar = webinars.shown(production);
    const status = endedAt ? 'ended' : streamId ? 'vero' : 'draft';
    const talking = roomChat.talkingIn(id);
    return { id, title, status, hostMicMuted, endedAt, ...(webinar && { webinar: { ...webinar, talking } }) };
  };

  const tellGuests = ({ id: productionId }: Production, kind: 'chat' | 'questions' | 'reactions'): void => {
    for (const { id, endReason, admissionStatus } of contributions.of(productionId))
      if (!endReason && admissionStatus === 'approved') rooms.tellRoom({ contributionId: id }, kind);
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
    find,
    /** For its host. */
    findOwn: (account: Account, id: string): Production => {
      const production = find(id);
      if (production.accountId !== account.id) throw new Refusal(403, 'This is not your production.');
      return production;
    },
    open: (account: Account, given: Fields): Production => {
      store.forgetOld();
      const isFromPhone = given.device === 'phone';
      const open = findOpen(account.id, isFromPhone) ?? {
        id: newId(),
        accountId: account.id,
        isFromPhone,
        title: '',
        streamId: '',
        hostMicMuted: false,
        endedAt: null,
      };
      const title = asText(given.title).slice(0, LONGEST_TITLE) || open.title || 'VarNelo Studio Production';
      return store.put('productions', { ...open, title, streamId: asText(given.streamId) || open.streamId });
    },
    end: async (production: Production): Promise<{ production: Production; terminated: number }> => {
      const ended = store.put('productions', {
        ...production,
        endedAt: production.endedAt ?? new Date().toISOString(),
      });
      const inside = contributions.of(production.id).filter(({ endReason }) => !endReason);
      await Promise.all(inside.map((contribution) => contributions.end(contribution, 'production-ended')));
      await streams.cutPicture(production.id);
      veroComments.forget(production.id);
      roomChat.forget(production.id);
      return { production: ended, terminated: inside.length };
    },
    /** Everybody in the room hears of it. */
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
    /** With the way to their picture and their sound. */
    shownGuest: (contribution: Contribution, mediaAddress: string) => {
      const preview = streams.forHost(contribution, mediaAddress);
      return { ...contributions.shown(contribution), ...presence.lastSign(contribution), preview };
    },
    /** As one of its host's Studios reads it. */
    shownToHost: (production: Production, signInId: string) => ({
      ...shown(production),
      isLeading: leads.isLeading(production, signInId),
    }),
    /** Whether an open webinar hangs on this sign-in, or a part in somebody's show. */
    isInShow: ({ id, accountId }: SignIn): boolean =>
      store
        .all('productions')
        .some((one) => one.accountId === accountId && isRoomOpen(one) && leads.find(one) === id) ||
      store
        .all('contributions')
        .some((one) => one.userId === accountId && !one.endReason && rooms.holds({ contributionId: one.id }, id)),
    dispose: () => clearInterval(clock),
  };
};
export type Productions = ReturnType<typeof createProductions>;
