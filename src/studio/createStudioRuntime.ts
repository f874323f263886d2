import type { VarNeloBridge } from '../../bridge/mainWindow';
import { setStoredItemAside, storageTrouble } from '../config/accountStorage';
import { reportStudioTabVero } from '../config/singleStudioTab';
import { readStudioCapabilities } from '../config/studioCapabilities';
import type { SessionTokenManager } from '../features/auth/session/sessionTokenManager';
import { type StudioSession, stableAccountId } from '../features/auth/session/studioSession';
import { createStore, patch, watch } from '../store';
import type { LogLine } from '../ui';
import { createBroadcast, type Interrupted, withShowOnAir } from './broadcast';
import { createBorderCrop, createCapture, createLayerCaptures } from './capture';
import { createDestinations, withoutStreamKeys } from './destinations';
import { createFeeds } from './feeds';
import { createWorkspacePatch, createWorkspaceSaving, openWorkspace } from './persistence';
import { createProgram } from './program';
import { createProjects } from './projects';
import { createRecording } from './recording';
import {
  createAccountRefresh,
  createEventLog,
  createLogCopies,
  createNetworkHealth,
  createNotices,
  createSettingsDialog,
  createVeroDiagnostics,
  reportSession,
  type StudioState,
} from './runtime';
import { createCanvas, createCanvasPreviews } from './scenes';
import { createSound } from './sound';
import { createSourceClipboard, createSourceDialogs } from './sources';
import { createTeleprompter } from './teleprompter';
import { createWatermark } from './watermark';
import { createWebOverlays } from './webOverlays';
import {
  captureLegacyArchive,
  createPanelWindows,
  createSceneClock,
  createStudioWindows,
  createWorkspaceLayout,
  registerEscapeLayer,
  windowOf,
} from './workspace';

type Given = {
  session: StudioSession;
  /** The page before this one has died on air. */
  interrupted?: Interrupted | undefined;
  bridge: VarNeloBridge;
  tokens: SessionTokenManager;
  onAuthInvalid: () => void;
  onSessionUpdate: (session: StudioSession) => void;
};

/** The event log shows the newest lines. */
const LOG_LINES = 5000;
/** The service asks every platform. The Studio opens without their answers, and takes them when they come. */
const PLATFORMS_WITHIN_MS = 2000;

/**
 * One Studio window's production: its state and the services that work on it, made and ended here in one order. React
 * draws what it holds and calls its operations.
 */
export const createStudioRuntime = ({
  bridge,
  tokens,
  interrupted,
  onAuthInvalid,
  onSessionUpdate,
  ...given
}: Given) => {
  let session = given.session;
  const storage = window.localStorage;
  // First: opening the production clears the former layout away.
  captureLegacyArchive(storage);
  const workspace = openWorkspace({
    storage,
    user: session.user,
    offersDeviceSetup: true,
    setItemAside: setStoredItemAside,
  });
  const store = createStore<StudioState>(
    interrupted ? withShowOnAir(workspace.state, interrupted.show) : workspace.state,
  );
  const logLines = createStore<readonly LogLine[]>([]);

  const eventLog = createEventLog({
    appendToSession: bridge.logs?.append,
    show: (newest) => logLines.update((lines) => [...lines, ...newest].slice(-LOG_LINES)),
    isLive: () => store.getState().isVero || store.getState().isStartingVero,
  });
  const addLog = (line: string) => eventLog.addLog(withoutStreamKeys(line, store.getState().destinations));
  const logCopies = createLogCopies({ logLines, eventLog, host: bridge.logs });
  const notices = createNotices(store);
  const settings = createSettingsDialog(store);
  const veroDiagnostics = createVeroDiagnostics({ store, addLog });
  const feeds = createFeeds({ store, addLog });
  const previews = createCanvasPreviews(window);
  const masterLevel = (): number => sound.masterLevel();
  const program = createProgram({
    ...{ store, bridge, feeds, previews, masterLevel, addLog },
    page: window,
    takenOver: interrupted?.show.program,
  });
  const captures = createLayerCaptures(feeds);
  const isEditingText = (): boolean => sourceDialogs.dialog.getState()?.kind === 'text';
  const canvas = createCanvas({ store, previews, addLog, captures, isEditingText });
  const capture = createCapture({
    store,
    bridge,
    page: window,
    captures,
    layers: canvas.actions,
    onAir: program.onAir,
    notices,
    addLog,
  });
  const webOverlays = createWebOverlays({
    ...{ store, bridge, captures, layers: canvas.actions, onAir: program.onAir, addLog },
  });
  const sound = createSound({
    store,
    bridge,
    page: window,
    onAir: program.onAir,
    userId: stableAccountId(session.user),
    captured: feeds.sources,
    devices: capture.devices,
    recovery: capture.recovery,
    notices,
    addLog,
  });
  const sceneClock = createSceneClock({
    store,
    onAir: program.onAir,
    previews,
    page: window,
    storage,
    setActiveScene: canvas.actions.setActiveScene,
    takeProgram: program.actions.takeProgram,
  });
  const teleprompter = createTeleprompter({ storage, page: window, notices });
  const { transforms } = canvas;
  const stopCroppingBorders = createBorderCrop({ store, feeds, transforms, layers: canvas.actions });
  const leaveEscape = transforms.running.subscribe(() => registerEscapeLayer('transform', transforms.isTransforming()));
  const saving = createWorkspaceSaving({ store, page: window, storage, storageTrouble, addLog, notices });
  const { saveNow } = saving;
  const network = createNetworkHealth({ store, bridge, page: window });
  const capabilities = readStudioCapabilities();
  const sourceDialogs = createSourceDialogs({
    store,
    bridge,
    canvas: canvas.actions,
    notices,
    levelOf: (channel) => sound.levels.read(channel).level,
    storage,
  });
  const sourceClipboard = createSourceClipboard({ store, layers: { ...canvas.actions, ...capture.actions } });
  const destinations = createDestinations({
    store,
    bridge,
    capabilities,
    userId: stableAccountId(session.user),
    session: () => session,
    notices,
    addLog,
    onAuthInvalid,
    storage,
  });
  const broadcast = createBroadcast({
    store,
    bridge,
    runtime: capabilities.runtime,
    session: () => session,
    userId: stableAccountId(session.user),
    program,
    captured: feeds.sources.getState,
    sound,
    destinations,
    notices,
    addLog,
    clearLogs: logCopies.clearLogs,
  });
  const output = { ...program, tapMaster: sound.tapMaster };
  const recording = createRecording({ store, bridge, capabilities, page: window, output, notices, addLog });
  const { dispose: stopRefreshing, ...account } = createAccountRefresh({
    store,
    bridge,
    tokens,
    session: () => session,
    addLog,
    onAuthInvalid,
    onSessionUpdate,
    refreshPlatforms: (token) => {
      const refreshed = destinations.refreshPlatformAccounts(token, { refreshCredentials: true });
      if (store.getState().startupPhase === 'ready') return refreshed;
      return Promise.race([refreshed, new Promise<false>((goOn) => setTimeout(goOn, PLATFORMS_WITHIN_MS, false))]);
    },
  });
  const watermark = createWatermark({
    store,
    host: bridge.watermark,
    canEdit: capabilities.watermarkEditing,
    token: () => session.token,
    updateSessionUser: account.updateSessionUser,
    notices,
    addLog,
  });
  const workspaceLayout = createWorkspaceLayout({
    userId: stableAccountId(session.user),
    token: () => session.token,
    remoteContributionInvites: capabilities.remoteContributionInvites,
    bridge,
    storage,
    page: window,
  });
  const studioWindows = createStudioWindows({
    store,
    host: bridge.windows,
    shapeOf: (surface) => windowOf(surface)?.window,
    notices,
  });
  const panelWindows = createPanelWindows({ windows: studioWindows, layout: workspaceLayout, host: bridge.windows });
  const { applyWorkspacePatch } = createWorkspacePatch({ store, removeCameras: canvas.removeCameras, saveNow, addLog });
  const projects = createProjects({ host: bridge.projects, store, applyWorkspace: applyWorkspacePatch, addLog });
  const stopTellingTabs = watch(store, (state) => state.isVero || state.isStartingVero, reportStudioTabVero);
  const stopReporting = reportSession(store, bridge.updates, window);
  const stopHostLog = bridge.stream?.onLog?.((line) => addLog(String(line)));

  if (workspace.unreadable) {
    addLog(`[persistence] the saved workspace is kept aside, it cannot be read: ${workspace.unreadable}`);
    notices.showNoticeModal({
      title: 'Your last production could not be opened',
      text: 'The Studio starts with an empty one. The old one is kept on this computer.',
    });
  }
  network.refreshNetworkHealth();
  account.refreshAll({ authAlreadyHandled: true }).finally(() => patch(store, { startupPhase: 'ready' }));
  if (interrupted) {
    // Whoever is on air does not wait for their profile.
    patch(store, { startupPhase: 'ready' });
    broadcast.takeOver(interrupted);
  }

  return {
    store,
    logLines,
    addLog,
    veroDiagnostics,
    workspaceLayout,
    session: () => session,
    feeds,
    program,
    previews,
    transforms,
    sound,
    sourceDialogs,
    sceneClock,
    teleprompter,
    broadcast,
    recording,
    projects: projects.store,
    studioWindows,
    panelWindows,
    actions: {
      ...notices,
      ...settings,
      ...canvas.actions,
      ...capture.actions,
      ...webOverlays.actions,
      ...sound.actions,
      ...program.actions,
      ...sceneClock.actions,
      ...sourceDialogs.actions,
      ...sourceClipboard,
      applyWorkspacePatch,
      ...projects.actions,
      ...logCopies,
      prepareToClose: eventLog.prepareToClose,
      refreshNetworkHealth: network.refreshNetworkHealth,
      ...account,
      ...watermark,
      ...destinations.actions,
      ...broadcast.actions,
      ...recording.actions,
      ...studioWindows.actions,
    },
    /** The session as the page now has it: renewed tokens reach every call that is still to come. */
    adoptSession: (next: StudioSession) => {
      const isRenewed = next.token !== session.token;
      session = next;
      if (isRenewed) workspaceLayout.tokenRenewed();
    },
    /** In the reverse order of their making. */
    dispose: () => {
      stopHostLog?.();
      stopTellingTabs();
      stopReporting();
      reportStudioTabVero(false);
      stopRefreshing();
      panelWindows.dispose();
      studioWindows.dispose();
      projects.dispose();
      workspaceLayout.dispose();
      recording.dispose();
      broadcast.dispose();
      destinations.dispose();
      sourceDialogs.dispose();
      network.dispose();
      saving.dispose();
      leaveEscape();
      stopCroppingBorders();
      sound.dispose();
      webOverlays.dispose();
      capture.dispose();
      teleprompter.dispose();
      sceneClock.dispose();
      canvas.dispose();
      program.dispose();
      previews.dispose();
      feeds.dispose();
      veroDiagnostics.dispose();
      eventLog.flush();
    },
  };
};
export type StudioRuntime = ReturnType<typeof createStudioRuntime>;
export type StudioActions = StudioRuntime['actions'];
