import type { PlannedWebinar } from '../../../../bridge/guests/production';
import { createStore, patch, type Store, watch } from '../../../store';
import { copyTextToClipboard } from '../../../ui';
import { type Guests, isWebinarOpen, openProductionId, wordsOf } from '../../guests';
import { guestNameOf, isInviteSlot, type RelayRecord } from '../../remote';
import { isHoldingWebinar, type Notices, type StudioState, type StudioSystem } from '../../runtime';
import { switchBlockerOf } from '../../systems';
import { isPresent } from '../people/participants';
import type { EntrySettings, WebinarSettingsStore } from '../settings';

/** A room holds a hundred people, including the host. */
const MOST_GUESTS = 99;
/** The hint on controls that need an open room. */
export const OPENS_ROOM = 'Create the invite link to open the room';
const LINK_KEPT_MS = 24 * 60 * 60_000;
const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 60_000;

/** A new room starts without these settings of the last one, so that nobody is put on the stage unasked. */
const LAST_ROOM_OVER = { everyoneOnStage: false, micsLocked: false };

/**
 * `open`: the host has opened the link of a scheduled webinar. `instead`: the host opens a new room while a webinar is
 * scheduled, which has another link. `clear`: guests of Studio's own production have to leave first.
 */
export type RoomQuestion =
  { about: 'end' | 'leave' } | { about: 'cancel' | 'open' | 'instead' | 'clear'; plan: PlannedWebinar };
/** `close`: the room closes, and the link works again when it opens. */
type RoomAnswer = 'yes' | 'close';
export type RoomState = {
  isOpening: boolean;
  question: RoomQuestion | null;
  /** The answer that is being carried out. */
  answering: RoomAnswer | null;
  /** Why the last answer could not be carried out. */
  error: string;
};

type Given = {
  store: Store<StudioState>;
  guests: Pick<Guests, 'links'> & { actions: Guests['actions'] };
  settings: WebinarSettingsStore;
  switchSystem: (system: StudioSystem) => boolean;
  /** Cancels a scheduled webinar. */
  cancelPlan: (plan: PlannedWebinar) => Promise<void>;
  /** If the service does not answer, the known list stays. */
  readPlans: () => Promise<void>;
  findPlan: (productionId: string) => PlannedWebinar | undefined;
  /** The scheduled webinar in front of which people may be waiting. */
  nearestPlan: () => PlannedWebinar | undefined;
  notices: Pick<Notices, 'showNoticeModal'>;
};

/** The key under which the link of a scheduled webinar is stored. */
const plannedLinkId = (productionId: string): string => `room:${productionId}`;

const isForEverybody = (relay: RelayRecord, productionId: string | undefined): boolean =>
  isInviteSlot(relay) &&
  relay.productionId === productionId &&
  relay.inviteWebinarRole === 'attendee' &&
  relay.inviteStatus !== 'revoked' &&
  relay.inviteStatus !== 'expired';

const expiryOf = ({ inviteExpiresAt = '' }: RelayRecord): number => Date.parse(inviteExpiresAt) || 0;

/** The names of those who are inside or at the door. */
export const guestsInside = ({ relays }: Pick<StudioState, 'relays'>): string[] =>
  relays.filter(isPresent).map(guestNameOf);
/** Whether a scheduled webinar is open for a rehearsal. Its link continues to work afterwards. */
export const isBeforeItsTime = ({ remoteProduction }: StudioState): boolean =>
  Date.parse(remoteProduction?.webinar?.scheduledFor ?? '') > Date.now();
/**
 * Whether the webinar ends for people who have come to it when the host leaves. Guests of Studio's own show stay with
 * the host, except in a scheduled webinar, which is a production of its own.
 */
export const endsByLeaving = (state: StudioState): boolean => {
  const isScheduled = Boolean(state.remoteProduction?.webinar?.scheduledFor);
  const isLost = (relay: RelayRecord) => isPresent(relay) && (isScheduled || Boolean(relay.webinarRole));
  return isHoldingWebinar(state) && !isBeforeItsTime(state) && state.relays.some(isLost);
};

const STILL_SO: Record<RoomQuestion['about'], string> = {
  end: 'The webinar is still open',
  leave: 'The webinar is still open',
  cancel: 'The webinar was not called off',
  open: 'The webinar could not be opened',
  instead: 'The webinar could not be opened',
  clear: 'The webinar could not be opened',
};

/**
 * Opens the room of a webinar, hands out its link and closes it. Each change counts once the service has confirmed it.
 */
export const createRoom = (given: Given) => {
  const { store, guests, settings, switchSystem, cancelPlan, readPlans, findPlan, nearestPlan, notices } = given;
  const room = createStore<RoomState>({ isOpening: false, question: null, answering: null, error: '' });
  const { actions, links } = guests;
  let opening: Promise<void> | undefined;
  let closing: ReturnType<typeof setTimeout> | undefined;
  const hasLeft = () => store.getState().system === 'studio';
  // Who switches it off lets in the people of this webinar, not those who try the link before the next one.
  const stopWatchingRoom = watch(store, isWebinarOpen, (isOpen) => {
    if (!isOpen) settings.setEntry('waitingRoom', true);
  });

  const plannedLinkOf = ({ remoteProduction }: StudioState): string =>
    links.read(plannedLinkId(remoteProduction?.id ?? ''))?.universalLink ?? '';
  /** The link of the open room, or an empty text. */
  const linkOf = (state: StudioState): string => {
    if (!isWebinarOpen(state)) return '';
    const slots = state.relays.filter((relay) => isForEverybody(relay, state.remoteProduction?.id) && relay.inviteUrl);
    const [newest] = slots.sort((a, b) => expiryOf(b) - expiryOf(a));
    return newest?.inviteUrl || plannedLinkOf(state);
  };

  const open = async () => {
    const { entry } = settings.store.getState();
    const wasOpen = isWebinarOpen(store.getState());
    // Another Studio may have opened it already. Copying its link must not change its settings.
    if (!wasOpen)
      await actions.configureWebinar({ state: 'open', ...entry, attendeesCanCamera: false, ...LAST_ROOM_OVER });
    // Create a new link for each room: it works for a day, so an older one could expire during the webinar.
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
  /** Opens the room if necessary. Simultaneous calls share one opening. */
  const ensureOpen = (): Promise<void> => {
    if (isWebinarOpen(store.getState()) && linkOf(store.getState())) return Promise.resolve();
    patch(room, { isOpening: true });
    opening ??= open().finally(() => {
      opening = undefined;
      patch(room, { isOpening: false });
    });
    return opening;
  };

  /** Closes a room that the host has left. Tries again until the service has answered. */
  const closeBehind = async (waitMs = FIRST_RETRY_MS) => {
    clearTimeout(closing);
    await opening?.catch(() => {});
    if (!hasLeft()) return;
    await actions.closeWebinarRoom().catch(() => {
      closing = setTimeout(closeBehind, waitMs, Math.min(waitMs * 2, LONGEST_RETRY_MS));
    });
  };
  const leave = async (answer: RoomAnswer) => {
    const state = store.getState();
    const blocker = switchBlockerOf(state);
    if (blocker) throw new Error(blocker);
    // Ending the production would also end the link.
    await (answer === 'yes' && endsByLeaving(state) ? actions.endRemoteProduction() : actions.closeWebinarRoom());
  };

  /**
   * Answers the question "instead", for which `wantsPlanned` waits: true for the scheduled webinar (`answerQuestion`), false
   * for a new room (`declineQuestion`), and no value for neither, because the host has closed the question or another one
   * takes its place (`ask`). Only the first answer counts.
   */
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

  /** One may have been scheduled or opened on another computer. The host waits for the answer. */
  const readPlansNow = async () => {
    patch(room, { isOpening: true });
    await readPlans();
    patch(room, { isOpening: opening !== undefined });
  };
  /** Checks everything that could prevent it before it changes anything. */
  const openPlanned = async (known: PlannedWebinar): Promise<void> => {
    // The known plan may be from a rehearsal. Its room was open then, and would not be opened again.
    await readPlansNow();
    const blocker = store.getState().system === 'studio' ? switchBlockerOf(store.getState()) : undefined;
    if (blocker) return notices.showNoticeModal({ title: 'The webinar cannot be opened now', text: blocker });
    const plan = findPlan(known.production.id) ?? known;
    const { production, link } = plan;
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
    void readPlans();
  };

  const carryOut = async (question: RoomQuestion, answer: RoomAnswer) => {
    if (question.about === 'cancel') return cancelPlan(question.plan);
    if (question.about === 'leave') return leave(answer);
    if (answer === 'close') return actions.closeWebinarRoom();
    if (question.about === 'end' || question.about === 'clear') return actions.endRemoteProduction();
  };
  /** The request failed, but the room has closed: only the answer was lost. */
  const isDoneAnyway = ({ about }: RoomQuestion) =>
    (about === 'end' || about === 'leave') && !isWebinarOpen(store.getState());

  return {
    store: room,
    linkOf,
    actions: {
      /**
       * Copies the link, and opens the room first if it is closed. Throws an error with the reason. Returns false if
       * the operator has cancelled.
       */
      copyInvite: async (): Promise<boolean> => {
        if (!isWebinarOpen(store.getState())) await readPlansNow();
        if (hasLeft()) return false;
        const plan = isWebinarOpen(store.getState()) ? undefined : nearestPlan();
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
      /** Changes a rule for everybody. All but the waiting room stay so for the next room. */
      setEntry: async (name: keyof EntrySettings, isOn: boolean): Promise<void> => {
        if (isWebinarOpen(store.getState())) await actions.configureWebinar({ [name]: isOn });
        settings.setEntry(name, isOn);
      },
      lockMics: (micsLocked: boolean): Promise<void> => actions.configureWebinar({ micsLocked }),
      /** Also turns the waiting room on, because the person could come back with another account. */
      removePerson: async (relayId: string): Promise<void> => {
        const removed = actions.revokeRemoteCameraSlot(relayId);
        if (store.getState().remoteProduction?.webinar?.waitingRoom === false)
          actions.configureWebinar({ waitingRoom: true }).catch((failure) => {
            const text = `People can still join without your approval. ${wordsOf(failure, '')}`.trim();
            notices.showNoticeModal({ title: 'The waiting room is still off', text });
          });
        await removed;
      },

      requestEnd: () => ask({ about: 'end' }),
      requestLeave: () => {
        if (isHoldingWebinar(store.getState())) return ask({ about: 'leave' });
        if (switchSystem('studio')) void closeBehind();
      },
      /** The service does not answer. Nothing more is sent to the people in the room, and it is closed later. */
      leaveAnyway: () => {
        ask(null);
        if (switchSystem('studio')) void closeBehind();
      },
      /** Before Studio closes or the operator signs out: nobody may come in afterwards. */
      closeForExit: async (): Promise<void> => {
        if (isHoldingWebinar(store.getState())) await actions.closeWebinarRoom().catch(() => {});
      },
      requestCancel: (plan: PlannedWebinar) => {
        const isHeldHere =
          isHoldingWebinar(store.getState()) && openProductionId(store.getState()) === plan.production.id;
        ask(isHeldHere ? { about: 'end' } : { about: 'cancel', plan });
      },
      /** Asks first: any web page could have opened the link, and people could join at once. */
      requestOpen: (plan: PlannedWebinar) => {
        const { id } = store.getState().remoteProduction ?? {};
        if (isWebinarOpen(store.getState()) && id === plan.production.id) void openPlanned(plan);
        else ask({ about: 'open', plan });
      },
      dropQuestion: () => ask(null),
      /** Answers no. For "instead", that means a new room. */
      declineQuestion: () => {
        choose(false);
        ask(null);
      },
      /** If the service refuses, the question stays and shows the reason. */
      answerQuestion: async (answer: RoomAnswer = 'yes'): Promise<void> => {
        const { question, answering } = room.getState();
        if (!question || answering) return;
        if (question.about === 'instead') choose(true);
        patch(room, { answering: answer, error: '' });
        try {
          await carryOut(question, answer).catch((failure) => {
            if (!isDoneAnyway(question)) throw failure;
          });
          // Opening the planned webinar may have asked the next question already.
          const isAnswered = room.getState().question === question;
          patch(room, { answering: null, ...(isAnswered && { question: null }) });
          if (question.about === 'leave' && switchSystem('studio')) void closeBehind();
          if (question.about === 'open' || question.about === 'clear') await openPlanned(question.plan);
          void readPlans();
        } catch (failure) {
          const error = wordsOf(failure, 'The service did not answer. Try again.');
          patch(room, { answering: null, error });
          if (room.getState().question !== question)
            notices.showNoticeModal({ title: STILL_SO[question.about], text: error });
        }
      },
      openPlanned,
    },
    dispose: () => {
      clearTimeout(closing);
      stopWatchingRoom();
    },
  };
};
