import type { PlannedWebinar } from '../../../../bridge/guests/production';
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

/**
 * `open`: somebody has followed the link of a planned webinar. `instead`: its time has come, and a new room would have
 * another link. `clear`: guests of the Studio are in its way.
 */
export type RoomQuestion =
  { about: 'end' | 'leave' } | { about: 'cancel' | 'open' | 'instead' | 'clear'; plan: PlannedWebinar };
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
  /** A planned webinar that begins soon, or should have begun. */
  duePlan: () => PlannedWebinar | undefined;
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

/** Who would be sent home. */
export const guestsInside = ({ relays }: Pick<StudioState, 'relays'>): string[] =>
  relays.filter(isPresent).map(({ guestName, name }) => guestName || name);
/** The link of a planned webinar outlives its rehearsals. */
export const isBeforeItsTime = ({ remoteProduction }: StudioState): boolean =>
  Date.parse(remoteProduction?.webinar?.scheduledFor ?? '') > Date.now();

const STILL_SO: Record<RoomQuestion['about'], string> = {
  end: 'The webinar is still open',
  leave: 'The webinar is still open',
  cancel: 'The webinar was not called off',
  open: 'The webinar could not be opened',
  instead: 'The webinar could not be opened',
  clear: 'The webinar could not be opened',
};

/** Opens the doors of a webinar, hands out the one link, and closes them again. All of it counts when the service agrees. */
export const createRoom = (given: Given) => {
  const { store, guests, settings, switchSystem, cancelPlan, plansChanged, duePlan, notices } = given;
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
    // Another Studio may have opened it: what holds there is not changed by asking for its link.
    if (!wasOpen)
      await actions.configureWebinar({ state: 'open', ...entry, attendeesCanCamera: false, ...LAST_ROOM_OVER });
    // A link works for a day: that of yesterday's room would end in the middle of today's.
    if (hasLeft() || (wasOpen ? linkOf : plannedLinkOf)(store.getState())) return;
    await actions.createRemoteCameraSlot({
      name: 'Webinar',
      role: 'guest',
      webinarRole: 'attendee',
      maxUses: MOST_GUESTS,
      requireVarNeloAuth: false,
      allowBackstageChat: true,
      reserveSeats: false,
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
    const state = store.getState();
    const blocker = switchBlockerOf(state);
    if (blocker) throw new Error(blocker);
    // Whoever has come to a rehearsal is sent home by the doors that close, and the link goes on.
    const endsWithGuests = isWebinarOpen(state) && guestsInside(state).length > 0 && !isBeforeItsTime(state);
    await (endsWithGuests ? actions.endRemoteProduction() : actions.closeWebinarRoom());
  };

  /** Tells whoever waits for it which room the operator wants; nothing when they want none. */
  let choose: (wantsPlanned?: boolean) => void = () => {};
  const ask = (question: RoomQuestion | null) => {
    choose();
    patch(room, { question, error: '' });
  };
  const wantsPlanned = (plan: PlannedWebinar): Promise<boolean | undefined> => {
    ask({ about: 'instead', plan });
    return new Promise((resolve) => {
      choose = resolve;
    });
  };

  /** Everything that could be refused is looked at before anything changes. */
  const openPlanned = async (plan: PlannedWebinar): Promise<void> => {
    const { production, link } = plan;
    const blocker = store.getState().system === 'studio' ? switchBlockerOf(store.getState()) : undefined;
    if (blocker) return notices.showNoticeModal({ title: 'The webinar cannot be opened now', text: blocker });
    if (!actions.openWebinarProduction(production)) {
      if (!isWebinarOpen(store.getState())) return ask({ about: 'clear', plan });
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
  };

  const carryOut = async (question: RoomQuestion) => {
    if (question.about === 'cancel') return cancelPlan(question.plan);
    if (question.about === 'leave') return leave();
    if (question.about === 'end' || question.about === 'clear') return actions.endRemoteProduction();
  };
  /** The answer was lost, and what it was about has happened. */
  const isDoneAnyway = ({ about }: RoomQuestion) =>
    (about === 'end' || about === 'leave') && !isWebinarOpen(store.getState());

  return {
    store: room,
    linkOf,
    actions: {
      /**
       * Puts the link on the clipboard, and opens the room first when it is closed. Fails with the reason. False when the
       * operator has thought better of it.
       */
      copyInvite: async (): Promise<boolean> => {
        const plan = isWebinarOpen(store.getState()) ? undefined : duePlan();
        if (plan && plan.production.id !== store.getState().remoteProduction?.id) {
          const isWanted = await wantsPlanned(plan);
          if (isWanted) await openPlanned(plan);
          if (isWanted === undefined || (isWanted && !isWebinarOpen(store.getState()))) return false;
        }
        await ensureOpen();
        if (hasLeft()) return false;
        await copyTextToClipboard(linkOf(store.getState()));
        return true;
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
      /** Its link has been followed, perhaps by a page that wants the host on air: nobody comes in before the answer. */
      requestOpen: (plan: PlannedWebinar) => {
        const { id } = store.getState().remoteProduction ?? {};
        if (isWebinarOpen(store.getState()) && id === plan.production.id) void openPlanned(plan);
        else ask({ about: 'open', plan });
      },
      dropQuestion: () => ask(null),
      /** No. Of two rooms, that is the new one. */
      declineQuestion: () => {
        choose(false);
        ask(null);
      },
      /** Yes. What the service refuses has not happened, and the question stays with the reason. */
      answerQuestion: async (): Promise<void> => {
        const { question, isAnswering } = room.getState();
        if (!question || isAnswering) return;
        if (question.about === 'instead') choose(true);
        patch(room, { isAnswering: true, error: '' });
        try {
          await carryOut(question).catch((failure) => {
            if (!isDoneAnyway(question)) throw failure;
          });
          patch(room, { isAnswering: false, question: null });
          if (question.about === 'leave') switchSystem('studio');
          if (question.about === 'open' || question.about === 'clear') await openPlanned(question.plan);
          plansChanged();
        } catch (failure) {
          const error = wordsOf(failure, 'The service did not answer. Try again.');
          patch(room, { isAnswering: false, error });
          if (room.getState().question !== question)
            notices.showNoticeModal({ title: STILL_SO[question.about], text: error });
        }
      },
      openPlanned,
    },
  };
};
