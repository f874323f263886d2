import type {
  ParticipantChange,
  ProductionRecord,
  WebinarState,
  WebinarSwitches,
} from '../../../bridge/guests/production';
import type { Store } from '../../store';
import { guestNameOf, isContributor, isGuestGone, isWebinarOpen, type RelayRecord } from '../remote';
import type { StudioState } from '../runtime';
import type { GuestList } from './guestList';
import type { OwnProduction } from './ownProduction';
import { type AskProduction, contributionOf, wordsOf } from './productionCalls';
import { isOpenProduction, isProductionOpen } from './state';

type Given = {
  store: Store<StudioState>;
  list: GuestList;
  ask: AskProduction;
  production: Pick<OwnProduction, 'ensureOpen' | 'backToUsual' | 'replace'>;
  /** Called when the room opens and guests may arrive. */
  expectGuest: () => void;
  addLog: (line: string) => void;
};

/** The fields of somebody's role in the webinar, once the service has confirmed them. */
const partOf = ({ webinarRole, webinarPermissions, handRaisedAt, shareRequestedAt }: RelayRecord) => ({
  webinarRole,
  webinarPermissions,
  handRaisedAt,
  shareRequestedAt,
  webinarConfirmedAt: performance.now(),
});

/** What a change asks for, in the words of the guest's record. */
const askedBy = ({ role, lowerHand, closeMic, answerShare, ...change }: ParticipantChange) => ({
  webinarRole: role,
  permissions: { canUnmute: change.canUnmute, canCamera: change.canCamera, canShare: change.canShare },
  ...(lowerHand && { handRaisedAt: null }),
  ...(closeMic && { micOpen: false }),
  ...(answerShare !== undefined && { shareRequestedAt: null }),
});

type Settings = WebinarSwitches & { state?: WebinarState };

/**
 * The operator's decisions about a webinar's room and its people. A decision counts once the service has confirmed it.
 */
export const createWebinarDecisions = ({ store, list, ask, production, expectGuest, addLog }: Given) => {
  const configureWebinar = async (settings: Settings): Promise<void> => {
    try {
      // A room that closes brings no new guests, so a late end of the last show stays due.
      if (!settings.state || settings.state === 'open') await production.ensureOpen();
      const productionId = store.getState().remoteProduction?.id ?? '';
      const answer = await ask('configureWebinar', { productionId, ...settings });
      if (!isOpenProduction(store.getState(), productionId)) throw new Error('The production has ended meanwhile.');
      const isWebinar = settings.state && { enabled: settings.state !== 'closed' };
      const asked = { webinar: { ...settings, ...isWebinar } };
      list.confirmProduction(answer.production, asked);
    } catch (failure) {
      addLog(`[webinar] the update was refused: ${wordsOf(failure, 'unknown')}`);
      throw failure;
    }
    addLog(`[webinar] ${settings.state ? `room ${settings.state}` : 'settings updated'}`);
    if (settings.state === 'open') expectGuest();
    // The list brings the address for the audience's picture.
    void list.refresh().catch(() => {});
  };

  /** Decisions about one person are sent one after the other, so that the last one wins. */
  const decisions = new Map<string, Promise<unknown>>();
  const inTurn = <Answer>(relayId: string, decide: () => Promise<Answer>): Promise<Answer> => {
    const decided = (decisions.get(relayId) ?? Promise.resolve()).then(decide);
    decisions.set(
      relayId,
      decided.catch(() => {}),
    );
    return decided;
  };

  const setParticipantWebinar = async (relayId: string, change: ParticipantChange): Promise<void> => {
    const relay = list.find(relayId);
    const ids = contributionOf(relay);
    list.patchRelay(relayId, {
      webinarSaving: true,
      webinarError: undefined,
      ...(change.closeMic && { webinarMicOpen: false }),
    });
    try {
      const { contribution, ...answer } = await inTurn(relayId, () =>
        ask('setParticipantWebinar', { ...ids, ...change }),
      );
      const { remoteProduction } = store.getState();
      if (!remoteProduction) return;
      list.patchRelay(relayId, { webinarSaving: false });
      const confirmed = { production: answer.production ?? remoteProduction, contribution };
      list.confirm(relayId, confirmed, askedBy(change), partOf);
    } catch (failure) {
      const webinarError = wordsOf(failure, 'Unable to update this person in the webinar.');
      list.patchRelay(relayId, { webinarSaving: false, webinarError });
      addLog(`[webinar] change for ${relay && guestNameOf(relay)} refused: ${webinarError}`);
      // The answer may only have been lost, so read the list.
      void list.refresh().catch(() => {});
      throw new Error(webinarError);
    }
  };

  const isInside = (relay: RelayRecord): boolean =>
    isContributor(relay) && Boolean(relay.contributionId) && !isGuestGone(relay);

  return {
    configureWebinar,
    setParticipantWebinar,
    lowerWebinarHands: async (): Promise<void> => {
      await ask('lowerWebinarHands', { productionId: store.getState().remoteProduction?.id ?? '' });
      store.update((state) => ({
        ...state,
        relays: state.relays.map((relay) => (relay.handRaisedAt ? { ...relay, handRaisedAt: null } : relay)),
      }));
    },
    /**
     * Returns true if it is Studio's production now. Refuses while there are guests or an open webinar in the current
     * one.
     */
    openWebinarProduction: (wanted: ProductionRecord): boolean => {
      const state = store.getState();
      if (!wanted.id || wanted.status === 'ended') return false;
      if (isOpenProduction(state, wanted.id)) return true;
      if (isProductionOpen(state) && (isWebinarOpen(state) || state.relays.some(isInside))) return false;
      production.replace(wanted);
      addLog(`[webinar] opened the scheduled webinar ${wanted.id}`);
      return true;
    },
    /**
     * Closes the room, unless another Studio of the account holds it. From a scheduled webinar, Studio returns to its
     * usual production.
     */
    closeWebinarRoom: async (): Promise<void> => {
      const state = store.getState();
      const { webinar, isLeading } = state.remoteProduction ?? {};
      if (!isProductionOpen(state)) return;
      const isHeldElsewhere = isWebinarOpen(state) && isLeading === false;
      // A "closed" production is no longer a webinar, and its link may be over.
      const isKept = state.system === 'varbinar' || Boolean(webinar?.scheduledFor);
      // During a rehearsal, ordinary guests may have been given a role.
      const hasParts = state.relays.some(({ webinarRole }) => webinarRole);
      if (!isHeldElsewhere && (webinar?.enabled || hasParts))
        await configureWebinar({ state: isKept ? 'rehearsal' : 'closed' }).catch((failure) => {
          // If the room was not open, a failure does not matter.
          if (isWebinarOpen(state)) throw failure;
        });
      if (webinar?.scheduledFor) await production.backToUsual();
    },
  };
};
export type WebinarDecisions = ReturnType<typeof createWebinarDecisions>;
