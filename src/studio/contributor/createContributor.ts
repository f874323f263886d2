import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { requestOfStudio } from '../../config/windowEvents';
import type { AccountEvents } from '../../features/auth/session/accountEvents';
import { within } from '../broadcast';
import type { Feeds } from '../feeds';
import { createProductionCalls, type Guests, type InviteNeeds } from '../guests';
import type { Program } from '../program';
import {
  createArea,
  createAttempt,
  type DialogActions,
  isBroadcasting,
  isContributing,
  type Notices,
  patch,
  type RunningAttempt,
  type Store,
  type StudioState,
  watch,
} from '../runtime';
import { type Contribution, runContribution } from './contribution';
import { type EndReason, veroEndedNotice } from './endReason';
import { createInvitations } from './invitations';
import { createJoining } from './joining';
import { joinRefusal } from './joinRefusal';
import type { SendingMeans } from './sending';
import { patchSession, resetSession } from './session';

/**
 * The code of the show that Studio joins, for a reload of the page. Whoever was invited by name has no link to come back
 * by.
 */
const INVITE_KEY = 'varnelo:joined-show';
/** The name under which Studio joined last. Whoever comes back under another one has to wait at the door. */
const NAME_KEY = 'varnelo:joined-as';
/** Only a lost line has ended Studio's part, so the same code leads back. */
const MAY_RETURN: readonly EndReason[] = ['away', 'host-gone'];
/** After this time, the operator is back in their own workspace even if the service has not answered. */
const GOODBYE_WITHIN_MS = 2000;

type Given = Pick<InviteNeeds, 'askForNickname'> & {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  accountEvents: AccountEvents;
  storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  /** Survives a reload of the page, but not the window. */
  windowStorage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  program: Pick<Program, 'onAir' | 'createBroadcastRenderer'>;
  sound: Pick<SendingMeans['output'], 'tapMaster' | 'carriesSound'>;
  feeds: Pick<Feeds, 'sources'>;
  guests: Pick<Guests, 'followRoom'>;
  dialogs: DialogActions;
  /** Closes the dialog for destinations, which cannot be changed while Studio is a guest. */
  closeBroadcastHub: () => void;
  notices: Pick<Notices, 'showNoticeModal'>;
  token: () => string;
  onTokenRefused: () => void;
  publish: SendingMeans['publish'];
  addLog: (line: string) => void;
};

/** Studio as a guest in another show. */
export const createContributor = (given: Given) => {
  const { store, bridge, program, sound, feeds, dialogs, notices, windowStorage, token, addLog } = given;
  const ask = createProductionCalls({ host: bridge.production, token, onTokenRefused: given.onTokenRefused });
  const { createBroadcastRenderer } = program;
  const output = { createBroadcastRenderer, tapMaster: sound.tapMaster, carriesSound: sound.carriesSound };
  const session = () => store.getState().contributorSession;
  /** The current attempt to look up an invite or to take part in a show. There is only one at a time. */
  let running: RunningAttempt | undefined;
  let contribution: Contribution | undefined;

  const end = () => {
    running?.end();
    running = undefined;
    contribution = undefined;
  };
  const begin = (): RunningAttempt => {
    end();
    running = createAttempt();
    return running;
  };
  const backToOwnShow = () => {
    dialogs.closeDialog('join');
    const { inviteCode, isOwnPhone } = session();
    // "Join production" then has the way back, also for somebody who was invited by name.
    resetSession(store, isOwnPhone ? {} : { inviteCode });
  };
  const forgetInvite = () => windowStorage.removeItem(INVITE_KEY);
  const onEnded = (reason: EndReason) => {
    const { isWaitingAtDoor } = session();
    end();
    if (!MAY_RETURN.includes(reason)) forgetInvite();
    backToOwnShow();
    addLog(`[contributor] the live ended for this guest (${reason}). Back to the own workspace.`);
    notices.showNoticeModal(veroEndedNotice(reason, isWaitingAtDoor));
  };

  const refusal = (isOwnPhone = session().isOwnPhone): string =>
    joinRefusal({
      state: store.getState(),
      onAir: program.onAir.getState().composition,
      captured: feeds.sources.getState(),
      isOwnPhone,
    });
  const joining = createJoining({
    ...given,
    ask,
    begin,
    refusal,
    hostOwnWebinar: (webinar) => {
      dialogs.closeDialog('join');
      resetSession(store);
      requestOfStudio('varnelo:open-own-webinar', webinar);
    },
    enter: (joined, attempt) => {
      const means = { output, publish: given.publish, host: bridge.stream ?? {}, addLog };
      const { followRoom } = given.guests;
      contribution = runContribution({ store, ask, means, token, followRoom, onEnded, addLog }, attempt, joined);
    },
  });

  const openContributionJoin = ({ keepMessage = false } = {}) => {
    const state = store.getState();
    if (isBroadcasting(state))
      return notices.showNoticeModal({
        title: 'End your own broadcast first',
        text: 'Studio cannot join another production while it is broadcasting as the owner.',
      });
    if (isContributing(state)) return;
    if (!keepMessage) patchSession(store, { message: '' });
    dialogs.openDialog('join');
  };

  const sayGoodbye = async (contributionId: string) => {
    try {
      await ask('disconnectContribution', { contributionId });
      addLog('[contributor] left the production.');
    } catch (failure) {
      // The service ends the part by itself when no more reports arrive.
      addLog(`[contributor] disconnect failed after local WHIP teardown: ${(failure as Error).message}`);
    }
  };
  /** Stops sending at once, then tells the service. */
  const leave = async () => {
    const { contributionId } = session();
    if (session().phase === 'disconnecting') return;
    end();
    forgetInvite();
    if (contributionId) {
      patchSession(store, { phase: 'disconnecting', message: 'Leaving the production.' });
      await within(GOODBYE_WITHIN_MS, sayGoodbye(contributionId));
    }
    backToOwnShow();
  };

  const openLink = (code: string) => {
    const state = store.getState();
    // The link has been opened again, perhaps because its host has not let anybody in yet.
    if (isContributing(state) && code === session().inviteCode) return;
    if (isBroadcasting(state) || isContributing(state))
      return notices.showNoticeModal({
        title: 'Production already active',
        text: 'Leave or end the current production before opening another invite.',
      });
    openContributionJoin();
    void joining.resolve(code);
  };

  const invitations = createInvitations({
    ...given,
    refusal,
    openContributionJoin,
    resolve: joining.resolve,
    join: joining.join,
  });
  const stops = [
    bridge.production?.onJoinLink?.(openLink),
    watch(
      store,
      ({ contributorSession }) => contributorSession.phase,
      (phase, before) => {
        if (phase === 'ready' && !session().isOwnPhone) windowStorage.setItem(INVITE_KEY, session().inviteCode);
        if (before === 'joining' && phase !== 'ready') dialogs.closeDialog('join');
        if (phase !== 'joining' || session().isOwnPhone) return;
        windowStorage.setItem(NAME_KEY, session().label);
        patch(store, { settingsOpen: false });
        given.closeBroadcastHub();
      },
    ),
  ];

  patchSession(store, { inviteCode: windowStorage.getItem(INVITE_KEY) ?? '' });

  return {
    refusal,
    lastName: () => windowStorage.getItem(NAME_KEY) ?? '',
    invitation: invitations.store,
    tokenRenewed: invitations.tokenRenewed,
    actions: {
      ...invitations.actions,
      openContributionJoin,
      resolveContributionInvite: (codeOrLink: string) => joining.resolve(codeOrLink),
      startProductionContribution: joining.join,
      retryProductionContribution: () => contribution?.retry(),
      disconnectProductionContribution: leave,
    },
    dispose: () => {
      const { contributionId } = session();
      for (const stop of stops) stop?.();
      invitations.dispose();
      end();
      forgetInvite();
      windowStorage.removeItem(NAME_KEY);
      if (contributionId) void sayGoodbye(contributionId);
    },
  };
};
export type Contributor = ReturnType<typeof createContributor>;
export const useContributor = createArea<Contributor>('contributor');
