import type {
  ParticipantChange,
  ProductionRecord,
  WebinarState,
  WebinarSwitches,
} from '../../../bridge/guests/production';
import { patch, type Store } from '../../store';
import { isContributor, isGuestGone, type RelayRecord } from '../remote';
import type { StudioState } from '../runtime';
import type { GuestList } from './guestList';
import type { OwnProduction } from './ownProduction';
import { type AskProduction, contributionOf, wordsOf } from './productionCalls';
import { isOpenProduction, isProductionOpen, isWebinarOpen } from './state';

type Given = {
  store: Store<StudioState>;
  list: GuestList;
  ask: AskProduction;
  production: Pick<OwnProduction, 'ensureOpen' | 'backToUsual' | 'replace'>;
  /** The doors are open: somebody may come at any moment. */
  expectGuest: () => void;
  addLog: (line: string) => void;
};

/** What the service has confirmed of somebody's part in the webinar. */
const partOf = ({ webinarRole, webinarPermissions, handRaisedAt, shareRequestedAt }: RelayRecord) => ({
  webinarRole,
  webinarPermissions,
  handRaisedAt,
  shareRequestedAt,
  webinarConfirmedAt: performance.now(),
});

type Settings = WebinarSwitches & { state?: WebinarState };

/** What the operator decides about the room of a webinar and the people in it. It is done when the service says so. */
export const createWebinarDecisions = ({ store, list, ask, production, expectGuest, addLog }: Given) => {
  const configureWebinar = async (settings: Settings): Promise<void> => {
    try {
      await production.ensureOpen();
      const productionId = store.getState().remoteProduction?.id ?? '';
      const answer = await ask('configureWebinar', { productionId, ...settings });
      if (!isOpenProduction(store.getState(), productionId)) throw new Error('The production has ended meanwhile.');
      patch(store, { remoteProduction: answer.production });
    } catch (failure) {
      addLog(`[varbinar] the webinar update was refused: ${wordsOf(failure, 'unknown')}`);
      throw failure;
    }
    addLog(`[varbinar] webinar ${settings.state ? `room ${settings.state}` : 'settings updated'}`);
    if (settings.state === 'open') expectGuest();
    // The list has the address from which the audience gets its picture.
    void list.refresh().catch(() => {});
  };

  /** Decisions about one person wait for one another: the last one holds, however long the first one travels. */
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
      list.confirm(relayId, confirmed, partOf);
    } catch (failure) {
      const webinarError = wordsOf(failure, 'Unable to update this person in the webinar.');
      list.patchRelay(relayId, { webinarSaving: false, webinarError });
      addLog(`[varbinar] change for ${relay?.guestName || relay?.name} refused: ${webinarError}`);
      // An answer that did not come says nothing: what is so stands in the list.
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
    /** True when it is the Studio's production now. Nobody who is in the present one is left alone. */
    openWebinarProduction: (wanted: ProductionRecord): boolean => {
      const state = store.getState();
      if (!wanted.id || wanted.status === 'ended') return false;
      if (isOpenProduction(state, wanted.id)) return true;
      if (isProductionOpen(state) && (isWebinarOpen(state) || state.relays.some(isInside))) return false;
      production.replace(wanted);
      addLog(`[varbinar] opened the scheduled webinar ${wanted.id}`);
      return true;
    },
    /** Back to the usual production, which earlier guest links lead to. */
    closeWebinarRoom: async (): Promise<void> => {
      const state = store.getState();
      const { webinar } = state.remoteProduction ?? {};
      // In a rehearsal guests of the Studio may have been brought on stage.
      const hasParts = state.relays.some(({ webinarRole }) => webinarRole);
      if (!isProductionOpen(state) || !(webinar?.enabled || hasParts)) return;
      await configureWebinar({ state: 'closed' }).catch((failure) => {
        // Doors that were not open need no closing.
        if (isWebinarOpen(state)) throw failure;
      });
      if (webinar?.scheduledFor) await production.backToUsual();
    },
  };
};
export type WebinarDecisions = ReturnType<typeof createWebinarDecisions>;
