/*
 * Builds one Studio window around a single store: the saved workspace fills the store, and the
 * services are then made one after another, with earlier ones handed to later ones. What they
 * share passes through the store, the program on air and the captured sources. Where two services
 * need each other, one of them gets a function that looks up the other when it is called. Once
 * everything is connected, the account is refreshed, and an interrupted show goes on where it can.
 * The caller gets the runtime back, with a way to hand in a renewed session.
 */
import type { VarNeloBridge } from '../../bridge/mainWindow';
import { setStoredItemAside, storageTrouble } from '../config/accountStorage';
import { serverUrlMedia } from '../config/serverEnvironment';
import { reportStudioTabVero } from '../config/singleStudioTab';
import { readStudioCapabilities } from '../config/studioCapabilities';
import { runAfter, runEvery } from '../exactTimer';
import { accountEventHub } from '../features/auth/session/accountEvents';
import type { SessionTokenManager } from '../features/auth/session/sessionTokenManager';
import { type StudioSession, stableAccountId } from '../features/auth/session/studioSession';
import { createStore, patch, watch } from '../store';
import { createAccountRefresh, useAccount } from './account';
import { endShowAfterSleep } from './afterSleep';
import { createBroadcast, type Interrupted, startProgramPublisher, useBroadcast, withShowOnAir } from './broadcast';
import { createBorderCrop, createCapture, createLayerCaptures, useCapture } from './capture';
import { createChat, useChat } from './chat';
import { createContributor, useContributor } from './contributor';
import { createDestinations, useDestinations } from './destinations';
import { createVeroDiagnostics, useVeroDiagnostics } from './editor';
import { createFeeds, useFeeds } from './feeds';
import { createGuests, hasReceivingGuests, isWebinarOpen, letGuestsHear, useGuests } from './guests';
import { createHandleRequests, useHandleRequests } from './handle';
import { createLogs, installProfiles, useEventLog } from './logs';
import { createMedia, useMedia } from './media';
import { createMoments } from './moments';
import { createNews, useNews } from './news';
import { createWorkspaceSaving, openWorkspace, restoredWorkspace } from './persistence';
import { createProgram, useProgram } from './program';
import { createProjects, createWorkspacePatch, useProjects } from './projects';
import { createRecording, useRecording } from './recording';
import { isRtmpInput, mediaOriginOf } from './remote';
import {
  createDialogs,
  createNetworkHealth,
  createNotices,
  createRuntime,
  createSettingsDialog,
  hasAudience,
  isAtWork,
  isBroadcasting,
  keepDisplaysOn,
  type Press,
  reportSession,
  type StudioState,
  tellAgainAtStart,
  useDialogs,
  useNotices,
  useSettingsDialog,
  watchSaturation,
} from './runtime';
import { createCanvas, createCanvasPreviews, useCanvas } from './scenes';
import { createSound, useSound } from './sound';
import {
  createSourceClipboard,
  createSourceDialogs,
  reconnectCamera,
  useSourceClipboard,
  useSourceDialogs,
} from './sources';
import { stateParts } from './studioState';
import { createSupport, useSupport } from './support';
import { createSystems, useSystems } from './systems';
import { createTeleprompter, useTeleprompter } from './teleprompter';
import { createUsage } from './usage';
import { createWatermark, useWatermark } from './watermark';
import { createWebinar, useWebinar } from './webinar';
import { createWebOverlays, useWebOverlays } from './webOverlays';
import {
  captureLegacyArchive,
  createPanelWindows,
  createSceneClock,
  createStudioWindows,
  createWorkspaceLayout,
  registerEscapeLayer,
  usePanelWindows,
  useSceneClock,
  useStudioWindows,
  useWorkspaceLayout,
  windowOf,
} from './workspace';

type Given = {
  /**
   * The session at the start. A renewed one comes in later through `adoptSession`, so nothing
   * below may keep the token of this one.
   */
  session: StudioSession;
  /** The show of a page that died on air. This Studio takes it over. */
  interrupted?: Interrupted;
  bridge: VarNeloBridge;
  tokens: SessionTokenManager;
  onAuthInvalid: () => void;
  onSessionUpdate: (session: StudioSession) => void;
};

/** The Studio opens after this time, even if the service is still waiting for an answer from a platform. */
const PLATFORMS_WITHIN_MS = 2000;

/**
 * Makes the state of one Studio window and the services that work on it. They are made in this order, and end in the
 * reverse order. React draws the state and calls the services.
 */
export const createStudioRuntime = ({
  bridge,
  tokens,
  interrupted,
  onAuthInvalid,
  onSessionUpdate,
  ...given
}: Given) => {
  // Replaced by `adoptSession`. Services therefore get `token` or a function that returns the
  // session, and read it at the time of each request. A copied token would go stale after the
  // first renewal. `userId` is worked out once and stays the same for the life of this runtime,
  // even when the session is replaced.
  let session = given.session;
  const token = () => session.token;
  const userId = stableAccountId(session.user);
  const storage = window.localStorage;
  const capabilities = readStudioCapabilities();

  // Some services need one that is made further down. These functions reach it, and throw if they are called before.
  const hearPress = (press: Press): void => usage.hear(press);
  // The promise is dropped, so a service that reports a refused token cannot wait here for the
  // renewal.
  const onTokenRefused = (): void => void account.renewRefused();
  const masterLevel = (): number => sound.masterLevel();
  const isEditingText = (): boolean => sourceDialogs.dialog.getState()?.kind === 'text';
  const holdGuest = (relayId: string, isHeld: boolean): void => guests.holdGuest(relayId, isHeld);
  const hideGuest = (relayId: string): void => void guests.actions.setRelayStage(relayId, 'hidden');
  const showScreens = (): void => webinar.actions.showNewScreen();

  // Before `openWorkspace`, which removes the old layout.
  captureLegacyArchive(storage);
  // Besides the state, the result lists the saved parts that could not be read. They are reported
  // near the end of this function, when the log and the notices exist.
  const workspace = openWorkspace({
    parts: stateParts,
    storage,
    user: session.user,
    offersDeviceSetup: true,
    setItemAside: setStoredItemAside,
  });
  // After an interruption, the store holds the show on air from its first moment. Services that
  // read the state while they are being made thus see the show, not just the saved workspace.
  const store = createStore<StudioState>(
    interrupted ? withShowOnAir(workspace.state, interrupted.show) : workspace.state,
  );
  // A page may die after GO VERO, before anybody has received the show. It then begins on this page.
  const hasBegun = interrupted !== undefined && interrupted.show.moment.clock.showMs !== null;
  const studio = createRuntime(store, hearPress);
  const { open, atEnd } = studio;

  // The event log, notices and dialogs.
  const logs = open(
    useEventLog,
    createLogs({
      host: bridge.logs,
      // The start of a show counts as live too, not just the time after it has begun.
      isLive: () => store.getState().isVero || store.getState().isStartingVero,
      // Collected anew at each call, so that a key which the operator enters later is included. Of
      // the relays, only the RTMP inputs are asked for one. An entry without a key gives an empty
      // text.
      streamKeys: () => {
        const { destinations, relays } = store.getState();
        return [...destinations, ...relays.filter(isRtmpInput)].map(({ streamKey = '' }) => streamKey);
      },
    }),
  );
  const { addLog } = logs;
  const notices = createNotices(store);
  open(useNotices, { actions: notices });
  atEnd(tellAgainAtStart(store));
  const { actions: dialogs } = open(useDialogs, createDialogs());
  open(useSettingsDialog, { actions: createSettingsDialog(store) });
  open(useVeroDiagnostics, createVeroDiagnostics({ store, addLog }));

  // The pictures, the program and the canvas.
  const feeds = open(useFeeds, createFeeds({ store, notices, addLog }));
  // Pairs each captured source with the sequence number of the frame held for it, or 0 if there is
  // no frame yet. Two calls can be compared to see which pictures have moved on: a source that
  // goes from 120 to 180 has advanced by 60.
  const pictures = () =>
    new Map(Object.keys(feeds.sources.getState()).map((id) => [id, feeds.heldFrame(id)?.sequence ?? 0]));
  atEnd(installProfiles({ perf: bridge.perf, page: window, pictures, addLog }));
  const previews = createCanvasPreviews(window);
  atEnd(previews.dispose);
  const program = open(
    useProgram,
    createProgram({
      store,
      bridge,
      feeds,
      previews,
      masterLevel,
      addLog,
      page: window,
      takenOver: interrupted?.show.program,
    }),
  );
  // One set of layer captures for the canvas, the capture service, the web overlays and the sound.
  // It is made before all four, and they must share it: a capture that one of them starts has to
  // be found by the others.
  const captures = createLayerCaptures(feeds);
  const load = watchSaturation({ bridge, addLog });
  atEnd(load.dispose);
  const canvas = open(useCanvas, createCanvas({ store, previews, addLog, captures, notices, isEditingText }));
  const capture = open(
    useCapture,
    createCapture({
      store,
      bridge,
      page: window,
      captures,
      layers: canvas.actions,
      onAir: program.onAir,
      changeOnAir: program.change,
      notices,
      heldFrame: feeds.heldFrame,
      isSaturated: load.isSaturated,
      isTakingOver: interrupted !== undefined,
      addLog,
    }),
  );
  const webOverlays = open(
    useWebOverlays,
    createWebOverlays({
      store,
      bridge,
      captures,
      layers: canvas.actions,
      changeHistory: canvas.changeHistory,
      onAir: program.onAir,
      hasBegun,
      notices,
      addLog,
    }),
  );

  // The sound, and the clips that play on cue.
  const sound = open(
    useSound,
    createSound({
      store,
      bridge,
      page: window,
      onAir: program.onAir,
      userId,
      captured: feeds.sources,
      soundOfShare: captures.soundOf,
      devices: capture.devices,
      recovery: capture.recovery,
      holdGuest,
      hideGuest,
      isTakingOver: interrupted !== undefined,
      notices,
      addLog,
    }),
  );
  // Needs the mixer, so it comes after the sound. After an interruption it also receives the clips
  // of the lost page, the time that has been told for them, and whether the show had begun.
  // Otherwise `takenOver` is undefined.
  const media = open(
    useMedia,
    createMedia({
      store,
      program,
      feeds,
      notices,
      addLog,
      host: bridge.media,
      mixer: sound.mixer,
      changeHistory: canvas.changeHistory,
      takenOver: interrupted && { clips: interrupted.show.moment.clips, toldForMs: interrupted.toldForMs, hasBegun },
    }),
  );

  // What runs during a show.
  const systems = open(useSystems, createSystems({ store, program, addLog }));
  // Changes scenes through the canvas and takes them on air through the program, so both must
  // exist before it. `hasBegun` tells it whether an interrupted show had already started its
  // clock.
  const sceneClock = open(
    useSceneClock,
    createSceneClock({
      store,
      onAir: program.onAir,
      previews,
      isEditingText,
      page: window,
      storage,
      setActiveScene: canvas.actions.setActiveScene,
      takeProgram: program.actions.takeProgram,
      takeScene: program.takeScene,
      filmsOnVero: media.filmsOnVero,
      isRoomClosed: sound.isRoomClosed,
      hasBegun,
      runAfter,
    }),
  );
  const teleprompter = open(
    useTeleprompter,
    createTeleprompter({ storage, host: bridge.pageStorage, page: window, notices, runAfter }),
  );

  // Editing and saving.
  const { transforms, changeHistory } = canvas;
  atEnd(createBorderCrop({ store, feeds, transforms, changeHistory }));
  atEnd(transforms.running.subscribe(() => registerEscapeLayer('transform', transforms.isTransforming())));
  // The playing positions of the clips come from the media service and are added to the state on
  // request. Saving and projects both use this function, so that a project and the automatically
  // saved workspace are built in the same way.
  const stateToSave = () => media.withPositions(store.getState());
  const saving = createWorkspaceSaving({
    parts: stateParts,
    store,
    stateToSave,
    page: window,
    storage,
    host: bridge.pageStorage,
    storageTrouble,
    addLog,
    notices,
  });
  atEnd(saving.dispose);
  const { saveNow } = saving;
  const network = createNetworkHealth({ store, bridge, page: window });
  atEnd(network.dispose);
  const sourceDialogs = open(
    useSourceDialogs,
    createSourceDialogs({
      store,
      bridge,
      canvas: canvas.actions,
      endStep: canvas.endStep,
      changeHistory: canvas.changeHistory,
      webOverlays,
      notices,
      levelOf: (channel) => sound.levels.read(channel).level,
      storage,
    }),
  );

  // Destinations, guests and the webinar.
  const destinations = open(
    useDestinations,
    createDestinations({
      store,
      bridge,
      capabilities,
      userId,
      session: () => session,
      notices,
      addLog,
      onTokenRefused,
      storage,
    }),
  );
  // Made before the guests, the webinar and the contributor, because all three ask for a nickname
  // through `requestHandle`.
  const { actions: handle } = open(useHandleRequests, createHandleRequests());
  // Guests and webinar depend on each other. The webinar is made second and takes the guests
  // directly, whereas the guests get `showScreens`, which looks up the webinar when called. It
  // must not be called while the guests are still being made.
  const guests = open(
    useGuests,
    createGuests({
      store,
      bridge,
      capabilities,
      storage,
      notices,
      addLog,
      onTokenRefused,
      feeds,
      program,
      sound,
      changeHistory: canvas.changeHistory,
      userId,
      token,
      mediaOrigin: mediaOriginOf(serverUrlMedia),
      setLandingGroup: sound.guestGroups.setLinkDefault,
      askForNickname: handle.requestHandle,
      showScreens,
    }),
  );
  const webinar = open(
    useWebinar,
    createWebinar({
      store,
      guests,
      notices,
      storage,
      canvas,
      addLog,
      captured: feeds.sources,
      clearWay: media.clearWay,
      levels: sound.levels,
      isRoomClosed: sound.isRoomClosed,
      runEvery,
      page: window,
      hasScreenPicker: bridge.desktop !== undefined,
      cameras: {
        open: capture.actions.addCamera,
        reconnect: (camera) => reconnectCamera(camera, { capture: capture.actions, dialogs: sourceDialogs.actions }),
      },
      switchSystem: systems.actions.switchSystem,
      askForNickname: handle.requestHandle,
      token,
      userId,
    }),
  );
  // Cancels an invite that is waiting for a username, so that it is not created after the Studio has closed.
  atEnd(handle.cancelHandleRequest);
  // One object with the actions of four services, for the clipboard. If two of them have an action
  // of the same name, the later one in this list wins, so check the names before adding another.
  const layers = { ...canvas.actions, ...capture.actions, ...guests.actions, ...webOverlays.actions };
  open(useSourceClipboard, { actions: createSourceClipboard({ store, layers }) });

  // The broadcast and the recording.
  const chat = open(
    useChat,
    createChat({
      store,
      bridge,
      notices,
      addLog,
      canPost: capabilities.veroChatPosting,
      session: () => session,
      guestRoom: guests,
      program,
      canvas,
    }),
  );
  // Comes after the sound, the destinations and the chat, which it takes directly. The end of a
  // show is passed on to the guests through `onShowEnded`. The helper for moments joins the scene
  // clock, the teleprompter and the media, whose state is handed back at a takeover.
  const broadcast = open(
    useBroadcast,
    createBroadcast({
      store,
      bridge,
      runtime: capabilities.runtime,
      session: () => session,
      userId,
      program,
      captured: feeds.sources.getState,
      sound,
      destinations,
      chat,
      notices,
      addLog,
      clearLogs: logs.actions.clearLogs,
      onShowEnded: guests.endWithBroadcast,
      moments: createMoments(sceneClock, teleprompter, media),
      hasReceivingGuests,
      isWebinarOpen,
      storage,
    }),
  );
  const contributor = open(
    useContributor,
    createContributor({
      store,
      bridge,
      program,
      sound,
      feeds,
      guests,
      dialogs,
      notices,
      addLog,
      onTokenRefused,
      publish: startProgramPublisher,
      accountEvents: accountEventHub,
      storage,
      windowStorage: window.sessionStorage,
      closeBroadcastHub: destinations.actions.closeBroadcastHub,
      token,
      askForNickname: handle.requestHandle,
    }),
  );
  // The program together with the sound of the master, which the recording needs as one object.
  // The spread copies the members as they are now, so a member replaced on `program` later would
  // not be seen here.
  const output = { ...program, tapMaster: sound.tapMaster };
  const recording = open(
    useRecording,
    createRecording({ store, bridge, capabilities, page: window, output, notices, addLog }),
  );

  // Has to wait until the broadcast, the recording, the guests and the contributor exist, since it
  // is given all four.
  atEnd(
    endShowAfterSleep({
      store,
      host: bridge.stream,
      runtime: capabilities.runtime,
      runEvery,
      broadcast,
      recording,
      guests,
      contributor,
      notices,
    }),
  );

  // The account.
  const account = createAccountRefresh({
    store,
    bridge,
    tokens,
    session: () => session,
    addLog,
    onAuthInvalid,
    onSessionUpdate,
    // The RTMP input is refreshed alongside and not waited for. Once Studio is ready, the caller
    // waits for the full answer of the platforms. During the start it waits for at most
    // `PLATFORMS_WITHIN_MS`: an answer after 800 ms is passed on, but after 2000 ms the caller
    // gets false. The slow refresh is not cancelled and can still finish.
    refreshPlatforms: (token) => {
      void guests.refreshRtmpInput();
      const refreshed = destinations.refreshPlatformAccounts(token, { refreshCredentials: true });
      if (store.getState().startupPhase === 'ready') return refreshed;
      return Promise.race([refreshed, new Promise<false>((goOn) => setTimeout(goOn, PLATFORMS_WITHIN_MS, false))]);
    },
  });
  open(useAccount, { ...account, actions: account });
  const watermark = createWatermark({
    store,
    host: bridge.watermark,
    canEdit: capabilities.watermarkEditing,
    token,
    updateSessionUser: account.updateSessionUser,
    notices,
    addLog,
  });
  open(useWatermark, { actions: watermark });

  // Panels, windows and projects.
  const layout = open(
    useWorkspaceLayout,
    createWorkspaceLayout({
      userId,
      token,
      remoteContributionInvites: capabilities.remoteContributionInvites,
      bridge,
      storage,
      page: window,
      isAtWork: () => isAtWork(store.getState()),
    }),
  );
  const windows = open(
    useStudioWindows,
    createStudioWindows({
      store,
      host: bridge.windows,
      shapeOf: (surface) => windowOf(surface)?.window,
      notices,
    }),
  );
  // Takes both the windows and the layout, so it cannot move above either of them.
  open(usePanelWindows, createPanelWindows({ windows, layout, host: bridge.windows }));
  const { removeCameras, forgetSteps } = canvas;
  const { applyWorkspacePatch } = createWorkspacePatch({ store, removeCameras, forgetSteps, saveNow, addLog });
  const projects = open(
    useProjects,
    createProjects({
      host: bridge.projects,
      store,
      stateToSave,
      restoredWorkspace: (saved) => restoredWorkspace(stateParts, saved),
      applyWorkspace: applyWorkspacePatch,
      onAir: program.onAir.getState,
      notices,
      addLog,
    }),
  );

  // Support, news and reports.
  open(
    useSupport,
    createSupport({ store, bridge, runtime: capabilities.runtime, token, onTokenRefused, page: window, storage }),
  );
  open(useNews, createNews({ store, bridge, token, storage, page: window }));
  // Made last, so that it ends before the services that it reports on.
  const usage = createUsage({
    store,
    bridge,
    token,
    storage,
    page: window,
    userId,
    // These are functions and not values, so that a report describes the moment at which it is
    // made, not the start of Studio.
    onAir: () => program.onAir.getState().composition,
    webinarLayout: () => webinar.settings.getState().layout,
    isLoadingPreset: () => projects.store.getState().busy,
    hasFocusBeside: windows.hasFocus,
  });
  atEnd(usage.dispose);
  // Registered before the watch on the audience below. As the end runs in reverse, the watch stops
  // first, and this false is then the last thing that the tab reports. In the other order, a late
  // change could mark a closed Studio as on air.
  atEnd(() => reportStudioTabVero(false));
  atEnd(reportSession(store, bridge.updates, window));
  atEnd(keepDisplaysOn(store, windows, window));
  // Guests who receive the show count as viewers, even when no broadcast has an audience.
  const isSeen = (state: StudioState) => hasAudience(state) || hasReceivingGuests(state);
  atEnd(watch(store, isSeen, reportStudioTabVero));
  if (capabilities.runtime === 'web') atEnd(letGuestsHear({ store, tapMaster: sound.tapMaster, notices }));
  // A host may have no stream, or no log to listen to. Then there is no function to stop it, and
  // nothing is registered for the end.
  const stopHostLog = bridge.stream?.onLog?.((line) => addLog(String(line)));
  if (stopHostLog) atEnd(stopHostLog);

  for (const [kind, reason] of Object.entries(workspace.unreadable)) {
    addLog(`[persistence] the saved ${kind} is kept aside, it cannot be read: ${reason}`);
    notices.showNoticeModal({
      title: `Your last ${kind} could not be opened`,
      text: 'Studio starts with an empty one. The old one is kept on this computer.',
    });
  }

  // Left out after an interruption, so that no dialog about folders covers a show on air. If the
  // host cannot answer, the empty second function drops the failure and Studio starts as usual.
  if (!interrupted)
    bridge.app?.studioFilesPath?.().then(
      ({ trouble }) => trouble && notices.showNoticeModal({ title: 'A folder does not respond', text: trouble }),
      () => {},
    );

  // The start.
  network.refreshNetworkHealth();
  // `finally` opens Studio after a failed refresh as well, so that an unreachable service does not
  // keep the operator out. `startupPhase` also ends the time limit on the platforms above.
  account.refreshAll({ authAlreadyHandled: true }).finally(() => patch(store, { startupPhase: 'ready' }));
  if (interrupted) {
    // A show on air does not wait for the operator's profile.
    patch(store, { startupPhase: 'ready' });
    // Must come first: the check below reads the state that the takeover leaves behind, and the
    // recording needs its result.
    const isWhole = broadcast.takeOver(interrupted);
    const { show, toldForMs } = interrupted;
    teleprompter.goOn(show.moment.reading);
    // The clock goes on if the broadcast is still running after the takeover, or if the show had
    // none, as when it was only recorded. If there was a broadcast and it could not be continued,
    // the clock is not resumed.
    if (isBroadcasting(store.getState()) || show.broadcast === 'none') sceneClock.goOn(show.moment.clock, toldForMs);
    recording.goOn(show.isRecordingLocal, isWhole);
  } else broadcast.tellIfCutOff();

  return {
    ...studio,
    tellOfUse: usage.tell,
    /** Takes a renewed session. All later calls use its token. */
    adoptSession: (next: StudioSession) => {
      // Compared before the session is replaced. The new session is kept even with the same token,
      // as its other fields may differ, but the services are told about a new token only. They are
      // told after the replacement, so that a call to `token` from within `tokenRenewed` already
      // returns the new one.
      const isRenewed = next.token !== session.token;
      session = next;
      if (!isRenewed) return;
      layout.tokenRenewed();
      guests.tokenRenewed();
      webinar.tokenRenewed();
      contributor.tokenRenewed();
    },
  };
};
/**
 * Derived from the function, so that a member added to the returned object appears here without a
 * second declaration.
 */
export type RunningStudio = ReturnType<typeof createStudioRuntime>;
