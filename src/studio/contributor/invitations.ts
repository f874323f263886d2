import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { fieldsOf, isObjectId, textOf, trimmedText } from '../../../bridge/reading';
import type { AccountEvents } from '../../features/auth/session/accountEvents';
import { asksForNickname, type InviteNeeds, oneMore } from '../guests';
import {
  createStore,
  isBroadcasting,
  isContributing,
  isHoldingWebinar,
  isInAnothersShow,
  type Notices,
  type Store,
  type StudioState,
  watch,
} from '../runtime';
import { isMasterSilent, listenersOf } from '../sound';
import { joinsPhoneFromHere, setJoinsPhoneFromHere } from './phoneChoice';

const ASK_EVERY_MS = 4000;
const AFTER_DEADLINE_MS = 1000;
const NOT_REACHED = 'The service did not answer. The invitation is still open: approve it again.';
const UNANSWERED = 'This invitation is no longer available.';

/** An invitation of this account to another show. */
export type Invitation = {
  id: string;
  title: string;
  ownerName: string;
  /** The deadline for an answer, or 0 if there is none. */
  respondBy: number;
  /** The operator's own phone is live and invites this computer. */
  isOwnPhone: boolean;
  /** The operator has chosen to join their phone without a question. */
  autoJoin: boolean;
};

export const readInvitations = (given: readonly unknown[]): Invitation[] =>
  given.map(fieldsOf).flatMap(({ id, production, owner, respondBy, ownVero, autoJoin }) =>
    isObjectId(textOf(id))
      ? {
          id: textOf(id),
          title: trimmedText(fieldsOf(production).title),
          ownerName: trimmedText(fieldsOf(owner).name) || 'A VarNelo host',
          respondBy: Date.parse(textOf(respondBy)) || 0,
          isOwnPhone: ownVero === true,
          autoJoin: ownVero === true && autoJoin === true,
        }
      : [],
  );

/** The operator's own phone counts as no show: its next live continues the last one. */
const isShowing = (state: StudioState): boolean =>
  isBroadcasting(state) || isHoldingWebinar(state) || isInAnothersShow(state);
const isWelcome = (state: StudioState): boolean => state.user !== null && !isShowing(state) && !isContributing(state);
const hasHandle = ({ user }: StudioState): boolean =>
  trimmedText(user?.nickname) !== '' && trimmedText(user?.category) !== '';

/**
 * A recording, a talk with guests, or whatever "Mute Vero" keeps from an audience: it reaches the phone's viewers only
 * by a press.
 */
const mayBePrivate = (state: StudioState): boolean => listenersOf(state) !== 'none' || isMasterSilent(state.channels);

type Given = Pick<InviteNeeds, 'askForNickname'> & {
  store: Store<StudioState>;
  bridge: Pick<VarNeloBridge, 'invitations' | 'inviteSettings'>;
  accountEvents: AccountEvents;
  storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  token: () => string;
  notices: Pick<Notices, 'showNoticeModal'>;
  refusal: (isOwnPhone: boolean) => string;
  openContributionJoin: (options?: { keepMessage?: boolean }) => void;
  resolve: (inviteCode: string, isOwnPhone?: boolean) => Promise<boolean>;
  join: () => Promise<void>;
};

/** Shows the invitations to this account, one at a time, but none while Studio is busy with a show of its own. */
export const createInvitations = (given: Given) => {
  const { store, bridge, accountEvents, storage, notices, token } = given;
  const current = createStore<Invitation | undefined>(undefined);
  /** The ids of invitations that were answered or closed. They are not shown again. */
  const done = new Set<string>();
  /** The ids of invitations that are never accepted by themselves. */
  const asked = new Set<string>();
  /** A show has run since the invitations were last read. */
  let hasEndedShow = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  /** "Don't ask me again" is saved only when the phone gets the picture. */
  let isToBeRemembered = false;

  const joinsByItself = ({ id, autoJoin }: Invitation) => autoJoin && joinsPhoneFromHere(storage) && !asked.has(id);
  const setTimer = (hasFailed = false) => {
    clearTimeout(timer);
    if (isOver || !isWelcome(store.getState())) return;
    const waiting = current.getState();
    const { respondBy = 0 } = waiting ?? {};
    const untilDeadline = respondBy && Math.max(0, respondBy - Date.now()) + AFTER_DEADLINE_MS;
    // Read again soon where no event will help: after a failure, or while an automatic join waits for a picture to
    // send.
    if (hasFailed || (waiting && joinsByItself(waiting)) || !accountEvents.isVero())
      timer = setTimeout(read, ASK_EVERY_MS);
    else if (untilDeadline) timer = setTimeout(read, untilDeadline);
  };
  const read = oneMore(async () => {
    if (isOver) return;
    const answer = await bridge.invitations?.pending?.({ token: token() }).catch(() => undefined);
    if (answer?.ok && isWelcome(store.getState())) {
      const invitations = readInvitations(answer.invitations);
      // Otherwise END VERO, or the last guest who leaves, would put the room on the phone's live.
      if (hasEndedShow || mayBePrivate(store.getState())) for (const { id } of invitations) asked.add(id);
      hasEndedShow = false;
      const next = invitations.find(({ id }) => !done.has(id));
      current.update((before) => (before?.id === next?.id ? before : next));
      // Just after a start, guests may be there who are not listed yet.
      const isReady = store.getState().isGuestListRead && !given.refusal(true);
      if (next && joinsByItself(next) && isReady) void approve(next, { isAsked: false });
    }
    setTimer(!answer?.ok);
  });
  const follow = () => {
    if (isWelcome(store.getState())) return void read();
    hasEndedShow ||= isShowing(store.getState());
    current.update(() => undefined);
    setTimer();
  };

  const putAside = ({ id }: Invitation) => {
    done.add(id);
    current.update(() => undefined);
    void read();
  };
  const joinPhone = async (inviteCode: string) => {
    if (await given.resolve(inviteCode, true)) await given.join();
    if (!isContributing(store.getState())) given.openContributionJoin({ keepMessage: true });
  };
  const accept = async (invitation: Invitation, isAsked = true) => {
    const { id: inviteId, isOwnPhone } = invitation;
    const answer = await bridge.invitations?.accept?.({ token: token(), inviteId }).catch(() => undefined);
    if (answer?.ok && answer.inviteCode) {
      if (isOwnPhone) return joinPhone(answer.inviteCode);
      given.openContributionJoin();
      await given.resolve(answer.inviteCode);
      return;
    }
    // The service has not refused, so the invitation is still open.
    if (!answer || (!answer.ok && !answer.status && !answer.authInvalid)) {
      done.delete(invitation.id);
      // An automatic join is repeated after a pause, until the service answers.
      if (joinsByItself(invitation)) return setTimer(true);
      void read();
      notices.showNoticeModal({ title: 'Not joined yet', text: NOT_REACHED });
      return;
    }
    const text = (answer.ok === false && answer.message) || UNANSWERED;
    if (asksForNickname(text)) askForHandle(invitation);
    // After an automatic join, say nothing: another computer was probably faster.
    else if (isAsked) notices.showNoticeModal({ title: 'Cannot join', text });
  };
  const askForHandle = (invitation: Invitation) => {
    bridge.invitations?.hold?.({ token: token(), inviteId: invitation.id }).catch(() => {});
    given.askForNickname({
      actionLabel: 'Join now',
      onReady: () => void accept(invitation),
      onCancel: () => {
        done.delete(invitation.id);
        void read();
      },
    });
  };
  const approve = async (invitation: Invitation, { remembers = false, isAsked = true } = {}) => {
    isToBeRemembered = remembers;
    putAside(invitation);
    if (hasHandle(store.getState())) await accept(invitation, isAsked);
    else askForHandle(invitation);
  };

  const rememberChoice = async () => {
    setJoinsPhoneFromHere(storage, true);
    const asked = { token: token(), autoJoinOwnVero: true };
    const answer = await bridge.inviteSettings?.setAutoJoinOwnVero?.(asked).catch(() => undefined);
    if (answer?.ok) return;
    notices.showNoticeModal({
      title: 'Your phone will ask again',
      text: answer?.message || 'Your choice could not be saved. Try again.',
    });
  };

  const listen = () => accountEvents.listen(token(), (kind) => void (kind === 'invitations' && read()));
  let stopListening = listen();
  const stops = [
    accountEvents.watch(() => void read()),
    watch(store, isWelcome, follow),
    watch(
      store,
      ({ contributorSession }) => contributorSession.phase,
      (phase) => {
        // Check that this is the phone: joining it may have failed, and the operator may have joined another show
        // since.
        if (phase === 'vero' && isToBeRemembered && store.getState().contributorSession.isOwnPhone)
          void rememberChoice();
        if (phase === 'vero' || phase === 'idle') isToBeRemembered = false;
      },
    ),
  ];
  follow();

  return {
    store: current,
    /** Subscribes again, because a subscription ends with its token. */
    tokenRenewed: () => {
      const before = stopListening;
      stopListening = listen();
      before();
    },
    actions: {
      approveInvitation: approve,
      declineInvitation: (invitation: Invitation) => {
        putAside(invitation);
        bridge.invitations?.decline?.({ token: token(), inviteId: invitation.id }).catch(() => {});
      },
      /** Closes the question without an answer. The invitation stays open until its deadline. */
      closeInvitation: putAside,
    },
    dispose: () => {
      isOver = true;
      clearTimeout(timer);
      stopListening();
      for (const stop of stops) stop();
    },
  };
};
