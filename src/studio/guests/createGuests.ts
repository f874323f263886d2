import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { StudioCapabilities } from '../../config/studioCapabilities';
import type { Store } from '../../store';
import { createArea, type Notices, type StudioState } from '../runtime';
import { createBackstage } from './backstage';
import { followProduction } from './followProduction';
import { createGuestDecisions } from './guestDecisions';
import { createGuestList } from './guestList';
import { reportHostMicrophone } from './hostMicrophone';
import { createInviteLinks } from './inviteLinks';
import { createInvites } from './invites';
import { createOwnProduction } from './ownProduction';
import { createProductionCalls } from './productionCalls';
import { createRoomEvents } from './roomEvents';
import { isProductionOpen } from './state';
import { createWaitingRoom } from './waitingRoom';

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  capabilities: Pick<StudioCapabilities, 'remoteContributionInvites'>;
  storage: Storage;
  token: () => string;
  mediaOrigin: string;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
  onAuthInvalid: () => void;
  askForNickname: Parameters<typeof createInvites>[0]['askForNickname'];
  /** Rings for the operator, on the output with this id. */
  ring?: (outputId: string) => void;
};

/** The Studio's own production and everybody in it. None of this depends on an open panel. */
export const createGuests = ({
  store,
  bridge,
  capabilities,
  storage,
  token,
  mediaOrigin,
  notices,
  addLog,
  onAuthInvalid,
  askForNickname,
  ring,
}: Given) => {
  const isOffered = capabilities.remoteContributionInvites;
  const ask = createProductionCalls({ host: bridge.production, token, onAuthInvalid });
  const links = createInviteLinks(storage);
  const list = createGuestList({ store, ask, links, mediaOrigin, notices, addLog });
  const production = createOwnProduction({ store, isOffered, ask, removeRelays: list.remove, addLog });
  const decisions = createGuestDecisions({ list, ask, links, addLog });
  const backstage = createBackstage({ store, ask, addLog });
  const events = createRoomEvents(bridge.roomEvents);
  const following = followProduction({ store, token, events, readList: list.refresh, readMessages: backstage.load });
  const { expectGuest } = following;
  const invites = createInvites({
    store,
    isOffered,
    ask,
    production,
    list,
    links,
    askForNickname,
    expectGuest,
    notices,
    addLog,
  });
  const waitingRoom = createWaitingRoom({
    store,
    host: bridge.admission,
    setGuestAdmission: decisions.setGuestAdmission,
    ...(ring && { ring }),
  });

  const stopReporting = reportHostMicrophone({ store, host: bridge.production, token });

  return {
    /** Empty while none is open. */
    productionId: () => (isProductionOpen(store.getState()) && store.getState().remoteProduction?.id) || '',
    backstage: backstage.store,
    waitingRoom: waitingRoom.store,
    tokenRenewed: following.tokenRenewed,
    actions: {
      ...decisions,
      ...invites,
      refreshMediaRelays: list.refresh,
      endRemoteProduction: production.endRemoteProduction,
      sendBackstageMessage: backstage.sendBackstageMessage,
      keepGuestWaiting: waitingRoom.keepWaiting,
    },
    dispose: () => {
      stopReporting();
      waitingRoom.dispose();
      following.dispose();
      events.dispose();
      backstage.dispose();
      production.dispose();
    },
  };
};
export type Guests = ReturnType<typeof createGuests>;
export const useGuests = createArea<Guests>('guests');
