/*
 * Builds the parts that handle guests, connects them, and returns one object with their stores,
 * actions and a `dispose`. The parts share one `store`, one way to ask the production server, one
 * guest list and one set of places. Events of the room and reads of the list meet in
 * `followProduction`, whose `expectGuest` goes on to the invites and the webinar. A part is
 * created after those whose members it is given, so the order of the statements matters.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { StudioCapabilities } from '../../config/studioCapabilities';
import type { Store } from '../../store';
import type { Feeds } from '../feeds';
import type { Program } from '../program';
import { createArea, type Notices, type StudioState } from '../runtime';
import type { Canvas } from '../scenes';
import type { Sound } from '../sound';
import { createBackstage } from './backstage';
import { createChime, type Ring } from './chime';
import { followProduction } from './followProduction';
import { createGuestControls } from './guestControls';
import { createGuestDecisions } from './guestDecisions';
import { createGuestList } from './guestList';
import { reportHostMicrophone } from './hostMicrophone';
import { createInviteLinks } from './inviteLinks';
import { createInvites, type InviteNeeds } from './invites';
import { noteLostPictures } from './onAir/lostPictures';
import { createPlaces } from './onAir/places';
import { createPreviews } from './onAir/previews';
import { createReturns } from './onAir/returns';
import { createStages } from './onAir/stages';
import { createOwnProduction } from './ownProduction';
import { createProductionCalls } from './productionCalls';
import { createRoomEvents } from './roomEvents';
import { createRtmpInput } from './rtmpInput/rtmpInput';
import { createShareRequests } from './shareRequests';
import { openProductionId } from './state';
import { createWaitingRoom } from './waitingRoom';
import { createWebinarDecisions } from './webinarDecisions';

type Given = InviteNeeds & {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  capabilities: Pick<StudioCapabilities, 'remoteContributionInvites'>;
  storage: Storage;
  userId: string;
  /**
   * A function rather than a text, so that a part can ask for the token that is current at that
   * moment.
   */
  token: () => string;
  /** The origin of the media server. */
  mediaOrigin: string;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
  onTokenRefused: () => void;
  /** Makes room for screens on the stage of the webinar. */
  showScreens: () => void;
  /**
   * If left out, `createChime` uses its own ring, which plays tones on the output.
   */
  ring?: Ring;
  feeds: Pick<Feeds, 'sources' | 'setTrack' | 'setResting' | 'heldFrame'>;
  changeHistory: Canvas['changeHistory'];
  program: Pick<Program, 'onAir' | 'takeOffAir' | 'createReturnRenderer'>;
  /**
   * The picks name what the guests may touch of the sound. A part that needs more of it must have
   * it added here first.
   */
  sound: Pick<Sound, 'tapGuestBus' | 'tapMaster' | 'isRoomClosed'> & {
    mixer: { channels: Pick<Sound['mixer']['channels'], 'recall' | 'setMuted' | 'update'> };
    guestGroups: Pick<Sound['guestGroups'], 'welcome' | 'keepLinkGroup' | 'followGroup' | 'handOn'>;
    actions: Pick<Sound['actions'], 'injectGuestTrack' | 'setEncoderTrack'>;
  };
};

/** Studio's own production and everybody in it. It all works without an open panel. */
export const createGuests = (given: Given) => {
  const { store, bridge, token, onTokenRefused } = given;
  const ask = createProductionCalls({ host: bridge.production, token, onTokenRefused });
  // Everything in `given` plus what is made here once. Most parts get it spread into their own
  // needs, where a later key replaces one with the same name.
  const shared = {
    ...given,
    ask,
    links: createInviteLinks(given.storage),
    isOffered: given.capabilities.remoteContributionInvites,
  };
  const list = createGuestList(shared);
  const places = createPlaces({ ...shared, list, groups: given.sound.guestGroups });
  // Takes relays out of the list and drops their places in one step. Removing them from the list
  // alone would leave the places uninformed.
  const remove = (relayIds: readonly string[]) => {
    list.remove(relayIds);
    places.drop(relayIds);
  };
  const production = createOwnProduction({
    ...shared,
    // Differs from `remove` above: when the production itself removes relays, their places go
    // through `giveUpPlaces` instead of `drop`.
    removeRelays: (relayIds) => {
      list.remove(relayIds);
      places.giveUpPlaces(relayIds);
    },
    dropGuestsOf: places.dropGuestsOf,
  });
  const rtmpInput = createRtmpInput({ ...shared, list, places });
  const decisions = createGuestDecisions({
    ...shared,
    places,
    list: { ...list, remove },
    removeInput: rtmpInput.remove,
  });
  // `holdGuest` is taken out here, so it reaches neither the stages nor the public actions. Other
  // areas get it from the returned object.
  const { holdGuest, ...controls } = createGuestControls({ ...shared, list });
  const stages = createStages({
    ...shared,
    list,
    places,
    groups: given.sound.guestGroups,
    decisions: { ...decisions, ...controls },
  });
  const previews = createPreviews({ ...shared, list, checkInput: rtmpInput.actions.refreshObsRtmpStatus });
  const stopNotingLost = noteLostPictures(store, given.feeds);
  const returns = createReturns({ ...shared, host: bridge.production });
  const backstage = createBackstage(shared);
  const events = createRoomEvents(bridge.roomEvents);
  // A failed read is handed to the production, which may answer it. Followers thus get a promise
  // that rejects only if that handler fails too.
  const readList = () => list.refresh().catch(production.replaceIfForgotten);
  const following = followProduction({ ...shared, events, readList, readMessages: backstage.load });
  const { expectGuest } = following;
  const invites = createInvites({ ...shared, production, list, expectGuest });
  const webinar = createWebinarDecisions({ ...shared, production, list, expectGuest });
  // One chime serves both the waiting room and the share requests, so they share its pause of four
  // seconds. If a guest rings and a request follows one second later, the second stays silent.
  const chime = createChime(store, given.ring);
  // Comes after the stages, because it admits guests through their `setGuestAdmission`.
  const waitingRoom = createWaitingRoom({
    ...shared,
    chime,
    isRoomClosed: given.sound.isRoomClosed,
    host: bridge.admission,
    setGuestAdmission: stages.actions.setGuestAdmission,
  });

  // The webinar decisions are spread in whole, so the requests can be answered with the same
  // functions that are offered as actions.
  const shareRequests = createShareRequests({ ...shared, ...webinar, host: bridge.admission, chime });

  const stopReporting = reportHostMicrophone({ store, host: bridge.production, token });

  return {
    /** Empty while none is open. */
    productionId: () => openProductionId(store.getState()),
    backstage: backstage.store,
    waitingRoom: waitingRoom.store,
    shareRequests: shareRequests.store,
    /** For other areas that send requests about the production. */
    ask,
    links: shared.links,
    events,
    tokenRenewed: following.tokenRenewed,
    /** Listens to the events of one production or contribution. */
    followRoom: events.follow,
    holdGuest,
    endWithBroadcast: production.endWithBroadcast,
    whenProductionEnded: production.whenEnded,
    refreshRtmpInput: rtmpInput.refreshWithAccount,
    actions: {
      ...decisions,
      ...controls,
      ...places.actions,
      ...stages.actions,
      ...invites,
      ...webinar,
      answerShareRequest: shareRequests.answer,
      ...rtmpInput.actions,
      refreshMediaRelays: list.refreshMediaRelays,
      renameRelaySource: list.rename,
      endRemoteProduction: production.endRemoteProduction,
      sendBackstageMessage: backstage.sendBackstageMessage,
      keepGuestWaiting: waitingRoom.keepWaiting,
    },
    // The stages, the previews and the RTMP input stop before the places and the list that they
    // work with, and the places before the list. Following stops before the events it listens to.
    // A new part that holds on to something belongs before those it uses.
    dispose: () => {
      returns.dispose();
      stopNotingLost();
      previews.dispose();
      stages.dispose();
      rtmpInput.dispose();
      places.dispose();
      list.dispose();
      stopReporting();
      shareRequests.dispose();
      waitingRoom.dispose();
      following.dispose();
      events.dispose();
      backstage.dispose();
      production.dispose();
    },
  };
};
/**
 * Derived from the returned object, so a member added there is known to other areas without a
 * second declaration.
 */
export type Guests = ReturnType<typeof createGuests>;
export const useGuests = createArea<Guests>('guests');
