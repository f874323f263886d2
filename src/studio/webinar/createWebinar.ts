/*
 * Builds the webinar from its parts and joins their stores and actions into the one object that
 * components get from useWebinar. Settings and plans come first because the room needs them, and
 * the stage comes before the camera key, which uses its actions. A list of watchers then ties the
 * parts to the Studio's state, and each leaves a function that stops it. `dispose` runs those
 * first and then closes the room, the stage and the chat.
 */
import { onStudioRequest } from '../../config/windowEvents';
import type { RunEvery } from '../../exactTimer';
import { type Store, watch } from '../../store';
import { type Guests, type InviteNeeds, isWebinarOpen } from '../guests';
import { createArea, type Notices, type StudioState, type StudioSystem } from '../runtime';
import type { Sound } from '../sound';
import { followRoom } from './agenda/followRoom';
import { createRoomChat, type TalkView } from './chat/createRoomChat';
import { createCameraKey, type HostCameras } from './people/hostCamera';
import { logPeople } from './people/logPeople';
import { followMicSlots } from './people/micSlots';
import { createPeopleActions } from './people/peopleActions';
import { createPlans } from './plans/createPlans';
import { nearestWebinar } from './plans/planTimes';
import { createRoom } from './room/createRoom';
import { keepHostMuted } from './room/keepHostMuted';
import { createWebinarSettings, type PeopleTab } from './settings';
import { createStage, type StageNeeds } from './stage/createStage';
import { followTalking } from './talking/followTalking';
import { createFolds } from './workspace/folds';
import { watchNewShares } from './workspace/newShares';

type Given = StageNeeds &
  Pick<InviteNeeds, 'askForNickname'> & {
    store: Store<StudioState>;
    guests: Guests;
    cameras: HostCameras;
    /**
     * Returns whether the Studio is in the requested system afterwards, which openFromIntro relies
     * on.
     */
    switchSystem: (system: StudioSystem) => boolean;
    token: () => string;
    userId: string;
    addLog: (line: string) => void;
    storage: Storage;
    notices: Pick<Notices, 'showNoticeModal'>;
    levels: Pick<Sound['levels'], 'activity'>;
    runEvery: RunEvery;
    /** Without the Studio's own picker, as in a browser, a screen is shared without a word from it. */
    hasScreenPicker: boolean;
  };

/** The webinar: up to a hundred people join by one link, watch the show, write, ask questions and raise their hands. */
export const createWebinar = (given: Given) => {
  const { store, guests, switchSystem, userId, storage } = given;
  // Settings are created with the user's id, while the folds below get only the storage.
  const settings = createWebinarSettings(storage, userId);
  const plans = createPlans({ ask: guests.ask, askForNickname: given.askForNickname });
  const room = createRoom({
    ...given,
    settings,
    cancelPlan: plans.cancel,
    readPlans: plans.refresh,
    findPlan: plans.find,
    // Looks into the plans at the moment of the call, so the room gets the nearest one from the
    // latest read.
    nearestPlan: () => nearestWebinar(plans.store.getState().planned),
  });
  const chat = createRoomChat(given);
  const stage = createStage({ ...given, settings });
  const folds = createFolds(storage);
  // Passes what `open` resolves with on to the stage, which has to exist by now. If the camera
  // fails to open, the stage is not told.
  const cameras: HostCameras = {
    ...given.cameras,
    open: (deviceId) => given.cameras.open(deviceId).then(stage.keepFirstCamera),
  };
  const pressHostCamera = createCameraKey(store, cameras, stage.actions.toggleOwnCamera);
  // Plans are read on each entry to this system and not on leaving it.
  const readPlans = (system: StudioSystem) => {
    if (system === 'varbinar') void plans.refresh();
  };
  const stops = [
    followMicSlots(store),
    logPeople(store, given.addLog),
    followRoom(store, settings),
    keepHostMuted(store, given.notices),
    ...(given.hasScreenPicker ? [] : [watchNewShares(store, stage.showScreens)]),
    followTalking({ ...given, ask: guests.ask, setTalking: stage.actions.setTalking }),
    watch(store, ({ system }) => system, readPlans),
    // The next room starts with its link unfolded.
    watch(store, isWebinarOpen, (isOpen) => !isOpen && folds.setFolded('invite', false)),
    /** A host who opens the link of their own webinar wants to run it, not to join it. */
    onStudioRequest('varnelo:open-own-webinar', async ({ production }) => {
      // A request without a production has nothing to open.
      if (!production?.id) return;
      // Reads the plans first, so that a webinar planned elsewhere is found with its link. If it
      // is still not among them, the room is asked to open the bare production with a null link.
      await plans.refresh();
      room.actions.requestOpen(plans.find(production.id) ?? { production, link: null });
    }),
  ];
  // The watcher above waits for a change of system, so a Studio that starts in this one needs its
  // first read here.
  readPlans(store.getState().system);

  return {
    settings: settings.store,
    room: room.store,
    linkOf: room.linkOf,
    plans: plans.store,
    talk: chat.store,
    /** The operator's choices for the stage, and what it shows now. */
    stage: { choices: stage.choices, onStage: stage.onStage },
    folds: folds.store,
    tokenRenewed: chat.tokenRenewed,
    expectScreen: stage.expectScreen,
    actions: {
      ...room.actions,
      ...chat.actions,
      ...createPeopleActions(given),
      ...stage.actions,
      toggleHostCamera: pressHostCamera,
      setFolded: folds.setFolded,
      switchSystem,
      setRightTab: settings.setRightTab,
      setPeopleTab: settings.setPeopleTab,
      // Needs both settings: the first brings the people to the front on the right, the second
      // picks the tab among them.
      openPeople: (tab: PeopleTab) => {
        settings.setRightTab('people');
        settings.setPeopleTab(tab);
      },
      showNewScreen: stage.showScreens,
      // Same pattern as openPeople, but the inner tab is kept by the chat, where ChatPanel reads
      // it.
      openTalk: (view: TalkView) => {
        settings.setRightTab('chat');
        chat.actions.showTalk(view);
      },
      toggleStage: settings.toggleStage,
      addSegment: settings.addSegment,
      updateSegment: settings.updateSegment,
      removeSegment: settings.removeSegment,
      setCurrentSegment: settings.setCurrentSegment,
      // Notes the introduction even if the switch of system is then refused.
      openFromIntro: () => {
        settings.noteIntro();
        const isThere = switchSystem('varbinar');
        // The introduction promises that the host's camera opens. Later, the stage opens as it was left.
        const { cameras, cameraSources } = store.getState();
        // Presses the key only if the switch worked, a camera exists and no camera source is in
        // use. The key toggles, so pressing it with the host's camera on would turn that off.
        // `cameras` is the list from the state here, not the object above.
        if (isThere && cameras.length > 0 && cameraSources.length === 0) pressHostCamera();
      },
      readPlans: plans.refresh,
      scheduleWebinar: plans.schedule,
    },
    dispose: () => {
      // Watchers stop first, so that none of them acts on a part that is already disposed.
      for (const stop of stops) stop();
      room.dispose();
      stage.dispose();
      chat.dispose();
    },
  };
};
/**
 * Derived from the returned object, so a new action or store reaches the components without a
 * second declaration.
 */
type Webinar = ReturnType<typeof createWebinar>;
export const useWebinar = createArea<Webinar>('webinar');
