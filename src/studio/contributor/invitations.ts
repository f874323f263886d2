import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { fieldsOf, isObjectId, textOf, trimmedText } from '../../../bridge/reading';
import type { AccountEvents } from '../../features/auth/session/accountEvents';
import { asksForNickname, type InviteNeeds, oneMore } from '../guests';
import {
  createStore,
  isBroadcasting,
  isContributing,
  isHoldingWebinar,
  type Notices,
  type Store,
  type StudioState,
  watch,
} from '../runtime';
import { joinsPhoneFromHere, setJoinsPhoneFromHere } from './phoneChoice';

const ASK_EVERY_MS = 4000;
const AFTER_DEADLINE_MS = 1000;
const NOT_REACHED = 'The service did not answer. The invitation is still open: approve it again.';
const UNANSWERED = 'This invitation is no longer available.';

/** Somebody wants this account in their show. */
export type Invitation = {
  id: string;
  title: string;
  ownerName: string;
  /** Until when it can be answered; 0 when nobody has said so. */
  respondBy: number;
  /** The account's own phone is live, and asks for this computer. */
  isOwnPhone: boolean;
  /** The operator has said once that the phone need not ask. */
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

const isWelcome = (state: StudioState): boolean =>
  state.user !== null && !isBroadcasting(state) && !isContributing(state) && !isHoldingWebinar(state);
const hasHandle = ({ user }: StudioState): boolean =>
  trimmedText(user?.nickname) !== '' && trimmedText(user?.category) !== '';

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

/** The invitations that wait for this account, one after the other. None is shown while something goes out. */
export const createInvitations = (given: Given) => {
  const { store, bridge, accountEvents, storage, notices, token } = given;
  const current = createStore<Invitation | undefined>(undefined);
  /** Answered or put aside: never offered again. */
  const done = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  /** "Don't ask me again" counts once the phone has the picture. */
  let isToBeRemembered = false;

  const joinsByItself = ({ autoJoin }: Invitation) => autoJoin && joinsPhoneFromHere(storage);
  const setTimer = (hasFailed = false) => {
    clearTimeout(timer);
    if (isOver || !isWelcome(store.getState())) return;
    const waiting = current.getState();
    const { respondBy = 0 } = waiting ?? {};
    const untilDeadline = respondBy && Math.max(0, respondBy - Date.now()) + AFTER_DEADLINE_MS;
    // No event will tell once more of what could not be read, or that there is a picture to join with.
    if (hasFailed || (waiting && joinsByItself(waiting)) || !accountEvents.isVero())
      timer = setTimeout(read, ASK_EVERY_MS);
    else if (untilDeadline) timer = setTimeout(read, untilDeadline);
  };
  const read = oneMore(async () => {
    if (isOver) return;
    const answer = await bridge.invitations?.pending?.({ token: token() }).catch(() => undefined);
    if (answer?.ok && isWelcome(store.getState())) {
      const next = readInvitations(answer.invitations).find(({ id }) => !done.has(id));
      current.update((before) => (before?.id === next?.id ? before : next));
      if (next && joinsByItself(next) && !given.refusal(true)) void approve(next, { isAsked: false });
    }
    setTimer(!answer?.ok);
  });
  const follow = () => {
    if (isWelcome(store.getState())) return void read();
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
    // Nobody has refused: the invitation is still open at the service.
    if (!answer || (!answer.ok && !answer.status && !answer.authInvalid)) {
      done.delete(invitation.id);
      void read();
      // A phone that need not ask is joined by itself as soon as the service answers.
      if (!joinsByItself(invitation)) notices.showNoticeModal({ title: 'Not joined yet', text: NOT_REACHED });
      return;
    }
    const text = (answer.ok === false && answer.message) || UNANSWERED;
    if (asksForNickname(text)) askForHandle(invitation);
    // Another computer was faster, and nobody has pressed anything here.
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
        // The way to the phone may have failed, and another one led into somebody else's show since.
        if (phase === 'vero' && isToBeRemembered && store.getState().contributorSession.isOwnPhone)
          void rememberChoice();
        if (phase === 'vero' || phase === 'idle') isToBeRemembered = false;
      },
    ),
  ];
  follow();

  return {
    store: current,
    /** The subscription must not end with the token that it was made with. */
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
      /** It stays open until its time is up. */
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
