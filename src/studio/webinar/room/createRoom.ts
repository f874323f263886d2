import type { PlannedWebinar } from '../../../../bridge/production';
import { createStore, patch, type Store } from '../../../store';
import { copyTextToClipboard } from '../../../ui';
import { type Guests, isWebinarOpen, wordsOf } from '../../guests';
import { isInviteSlot, type RelayRecord } from '../../remote';
import type { Notices, StudioState, StudioSystem } from '../../runtime';
import { switchBlockerOf } from '../../systems';
import { isPresent } from '../people/participants';
import type { EntrySettings, WebinarSettingsStore } from '../settings';

/** The service lets ninety-nine come by one link, and the host is the hundredth. */
const MOST_GUESTS = 99;
/** Why something cannot be done yet. */
export const OPENS_ROOM = 'Create the invite link to open the room';
const LINK_KEPT_MS = 24 * 60 * 60_000;

/** Decided for people who have gone: nobody who comes to the next room is on its stage unasked. */
const LAST_ROOM_OVER = { everyoneOnStage: false, micsLocked: false };

export type RoomQuestion = { about: 'end' } | { about: 'leave' } | { about: 'cancel'; plan: PlannedWebinar };
export type RoomState = {
  isOpening: boolean;
  question: RoomQuestion | null;
  isAnswering: boolean;
  /** Why the last answer could not be carried out. */
  error: string;
};

type Given = {
  store: Store<StudioState>;
  guests: Pick<Guests, 'links'> & { actions: Guests['actions'] };
  settings: WebinarSettingsStore;
  switchSystem: (system: StudioSystem) => boolean;
  /** Calls a planned webinar off. */
  cancelPlan: (plan: PlannedWebinar) => Promise<void>;
  plansChanged: () => void;
  notices: Pick<Notices, 'showNoticeModal'>;
};

/** A planned webinar has its link from the plan. */
const plannedLinkId = (productionId: string): string => `room:${productionId}`;

const isForEverybody = (relay: RelayRecord, productionId: string | undefined): boolean =>
  isInviteSlot(relay) &&
  relay.productionId === productionId &&
  relay.inviteWebinarRole === 'attendee' &&
  relay.inviteStatus !== 'revoked' &&
  relay.inviteStatus !== 'expired';

const expiryOf = ({ inviteExpiresAt = '' }: RelayRecord): number => Date.parse(inviteExpiresAt) || 0;

/** How many people would be sent home. */
export const countGuests = ({ relays }: Pick<StudioState, 'relays'>): number => relays.filter(isPresent).length;

/** Opens the doors of a webinar, hands out the one link, and closes them again. All of it counts when the service agrees. */
export const createRoom = ({ store, guests, settings, switchSystem, cancelPlan, plansChanged, notices }: Given) => {
  const room = createStore<RoomState>({ isOpening: false, question: null, isAnswering: false, error: '' });
  const { actions, links } = guests;
  let opening: Promise<void> | undefined;
  const hasLeft = () => store.getState().system === 'studio';

  const plannedLinkOf = ({ remoteProduction }: StudioState): string =>
    links.read(plannedLinkId(remoteProduction?.id ?? ''))?.universalLink ?? '';
  /** The link for everybody, which leads in while the doors are open; empty while there is none. */
  const linkOf = (state: StudioState): string => {
    if (!isWebinarOpen(state)) return '';
    const slots = state.relays.filter((relay) => isForEverybody(relay, state.remoteProduction?.id) && relay.inviteUrl);
    const [newest] = slots.sort((a, b) => expiryOf(b) - expiryOf(a));
    return newest?.inviteUrl || plannedLinkOf(state);
  };

  const open = async () => {
    const { entry } = settings.store.getState();
    const wasOpen = isWebinarOpen(store.getState());
    await actions.configureWebinar({
      ...{ state: 'open', ...entry, attendeesCanCamera: false },
      ...(!wasOpen && LAST_ROOM_OVER),
    });
    // A link works for a day: that of yesterday's room would end in the middle of today's.
    if (hasLeft() || (wasOpen ? linkOf : plannedLinkOf)(store.getState())) return;
    await actions.createRemoteCameraSlot({
      ...{ name: 'Webinar', role: 'guest', webinarRole: 'attendee', maxUses: MOST_GUESTS },
      ...{ requireVarNeloAuth: false, allowBackstageChat: true, reserveSeats: false },
    });
  };
  /** One opening, however often it is asked for. */
  const ensureOpen = (): Promise<void> => {
    if (isWebinarOpen(store.getState()) && linkOf(store.getState())) return Promise.resolve();
    patch(room, { isOpening: true });
    opening ??= open().finally(() => {
      opening = undefined;
      patch(room, { isOpening: false });
    });
    return opening;
  };

  /** The host has gone back to the Studio, and doors that were just being opened must not stay open without them. */
  const closeBehind = async () => {
    await opening?.catch(() => {});
    if (!hasLeft()) return;
    await actions.closeWebinarRoom().catch((failure) => {
      const text = wordsOf(failure, 'The service did not answer. Try again.');
      if (isWebinarOpen(store.getState())) notices.showNoticeModal({ title: 'The webinar is still open', text });
    });
  };
  const leave = async () => {
    const blocker = switchBlockerOf(store.getState());
    if (blocker) throw new Error(blocker);
    if (isWebinarOpen(store.getState()) && countGuests(store.getState()) > 0) await actions.endRemoteProduction();
    else await actions.closeWebinarRoom();
    switchSystem('studio');
  };
  const ask = (question: RoomQuestion) => patch(room, { question, error: '' });

  return {
    store: room,
    linkOf,
    actions: {
      /** Puts the link on the clipboard, and opens the room first when it is closed. Fails with the reason. */
      copyInvite: async (): Promise<void> => {
        await ensureOpen();
        if (hasLeft()) return;
        await copyTextToClipboard(linkOf(store.getState()));
      },
      /** What holds for all: shown when it is so, and kept for the next room. */
      setEntry: async (name: keyof EntrySettings, isOn: boolean): Promise<void> => {
        if (isWebinarOpen(store.getState())) await actions.configureWebinar({ [name]: isOn });
        settings.setEntry(name, isOn);
      },
      lockMics: (micsLocked: boolean): Promise<void> => actions.configureWebinar({ micsLocked }),
      setMeetingMode: (everyoneOnStage: boolean): Promise<void> => actions.configureWebinar({ everyoneOnStage }),
      /** Whoever has been sent away may be back with another account: from now on somebody looks who comes. */
      removePerson: async (relayId: string): Promise<void> => {
        const removed = actions.revokeRemoteCameraSlot(relayId);
        if (store.getState().remoteProduction?.webinar?.waitingRoom === false)
          actions.configureWebinar({ waitingRoom: true }).catch((failure) => {
            const text = `People still come in without being asked for. ${wordsOf(failure, '')}`.trim();
            notices.showNoticeModal({ title: 'The waiting room is still off', text });
          });
        await removed;
      },

      requestEnd: () => ask({ about: 'end' }),
      requestLeave: () => {
        if (isWebinarOpen(store.getState())) return ask({ about: 'leave' });
        if (switchSystem('studio')) void closeBehind();
      },
      requestCancel: (plan: PlannedWebinar) => ask({ about: 'cancel', plan }),
      dropQuestion: () => patch(room, { question: null }),
      /** Yes. What the service refuses has not happened, and the question stays with the reason. */
      answerQuestion: async (): Promise<void> => {
        const { question, isAnswering } = room.getState();
        if (!question || isAnswering) return;
        patch(room, { isAnswering: true, error: '' });
        try {
          if (question.about === 'cancel') await cancelPlan(question.plan);
          else await (question.about === 'end' ? actions.endRemoteProduction() : leave());
          patch(room, { isAnswering: false, question: null });
          plansChanged();
        } catch (failure) {
          const error = wordsOf(failure, 'The service did not answer. Try again.');
          patch(room, { isAnswering: false, error });
          const title = question.about === 'cancel' ? 'The webinar was not called off' : 'The webinar is still open';
          if (room.getState().question !== question) notices.showNoticeModal({ title, text: error });
        }
      },

      /** Everything that could be refused is looked at before anything changes. */
      openPlanned: async ({ production, link }: PlannedWebinar): Promise<void> => {
        const blocker = store.getState().system === 'studio' ? switchBlockerOf(store.getState()) : undefined;
        if (blocker) return notices.showNoticeModal({ title: 'The webinar cannot be opened now', text: blocker });
        if (!actions.openWebinarProduction(production)) {
          const text = 'End the webinar running now before opening another one.';
          return notices.showNoticeModal({ title: 'A webinar is running', text });
        }
        const expiresAt = new Date(Date.now() + LINK_KEPT_MS).toISOString();
        if (link) links.remember({ id: plannedLinkId(production.id), ...link, expiresAt });
        switchSystem('varbinar');
        try {
          await ensureOpen();
        } catch (failure) {
          const text = wordsOf(failure, 'The service did not answer. Try again.');
          notices.showNoticeModal({ title: 'The webinar could not be opened', text });
        }
        plansChanged();
      },
    },
  };
};
