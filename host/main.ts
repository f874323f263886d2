/** The composition root of the host process: everything is made, ordered and connected here. */

import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { mainWindowBridge } from '../bridge/mainWindow';
import {
  askQuestion,
  blockPowerSaving,
  chooseFile,
  chooseFileToSave,
  chooseFolder,
  createSecrets,
  createShell,
  listDeviceUsers,
  newSecret,
  openInDefaultBrowser,
  registerLinkScheme,
  setOwnPriority,
  showError,
  showItemInFolder,
  systemClipboard,
  systemFolders,
  watchSoundDevices,
} from '../shell/index';
import { isMissingOrInvalidVarNeloKey, normalizeAxiosError } from './api/failures';
import { createServerClients } from './api/serverClients';
import { createImageLibrary } from './assets/imageLibrary';
import { registerStudioAssetHandlers } from './assets/registerStudioAssetHandlers';
import { createAccountSession } from './auth/accountSession';
import { registerAuthHandlers } from './auth/authHandlers';
import type { MainWindowConfiguration } from './bridgeScripts/configuration';
import { registerScreenCapture } from './capture/screenCapture';
import { readRelease } from './config/release';
import { fetchRemoteEnvironment, writeStoredEnvironment } from './config/remoteEnvironment';
import { createRemoteEnvironmentSwitch } from './config/remoteEnvironmentSwitch';
import {
  buildDevelopmentProtocolArgs,
  resolveBrandedDevelopmentRuntime,
  resolveRuntimeDevServerUrl,
} from './config/runtimeLaunch';
import { isEffectivelyPackaged } from './config/runtimePackaging';
import { announceEnvironment, resolveUrls } from './config/URL';
import { prepareBrandedUserData } from './config/userDataIdentity';
import { createFfmpegSearch } from './ffmpeg/search';
import { createAccountSettings } from './files/accountSettings';
import { resolveBundledAsset } from './files/bundledAssets';
import { createLocalMediaHandler } from './files/localMedia';
import { createStudioFiles, STUDIO_SUBFOLDERS } from './files/studioFiles';
import { createBridgeHandlers } from './ipc/bridgeHandlers';
import { createJoinLinkRouter } from './links/joinLinkRouter';
import { createProductionLog, resolveLogDir } from './logging/productionLog';
import { redactLogLine } from './logging/redaction';
import { registerStudioLogHandlers } from './logs/logHandlers';
import { createSessionLog } from './logs/sessionLog';
import { registerNetworkDiagnosticsHandlers } from './network/networkHandlers';
import { probeRtmpEndpoint } from './network/rtmpProbe';
import { createBrowserConsent } from './oauth/browserConsent';
import { createBrowserSlot } from './oauth/browserSlot';
import { createReturningLinks } from './oauth/returningLinks';
import { registerPageStorageHandlers } from './pageStorage/pageStorage';
import { createDevelopmentServerHandler } from './pages/developmentServer';
import { createPageFilesHandler } from './pages/pageFiles';
import { registerPlatformHandlers } from './platforms/platformHandlers';
import { createProjectStore } from './projects/projectStore';
import { registerProjectHandlers } from './projects/registerProjectHandlers';
import { createRecording } from './recording/recording';
import { registerSavedRtmpHandlers } from './savedRtmp/savedRtmpHandlers';
import { createShutdown, type ReleasedDomain } from './shutdown/shutdown';
import { registerProcessAudio } from './sound/processAudioMain';
import { createStreaming } from './streaming/streaming';
import { writeTextToClipboard } from './system/clipboard';
import { createSafeExternalOpener } from './system/externalOpener';
import { createPowerSave } from './system/powerSave';
import { createSessionState } from './system/sessionState';
import { registerAccountHandlers } from './user/accountHandlers';
import { registerPublicProfileHandlers } from './user/publicProfileHandlers';
import type { UserApi } from './user/userApi';
import { registerWorkspaceLayoutHandlers } from './user/workspaceLayoutHandlers';
import { registerWatermarkHandlers } from './watermark/registerWatermarkHandlers';
import { registerWebOverlayHandlers } from './webOverlay/registerWebOverlayHandlers';
import { devToolsAllowed } from './windows/appShortcutPolicy';
import { contentSecurityPolicy, isMainWindowNavigationAllowed } from './windows/guards';
import { createMainWindow } from './windows/mainWindow';
import { createOpeningFailure } from './windows/openingFailure';
import { mayOpenHere } from './windows/profileQuestion';
import { registerStudioWindows } from './windows/studioWindows';

const OAUTH_PROTOCOL_SCHEME = 'varnelo-studio';
const APPLICATION_NAME = 'VarNelo Vero';
/** The same in every kind of run, so that what a page stores is found again. */
const STUDIO_HOST = 'studio.localhost';
/** The old servers may be gone already. */
const SIGN_OUT_WITHIN_MS = 3000;
const ORIGIN = `http://${STUDIO_HOST}`;
const ENTRY_ADDRESS = `${ORIGIN}/`;

const { env, argv, platform } = process;
const appFolder = join(import.meta.dirname, '..', '..');
const rendererDistDir = join(appFolder, 'dist');
const folders = systemFolders();

// The kind of run. An installer writes the file that makes it a release.
const release = readRelease(join(import.meta.dirname, 'release.json'));
const runtimeDevServerUrl = resolveRuntimeDevServerUrl({ envUrl: env.VARNELO_DEV_SERVER_URL, argv });
const brandedDevelopmentRuntime = resolveBrandedDevelopmentRuntime({
  envMarker: env.VARNELO_BRANDED_DEV_RUNTIME,
  argv,
});
const isDev = runtimeDevServerUrl !== '';
const effectiveIsPackaged = isEffectivelyPackaged({
  appIsPackaged: release !== undefined,
  appPath: appFolder,
  resourcesPath: join(appFolder, 'resources'),
  brandedDevelopmentRuntime,
  devServerUrl: runtimeDevServerUrl,
});
const urls = resolveUrls({
  ...{ env, isPackaged: effectiveIsPackaged, applicationDataFolder: folders.applicationData },
  ...(release && { release }),
});

const profileFolder = prepareBrandedUserData({
  appDataDir: folders.applicationData,
  currentUserDataDir: join(folders.applicationData, 'varnelo-studio'),
  isPackaged: effectiveIsPackaged,
  ...(release?.environment === 'development' && { canonicalName: 'VarNelo Studio DEV' }),
}).path;
process.title = APPLICATION_NAME;

const prodLog = createProductionLog({ dir: resolveLogDir(env, profileFolder), redact: redactLogLine });
const browserFolder = join(profileFolder, 'Browser');
const tellOpeningFailure = createOpeningFailure({ folders: [profileFolder, browserFolder], log: prodLog, showError });
process.on('uncaughtException', (error, origin) => {
  prodLog.error('crash', `uncaughtException: ${error?.stack ?? error}`);
  // Only a failure of this module itself arrives here as a rejection: no window will come.
  if (origin !== 'unhandledRejection') return;
  tellOpeningFailure(error);
  process.exit(1);
});
process.on('unhandledRejection', (reason) =>
  prodLog.error('crash', `unhandledRejection: ${reason instanceof Error ? reason.stack : reason}`),
);

const shell = createShell({
  hosts: [STUDIO_HOST],
  trustedOrigins: [ORIGIN],
  profileFolder: () => browserFolder,
  switches: {
    'autoplay-policy': 'no-user-gesture-required',
    'disable-background-timer-throttling': undefined,
    'disable-renderer-backgrounding': undefined,
    'disable-backgrounding-occluded-windows': undefined,
    // The audio thread would wait for helpers of ordinary priority to collect its garbage: 38 ms for 2 ms of work.
    'js-flags': '--no-parallel-scavenge',
  },
  disabledFeatures: ['CalculateNativeWinOcclusion'],
  enabledFeatures: ['SharedArrayBuffer'],
});
const { application, pages } = shell;
const safeOpenExternal = createSafeExternalOpener(openInDefaultBrowser, urls.localConsentUrl);

const accountSettings = createAccountSettings(profileFolder);
const studioFiles = createStudioFiles({
  userDataFolder: profileFolder,
  documentsFolder: folders.documents,
  homeFolder: folders.home,
  settings: accountSettings,
});

const sessionLog = createSessionLog(prodLog);
const veroPowerSave = createPowerSave(blockPowerSaving);

if (!(await shell.instanceLock.take(profileFolder, argv))) process.exit(0);
announceEnvironment(urls);

const clients = createServerClients({ urls, env, platform });
const secrets = createSecrets({ service: APPLICATION_NAME, log: (line) => prodLog.warn('auth', line) });
const account = createAccountSession({
  profileFolder,
  secrets,
  userApiStatus: clients.userApiStatus,
  log: prodLog,
});

// Links: the system starts the program again for each one, and the second start hands it over.
const programCommand = [process.execPath, ...process.execArgv];
const registerLinks = () =>
  registerLinkScheme(APPLICATION_NAME, OAUTH_PROTOCOL_SCHEME, [
    ...programCommand,
    ...buildDevelopmentProtocolArgs({ appEntry: argv[1] ?? '', runtimeDevServerUrl, brandedDevelopmentRuntime }),
  ]);
const linkIn = (given: readonly string[]) => given.find((text) => text.startsWith(`${OAUTH_PROTOCOL_SCHEME}://`));

const { windows, displays, desktop } = await shell.start();

const otherComputer = shell.profileUsedOn();
if (otherComputer) {
  if (!(await mayOpenHere(otherComputer, askQuestion))) process.exit(0);
  shell.releaseProfile();
}

const bridge = createBridgeHandlers(mainWindowBridge);
const localMediaPath = `/media/${newSecret()}/`;
const allowsDevTools = devToolsAllowed({ isDev, env });
const pageConfiguration = (): MainWindowConfiguration => ({
  channels: bridge.channels(),
  environment: urls.ENVIRONMENT,
  localServers: urls.ENVIRONMENT === 'local' ? { user: urls.serverUrlUser, media: urls.serverUrlMedia } : undefined,
  localMediaPath,
  devToolsAllowed: allowsDevTools,
  platform,
});

const mainWindow = createMainWindow({
  openWindow: windows.open,
  displays,
  profileFolder,
  appFolder,
  entryAddress: ENTRY_ADDRESS,
  isDev,
  log: prodLog,
  pageOptions: {
    origin: ORIGIN,
    mayNavigate: (address) =>
      isMainWindowNavigationAllowed({ isDev, origin: ORIGIN, entryAddress: ENTRY_ADDRESS }, address),
    bridge: {
      script: readFileSync(join(import.meta.dirname, 'mainWindowBridge.js'), 'utf8'),
      configuration: pageConfiguration,
      call: bridge.call,
      receive: bridge.message,
    },
  },
  openExternal: safeOpenExternal,
  cannotOpen: (error) => {
    tellOpeningFailure(error);
    application.quit(1);
  },
  mayClose: () => shutdown.mayClose(),
  askToClose: () => mainWindow.push(bridge.eventChannel('app', 'onCloseRequest')),
});

const studioWindows = registerStudioWindows({
  bridge,
  openWindow: windows.open,
  mainWindow,
  displays,
  profileFolder,
  origin: ORIGIN,
  script: readFileSync(join(import.meta.dirname, 'studioWindowBridge.js'), 'utf8'),
  shortcuts: { devToolsAllowed: allowsDevTools, platform },
  log: prodLog,
});

/** A line of the event log that the operator sees. */
const tellPage = (line: string) => mainWindow.push(bridge.eventChannel('stream', 'onLog'), line);

const streaming = createStreaming({
  bridge,
  clients,
  appVersion: urls.SERVER_COMPAT_APP_VERSION,
  tokenFromPayload: account.tokenFromPayload,
  signedInId: () => account.getUser()?.id,
  isOwnPage: mainWindow.isPage,
  powerSave: veroPowerSave,
  log: prodLog,
});
mainWindow.onPageGone(streaming.handleRendererGone);

const recording = createRecording({
  bridge,
  mainWindow,
  profileFolder,
  defaultFolder: join(folders.videos, 'VarNelo Studio'),
  wholeRecordingFolder: join(folders.videos, 'VarNelo Recordings'),
  settings: accountSettings,
  studioFiles,
  findMediaTools: createFfmpegSearch({ appFolder, isPackaged: effectiveIsPackaged, tellPage }),
  chooseFolder,
  showItemInFolder,
  log: prodLog,
});
const pageStorage = registerPageStorageHandlers({ bridge, folder: join(profileFolder, 'Page storage'), log: prodLog });

/** A domain that holds something at quit gives its release to its name here. */
const releases: Partial<Record<ReleasedDomain, () => unknown>> = {
  powerSaveBlocker: veroPowerSave.stop,
  studioWindows: studioWindows.dispose,
};
const shutdown = createShutdown({
  application,
  log: prodLog,
  releases,
  cleanups: [streaming.shutdownForQuit, recording.shutdown, pageStorage.settled, () => projectStore.settled()],
  stopOutputs: () => Promise.allSettled([streaming.shutdownForQuit(), recording.shutdown()]),
  installDeferredUpdate: async () => false,
  closeStudioWindows: studioWindows.dispose,
  closeMainWindow: () => mainWindow.current()?.close(),
  destroyWindows: () => {
    for (const window of windows.all()) window.destroy();
  },
  tellPage,
});

const warnOfOAuth = (line: string) => prodLog.warn('oauth', line);
const returningLinks = createReturningLinks({
  scheme: OAUTH_PROTOCOL_SCHEME,
  focusMainWindow: mainWindow.focus,
  warn: warnOfOAuth,
});
let isLinkSchemeReady = false;
const browser = createBrowserConsent({
  ...{ clients, urls, env, links: returningLinks, slot: createBrowserSlot(), warn: warnOfOAuth },
  isLinkSchemeReady: () => isLinkSchemeReady,
  openExternal: safeOpenExternal,
  tellOpened: (provider) => mainWindow.push(bridge.eventChannel('auth', 'onExternalBrowserOpened'), { provider }),
  tellReturned: (provider) => mainWindow.push(bridge.eventChannel('auth', 'onExternalBrowserReturned'), { provider }),
});
const joinLinks = createJoinLinkRouter({
  scheme: OAUTH_PROTOCOL_SCHEME,
  deliver: (code) => {
    const window = mainWindow.current();
    if (!window || window.page.isLoading() || window.page.isGone()) return false;
    mainWindow.push(bridge.eventChannel('production', 'onJoinLink'), code);
    return true;
  },
  handleOther: (link) => returningLinks.receive(link),
});
shell.instanceLock.answerStarts((given) => {
  if (shutdown.mayClose()) return false;
  mainWindow.focus();
  const link = linkIn(given);
  if (link) joinLinks.route(link);
  return true;
});

bridge.answer('app', 'version', () => urls.appVersion);
bridge.answer('app', 'environment', () => ({
  ...clients.getDesktopClientMetadata(),
  userApiBaseUrl: clients.userApiBaseUrl(),
  mediaApiBaseUrl: clients.mediaApiBaseUrl(),
}));
bridge.answer('app', 'confirmClose', shutdown.handleConfirmClose);
bridge.answer('app', 'studioFilesPath', () => ({ root: studioFiles.root(), subfolders: STUDIO_SUBFOLDERS }));
bridge.answer('app', 'setBroadcastPriority', ({ active }) => {
  // While a picture goes out, the sound of every process must not fall behind under load.
  setOwnPriority(active);
  return { ok: true };
});
bridge.answer('app', 'readBundledAsset', async ({ url }) => {
  const file = resolveBundledAsset(rendererDistDir, ORIGIN, url);
  if (!file) throw new Error('Not a bundled asset');
  return readFile(file);
});
bridge.answer('clipboard', 'writeText', (text) => writeTextToClipboard(text, systemClipboard));
registerStudioLogHandlers({
  bridge,
  sessionLog,
  clipboard: systemClipboard,
  documentsFolder: folders.documents,
  diagnostics: { version: urls.appVersion, platform: `${platform} ${process.arch}` },
  chooseFileToSave,
  openFolder: (folder) => openInDefaultBrowser(pathToFileURL(folder).href),
  log: prodLog,
});
bridge.receive('app', 'rendererReady', (_request, sender) => mainWindow.acceptReady(sender));
// One channel answers for microphones and cameras.
const soundDevices = watchSoundDevices({
  browserProcessId: shell.browserProcessId,
  pulled: (devices) => mainWindow.push(bridge.eventChannel('devices', 'onSoundDevicesPulled'), devices),
  changed: () => mainWindow.push(bridge.eventChannel('devices', 'onSoundDevicesChanged')),
});
bridge.answer('devices', 'defaultSoundDevices', soundDevices.defaults);
bridge.answer('devices', 'cameraUsers', async (kind) => ({
  users: await listDeviceUsers(kind === 'webcam' ? 'camera' : 'microphone'),
}));
Object.assign(releases, registerScreenCapture({ bridge, desktop, displays, mainWindow, origin: ORIGIN, log: prodLog }));
releases.processAudio = registerProcessAudio({
  bridge,
  desktop,
  browserProcessId: shell.browserProcessId,
  origin: ORIGIN,
  log: prodLog,
});
Object.assign(
  releases,
  registerWebOverlayHandlers({
    ...{ bridge, mainWindow, studioFiles, origin: ORIGIN, log: prodLog },
    openExternal: safeOpenExternal,
  }),
);
bridge.answer('studioConfig', 'setAccount', (accountId) => {
  accountSettings.setAccount(accountId);
  return true as const;
});
const { signOut } = registerAuthHandlers({
  bridge,
  clients,
  account,
  isTrustedAuthRenderer: mainWindow.isPage,
  isOnAir: streaming.isOnAir,
  diagnose: console.info,
  browser,
  beforeLogout: streaming.shutdownForSignOut,
});
registerAccountHandlers({ bridge, clients, account });
registerSavedRtmpHandlers({
  bridge,
  isTrustedAuthRenderer: mainWindow.isPage,
  signedInId: () => account.getUser()?.id,
  file: join(profileFolder, 'varnelo-rtmp-saved-v1.json'),
  cipher: secrets,
  log: (line) => prodLog.warn('destinations', line),
});

registerPlatformHandlers({
  ...{ bridge, clients, browser },
  tokenFromPayload: account.tokenFromPayload,
  log: tellPage,
  diagnose: console.info,
});
registerNetworkDiagnosticsHandlers({
  bridge,
  os: { networkInterfaces },
  urls,
  env,
  probeRtmpEndpoint,
  logger: prodLog,
});
const userApi: UserApi = {
  tokenFromPayload: account.tokenFromPayload,
  userAxiosResponse: clients.userAxiosResponse,
  normalizeAxiosError,
  isMissingOrInvalidVarNeloKey,
};
registerWorkspaceLayoutHandlers(bridge, userApi);
registerPublicProfileHandlers(bridge, userApi);

const imageLibrary = createImageLibrary({
  assetsDir: studioFiles.assetsDir,
  libraryFile: studioFiles.imageLibraryFile,
});
registerStudioAssetHandlers({ bridge, library: imageLibrary, chooseFile, log: prodLog });
registerWatermarkHandlers({ bridge, chooseFile, clients, account, diagnose: console.info });
const projectStore = createProjectStore({
  projectsDir: studioFiles.projectsDir,
  library: imageLibrary,
  appVersion: urls.appVersion,
  log: prodLog,
});
registerProjectHandlers({
  bridge,
  store: projectStore,
  openFolder: (path) => openInDefaultBrowser(pathToFileURL(path).href),
  log: prodLog,
});

pages.serve(localMediaPath, createLocalMediaHandler(prodLog, [ORIGIN]));
pages.serveRest(
  isDev
    ? createDevelopmentServerHandler(runtimeDevServerUrl)
    : createPageFilesHandler(rendererDistDir, contentSecurityPolicy({ isDev })),
);

const root = studioFiles.resolveRoot();
sessionLog.open(root, `VarNelo Studio ${urls.appVersion}`);
prodLog.info('app', `application started - version ${urls.appVersion}, env ${urls.ENVIRONMENT}, platform ${platform}`);
prodLog.info('app', `studio files root: ${root}`);

const sessionState = createSessionState(bridge);
if (urls.REMOTE_ENVIRONMENT_ENABLED && release?.environmentFile) {
  const { environmentFile: address } = release;
  const remoteEnvironment = createRemoteEnvironmentSwitch({
    launchEnvironment: urls.ENVIRONMENT,
    hasStoredEnvironment: urls.HAS_STORED_REMOTE_ENVIRONMENT,
    fetchEnvironment: (withinMs) => fetchRemoteEnvironment({ address, platform, version: urls.appVersion, withinMs }),
    storeEnvironment: (environment) => writeStoredEnvironment(urls.REMOTE_ENVIRONMENT_FILE, environment),
    isBusy: sessionState.isBusy,
    signOut: () => Promise.race([signOut(), sleep(SIGN_OUT_WITHIN_MS, undefined, { ref: false })]),
    restart: () => {
      prodLog.info('environment', 'restarting on the new environment');
      application.relaunch();
      application.quit();
    },
    log: {
      info: (line) => prodLog.info('environment', line),
      warn: (line) => prodLog.warn('environment', line),
    },
  });
  // The servers must be right before anybody can sign in.
  if (!(await remoteEnvironment.prepareFirstLaunch())) await new Promise(() => {});
  sessionState.onReported(() => remoteEnvironment.check());
  remoteEnvironment.startChecks();
}

mainWindow.create();
sessionLog.removeExpired();
const firstLink = linkIn(argv);
if (firstLink) setTimeout(() => joinLinks.route(firstLink));
mainWindow.current()?.page.onLoaded(joinLinks.flush);

mainWindow.onClosed(() => {
  // A window beside it that is still open must not keep a confirmed exit from ending the program.
  if (platform !== 'darwin') application.quit();
});
isLinkSchemeReady = registerLinks();
