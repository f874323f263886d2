/** Starts the host: creates every part of it, in order, and connects them. */

import { readFileSync } from 'node:fs';
import { release as systemRelease, tmpdir, uptime } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { mainWindowBridge } from '../bridge/mainWindow';
import {
  askQuestion,
  blockPowerSaving,
  chooseFile,
  chooseFiles,
  chooseFileToSave,
  chooseFolder,
  createNotifications,
  createSecrets,
  createShell,
  type LinkState,
  newSecret,
  openInDefaultBrowser,
  registerLinkScheme,
  showError,
  showItemInFolder,
  systemClipboard,
  systemFolders,
} from '../shell/index';
import { createAdmissionLinks } from './admission/admissionLinks';
import { registerAdmissionNotifier } from './admission/admissionNotifier';
import { introduceDesktop } from './api/introduction';
import { createServerClients } from './api/serverClients';
import { registerAppHandlers } from './app/appHandlers';
import { registerStudioAssetHandlers } from './assets/registerStudioAssetHandlers';
import { createAccountSession } from './auth/accountSession';
import { registerAuthHandlers } from './auth/authHandlers';
import { createKeptCredential } from './auth/keptCredential';
import { registerSocialSignIn } from './auth/socialSignIn';
import type { MainWindowConfiguration } from './bridgeScripts/configuration';
import { registerScreenCapture } from './capture/screenCapture';
import { readRelease } from './config/release';
import { fetchRemoteEnvironment, writeStoredEnvironment } from './config/remoteEnvironment';
import { createRemoteEnvironmentSwitch } from './config/remoteEnvironmentSwitch';
import {
  buildDevelopmentProtocolArgs,
  resolveBrandedDevelopmentRuntime,
  resolveRuntimeDevServerUrl,
  serverSettingsOf,
} from './config/runtimeLaunch';
import { isEffectivelyPackaged } from './config/runtimePackaging';
import { announceEnvironment, resolveUrls } from './config/serverUrls';
import { prepareBrandedUserData } from './config/userDataIdentity';
import { registerDaws } from './daw/registerDaws';
import { registerDeviceHandlers } from './devices/deviceHandlers';
import { registerStudioLogHandlers } from './eventLog/logHandlers';
import { createSessionLog } from './eventLog/sessionLog';
import { registerEncoders } from './ffmpeg/encoders/registerEncoders';
import { createFfmpegSearch } from './ffmpeg/search';
import { createAccountSettings } from './files/accountSettings';
import { createLocalMediaHandler } from './files/localMedia';
import { registerStudioConfigHandlers } from './files/studioConfigHandlers';
import { createStudioFiles } from './files/studioFiles';
import { createHostLog, resolveLogDir } from './hostLog/hostLog';
import { redactLogLine } from './hostLog/redaction';
import { createBridgeHandlers } from './ipc/bridgeHandlers';
import { createLinks } from './links/links';
import { registerLoad } from './load/registerLoad';
import { registerMediaHandlers } from './media/registerMediaHandlers';
import { registerNetworkDiagnosticsHandlers } from './network/networkHandlers';
import { registerPageStorageHandlers } from './pageStorage/pageStorage';
import { createDevelopmentServerHandler } from './pages/developmentServer';
import { createPageFilesHandler } from './pages/pageFiles';
import { registerPlatformHandlers } from './platforms/platformHandlers';
import { registerProductionHandlers } from './production/productionHandlers';
import { registerProjectHandlers } from './projects/registerProjectHandlers';
import { registerRoomEvents } from './realtime/registerRoomEvents';
import { createRecording } from './recording/recording';
import { registerSavedRtmpHandlers } from './savedRtmp/savedRtmpHandlers';
import type { Shared } from './shared';
import { type AtQuit, createShutdown } from './shutdown/shutdown';
import { registerProcessAudio } from './sound/registerProcessAudio';
import { createFfmpegStreaming } from './streaming/ffmpegStreaming';
import { createStreaming } from './streaming/streaming';
import { registerReplyNotifier } from './support/replyNotifier';
import { registerTicketHandlers } from './support/ticketHandlers';
import { registerClipboardHandlers } from './system/clipboard';
import { createSafeExternalOpener } from './system/externalOpener';
import { createPowerSave } from './system/powerSave';
import { createSessionState } from './system/sessionState';
import { neverWaitForTerminal } from './system/terminalOutput';
import { registerUpdates } from './updates/registerUpdates';
import { registerUsage } from './usage/usageHandlers';
import { registerAccountHandlers } from './user/accountHandlers';
import { registerAnnouncementHandlers } from './user/announcementHandlers';
import { registerCommentHandlers } from './user/commentHandlers';
import { registerInviteSettingsHandlers } from './user/inviteSettingsHandlers';
import { registerPublicProfileHandlers } from './user/publicProfileHandlers';
import { registerWorkspaceLayoutHandlers } from './user/workspaceLayoutHandlers';
import { registerWatermarkHandlers } from './watermark/registerWatermarkHandlers';
import { registerWebOverlayHandlers } from './webOverlay/registerWebOverlayHandlers';
import { devToolsAllowed } from './windows/appShortcutPolicy';
import { contentSecurityPolicy, isMainWindowNavigationAllowed } from './windows/guards';
import { createMainWindow } from './windows/mainWindow';
import { createOpeningFailure } from './windows/openingFailure';
import { mayOpenHere } from './windows/profileQuestion';
import { registerStudioWindows } from './windows/studioWindows';

/**
 * `linkIn` searches start arguments for this scheme and `registerLinks` registers it with the
 * system, so both must use the same value.
 */
const OAUTH_PROTOCOL_SCHEME = 'varnelo-studio';
/**
 * The product is called VarNelo Studio. The system knows the program by this older name, and the key that encrypts the
 * saved sign-in is stored under it.
 */
const APPLICATION_NAME = 'VarNelo Vero';
const NOTIFIER_NAME = 'VarNelo Vero Desktop';
/** The same in every kind of run, so that a page finds what it has stored. */
const STUDIO_HOST = 'studio.localhost';
/** Limits the wait: the old servers may no longer be there. */
const SIGN_OUT_WITHIN_MS = 3000;
/**
 * The shell serves this host and trusts this origin, and the navigation check and the local media
 * handler receive it too. Browsers keep stored data per origin, so a change here would hide what
 * the pages have saved.
 */
const ORIGIN = `http://${STUDIO_HOST}`;
const ENTRY_ADDRESS = `${ORIGIN}/`;

neverWaitForTerminal();
const { env, argv, platform } = process;
/**
 * Two folders above this module, so the module has to stay at that depth. `release.json` and the
 * bridge scripts are read from the module's own folder instead.
 */
const appFolder = join(import.meta.dirname, '..', '..');
const rendererDistDir = join(appFolder, 'dist');
const resourcesPath = join(appFolder, 'resources');
const folders = systemFolders();

// An installer writes this file. It makes the run a release.
const release = readRelease(join(import.meta.dirname, 'release.json'));
const runtimeDevServerUrl = resolveRuntimeDevServerUrl({ envUrl: env.VARNELO_DEV_SERVER_URL, argv });
const brandedDevelopmentRuntime = resolveBrandedDevelopmentRuntime({
  envMarker: env.VARNELO_BRANDED_DEV_RUNTIME,
  argv,
});
/**
 * An empty address means that no development server is used. This choice later decides where the
 * icon and the pages come from.
 */
const isDev = runtimeDevServerUrl !== '';
/**
 * A release file alone does not settle this: the development server and the branded runtime are
 * taken into account, too.
 */
const effectiveIsPackaged = isEffectivelyPackaged({
  appIsPackaged: release !== undefined,
  appPath: appFolder,
  resourcesPath,
  brandedDevelopmentRuntime,
  devServerUrl: runtimeDevServerUrl,
});
/**
 * Without a release the key is left out altogether instead of being set to undefined.
 */
const urls = resolveUrls({
  env,
  isPackaged: effectiveIsPackaged,
  applicationDataFolder: folders.applicationData,
  ...(release && { release }),
});

/**
 * Has to run before anything that stores data: the log, the browser folder, the settings, the
 * instance lock and the saved sign-in all depend on this path. A release for the development
 * environment asks for a name of its own.
 */
const profileFolder = prepareBrandedUserData({
  appDataDir: folders.applicationData,
  currentUserDataDir: join(folders.applicationData, 'varnelo-studio'),
  isPackaged: effectiveIsPackaged,
  ...(release?.environment === 'development' && { canonicalName: 'VarNelo Studio DEV' }),
}).path;
process.title = APPLICATION_NAME;

/**
 * Created ahead of the crash handlers, which write to it. The redaction is handed over here, so
 * callers pass their lines as they are.
 */
const hostLog = createHostLog({ dir: resolveLogDir(env, profileFolder), redact: redactLogLine });
const browserFolder = join(profileFolder, 'Browser');
const tellOpeningFailure = createOpeningFailure({
  folders: [profileFolder, browserFolder, tmpdir()],
  log: hostLog,
  showError,
});
// With this handler in place, Node no longer ends the process after an uncaught exception. A
// thrown error is logged and the program goes on. Only a failed start, which arrives as a
// rejection, leads to the message and exit code 1.
process.on('uncaughtException', (error, origin) => {
  hostLog.error('crash', `uncaughtException: ${error?.stack ?? error}`);
  // A rejection of this module itself arrives here, too. In that case no window will open.
  if (origin !== 'unhandledRejection') return;
  tellOpeningFailure(error);
  process.exit(1);
});
// Because this handler exists, Node does not turn an ordinary rejection into an uncaught
// exception. It is logged and the program goes on. A reason that is not an Error has no stack and
// is written as text.
process.on('unhandledRejection', (reason) =>
  hostLog.error('crash', `unhandledRejection: ${reason instanceof Error ? reason.stack : reason}`),
);

/**
 * Only sets the shell up. It is started further down, once the instance lock is held, so a second
 * start ends before that.
 */
const shell = createShell({
  hosts: [STUDIO_HOST],
  trustedOrigins: [ORIGIN],
  profileFolder: () => browserFolder,
  switches: {
    'autoplay-policy': 'no-user-gesture-required',
    'disable-background-timer-throttling': undefined,
    'disable-renderer-backgrounding': undefined,
    'disable-backgrounding-occluded-windows': undefined,
    // Picture and sound reach a service on this computer even when the network is gone.
    'allow-loopback-in-peer-connection': undefined,
    // Otherwise the audio thread waits for helper threads of normal priority when it collects garbage: 38 ms for 2 ms
    // of work.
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

const sessionLog = createSessionLog(hostLog, accountSettings.account);

// A second start on the same profile ends here, with code 0 because this is no failure. It hands
// over its arguments, and the running Studio receives those of later starts in `answerStarts`
// below.
if (!(await shell.instanceLock.take(profileFolder, argv))) process.exit(0);
// Comes after the lock, so a start that ends at once announces nothing.
announceEnvironment(urls);

/**
 * Built from the addresses resolved at launch. A change of environment therefore restarts the
 * program instead of replacing these clients.
 */
const clients = createServerClients({ urls, env, introduction: introduceDesktop(urls, platform) });
const secrets = createSecrets({ service: APPLICATION_NAME, log: (line) => hostLog.warn('auth', line) });
const account = createAccountSession(
  createKeptCredential({ profileFolder, secrets, userApiStatus: clients.userApiStatus, log: hostLog }),
);

// For each link, the system starts the program again, and that start passes the link on, or opens the Studio. The thread
// pool is as large as with `npm start`.
const programCommand = [
  '/usr/bin/env',
  'UV_THREADPOOL_SIZE=32',
  ...serverSettingsOf(env),
  process.execPath,
  ...process.execArgv,
];
/**
 * In development the icon comes from `public`, since `dist` need not have been built.
 */
const icon = join(isDev ? join(appFolder, 'public') : rendererDistDir, 'varnelo-icon.png');
/**
 * Only defined here and called on the last line. `argv[1]` is the path of the script that Node was
 * started with, so the system can repeat this start.
 */
const registerLinks = () =>
  registerLinkScheme({ name: APPLICATION_NAME, scheme: OAUTH_PROTOCOL_SCHEME, icon }, [
    ...programCommand,
    ...buildDevelopmentProtocolArgs({ appEntry: argv[1] ?? '', runtimeDevServerUrl, brandedDevelopmentRuntime }),
  ]);
/**
 * Gives the first argument that begins with the scheme, or undefined. It serves both this start
 * and later ones, whose other arguments are ignored.
 */
const linkIn = (given: readonly string[]) => given.find((text) => text.startsWith(`${OAUTH_PROTOCOL_SCHEME}://`));

const { windows, displays, desktop } = await shell.start();

/**
 * The profile may be marked as used on another computer. Only the operator can tell whether that
 * is still true, so the mark is released after a yes, and a no ends the program before it works
 * with the profile any further.
 */
const otherComputer = shell.profileUsedOn();
if (otherComputer) {
  if (!(await mayOpenHere(otherComputer, askQuestion))) process.exit(0);
  shell.releaseProfile();
}

/**
 * Created before the window and the domains, because the window delivers the page's calls to it
 * and the domains register their answers on it.
 */
const bridge = createBridgeHandlers(mainWindowBridge);
/**
 * The path contains a new secret in every run, so an address kept from an earlier run leads
 * nowhere. The page learns the path from its configuration, and `pages.serve` below must use the
 * same value.
 */
const localMediaPath = `/media/${newSecret()}/`;
const allowsDevTools = devToolsAllowed({ isDev, env });
/**
 * A function and not an object, so that the channels are read when a page needs them. At this
 * point no handler has been registered yet.
 */
const pageConfiguration = (): MainWindowConfiguration => ({
  channels: bridge.channels(),
  hasGuests: urls.FEATURE_REMOTE_GUESTS,
  environment: urls.ENVIRONMENT,
  localServers: urls.ENVIRONMENT === 'local' ? { user: urls.serverUrlUser, media: urls.serverUrlMedia } : undefined,
  localMediaPath,
  devToolsAllowed: allowsDevTools,
  platform,
});

/**
 * This prepares the window. `mainWindow.create()` opens it near the end of the module, when the
 * handlers and the pages are in place.
 */
const mainWindow = createMainWindow({
  openWindow: windows.open,
  displays,
  profileFolder,
  appFolder,
  entryAddress: ENTRY_ADDRESS,
  isDev,
  log: hostLog,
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
  // Without its main window the program is of no use, so it quits with code 1 after the message.
  cannotOpen: (error) => {
    tellOpeningFailure(error);
    application.quit(1);
  },
  // `shutdown` is declared further down. Calling this before that declaration has run would throw,
  // so the window must not be created earlier.
  mayClose: () => shutdown.mayClose(),
  // The page puts the question to the operator. A yes comes back through the `confirmClose` given
  // to the app handlers.
  askToClose: () => mainWindow.push(bridge.eventChannel('app', 'onCloseRequest')),
});

const tellPage = (line: string) => mainWindow.push(bridge.eventChannel('stream', 'onLog'), line);

/**
 * Stays 'failed' until the last line of the module has registered the scheme, and for good in a
 * run with `VARNELO_E2E` set to 1.
 */
let linkState: LinkState = 'failed';
const links = createLinks({
  bridge,
  mainWindow,
  clients,
  urls,
  env,
  log: hostLog,
  scheme: OAUTH_PROTOCOL_SCHEME,
  // Passed as a function, because the value is assigned only after the links have been created.
  linkState: () => linkState,
  openExternal: safeOpenExternal,
});

/**
 * What the domains have in common. Most of them receive a spread copy, so a field that is replaced
 * here later would not reach a domain that is already registered.
 */
const shared: Shared = {
  bridge,
  mainWindow,
  origin: ORIGIN,
  clients,
  urls,
  env,
  account,
  browser: links.browser,
  profileFolder,
  studioFiles,
  settings: accountSettings,
  secrets,
  folders,
  displays,
  desktop,
  clipboard: systemClipboard,
  browserProcessId: shell.browserProcessId,
  chooseFile,
  chooseFiles,
  chooseFileToSave,
  chooseFolder,
  showItemInFolder,
  openFolder: (folder) => openInDefaultBrowser(pathToFileURL(folder).href),
  findMediaTools: createFfmpegSearch({ appFolder, isPackaged: effectiveIsPackaged, tellPage }),
  log: hostLog,
  tellPage,
  diagnose: console.info,
};

/**
 * The shutdown receives this array while later domains have yet to join it. It therefore has to
 * read the list when the program ends, and a copy made too early would miss them.
 */
const domains: AtQuit[] = [];
/** Registers a domain that has something to release or finish when the program ends. */
const untilQuit = <Domain extends AtQuit>(domain: Domain): Domain => {
  // The domain is returned with its own type, so a registration can be wrapped in place and
  // members such as `streaming.isOnAir` remain usable.
  domains.push(domain);
  return domain;
};

const studioWindows = untilQuit(
  registerStudioWindows({
    ...shared,
    openWindow: windows.open,
    script: readFileSync(join(import.meta.dirname, 'studioWindowBridge.js'), 'utf8'),
    shortcuts: { devToolsAllowed: allowsDevTools, platform },
  }),
);
const sessionState = createSessionState(shared);
/**
 * Streaming and production have power savers of their own. With a shared one, the end of one task
 * could lift the block that another still needs.
 */
const workLock = createPowerSave(blockPowerSaving);
sessionState.onReported(() => (sessionState.isBusy() ? workLock.start() : workLock.stop()));
const encoders = registerEncoders({ ...shared, sessionState });
/**
 * `sleptMs` includes the uptime before this program started, so only the difference between two
 * readings counts. After a start at 1,000 s of uptime it stays near 1,000,000, and a sleep of 60 s
 * raises it to about 1,060,000.
 */
const streaming = untilQuit(
  createStreaming({
    ...shared,
    powerSave: createPowerSave(blockPowerSaving),
    // The process's own clock stands still while the computer sleeps.
    sleptMs: () => uptime() * 1000 - performance.now(),
    openFfmpeg: (parts) => createFfmpegStreaming({ ...shared, encoders, ...parts }),
  }),
);
const recording = untilQuit(
  createRecording({
    ...shared,
    defaultFolder: join(folders.videos, 'VarNelo Studio'),
    wholeRecordingFolder: join(folders.videos, 'VarNelo Recordings'),
  }),
);
const production = untilQuit(registerProductionHandlers({ ...shared, powerSave: createPowerSave(blockPowerSaving) }));
untilQuit(registerPageStorageHandlers(shared));

/**
 * Several of these steps use `usage` and `updates`, which are declared below. They are wrapped in
 * functions, so the names are looked up only when the program ends.
 */
const shutdown = createShutdown({
  application,
  log: hostLog,
  domains,
  tellPage,
  // `allSettled` waits for all four, so an output that fails to stop does not cut short the wait
  // for the others.
  stopOutputs: () =>
    Promise.allSettled([usage.cleanup(), streaming.cleanup(), recording.cleanup(), production.cleanup()]),
  // As an async function it turns a thrown error into a rejection, also when the program ends
  // before `updates` exists.
  installDeferredUpdate: async () => updates.installAtEnd(),
  closeStudioWindows: studioWindows.dispose,
  // The order matters: the page catches up first, and then the log finishes writing. The other way
  // round, lines that the page still had to deliver could be missed. Without a window the first
  // step is skipped.
  waitForLastLines: async () => {
    await mainWindow.current()?.page.catchUp();
    await sessionLog.settled();
  },
  closeMainWindow: () => mainWindow.current()?.close(),
  destroyWindows: () => {
    for (const window of windows.all()) window.destroy();
  },
});
const admission = untilQuit(
  registerAdmissionNotifier({
    ...shared,
    notifications: createNotifications({ name: NOTIFIER_NAME, icon }),
    links: createAdmissionLinks(OAUTH_PROTOCOL_SCHEME, newSecret()),
  }),
);
application.onTerminalClosed(() => {
  // With no work in progress there is nothing to ask, so the program quits at once.
  if (!sessionState.isBusy()) return application.quit();
  // The window asks the operator, as it does when its own X is pressed.
  mainWindow.focus();
  // While `mayClose` says no, this leads to the question and not to the end of the window.
  mainWindow.current()?.close();
});
shell.instanceLock.answerStarts((given) => {
  // A Studio that may already close would not live long enough to handle the link, so it declines
  // the start.
  if (shutdown.mayClose()) return false;
  mainWindow.focus();
  const link = linkIn(given);
  // The admission notifier sees the link first, and only a link that it does not take goes to the
  // general links. A start without a link just brings the window forward.
  if (link && !admission.route(link)) links.route(link);
  return true;
});

registerAppHandlers({ ...shared, pagesFolder: rendererDistDir, confirmClose: shutdown.handleConfirmClose });
registerClipboardHandlers(shared);
// What the saved RTMP registration returns goes straight to the log handlers. It is spread after
// `shared`, so it wins where names are equal.
registerStudioLogHandlers({
  ...shared,
  ...registerSavedRtmpHandlers(shared),
  sessionLog,
  // The versions are collected on request, because the browser has to be asked for its own.
  diagnostics: async () => ({
    version: urls.appVersion,
    platform: `${platform} ${process.arch}`,
    browser: await shell.browserVersion(),
  }),
});
registerDeviceHandlers(shared);
// Its timers start at once, while the window is created only further down. A push can therefore
// happen before there is a page.
untilQuit(registerLoad({ ...shared, browserVersion: shell.browserVersion }));
untilQuit(registerScreenCapture(shared));
/**
 * Comes before the process audio, which receives `daws.feeding`, and before the sign-in handlers,
 * which need `beforeLogout`.
 */
const daws = untilQuit(registerDaws(shared));
untilQuit(registerProcessAudio({ ...shared, heardElsewhere: daws.feeding }));
untilQuit(registerWebOverlayHandlers({ ...shared, openExternal: safeOpenExternal }));
registerStudioConfigHandlers(shared);
/**
 * The shutdown calls this domain's `cleanup` together with those of the outputs.
 */
const usage = untilQuit(
  registerUsage({
    ...shared,
    surface: 'studio_desktop',
    os: `${platform} ${systemRelease()}`,
    isQuitting: shutdown.mayClose,
  }),
);
const { signOut } = registerAuthHandlers({
  ...shared,
  isOnAir: streaming.isOnAir,
  // The four steps run side by side. Unlike `allSettled` in the shutdown, `Promise.all` rejects at
  // the first failure, while the other steps run on unobserved.
  beforeLogout: (token) =>
    Promise.all([
      streaming.shutdownForSignOut(token),
      production.shutdownForSignOut(token),
      daws.beforeLogout(token),
      usage.beforeLogout(),
    ]),
});
registerSocialSignIn(shared);
registerAccountHandlers(shared);
registerCommentHandlers(shared);
registerTicketHandlers(shared);
untilQuit(registerReplyNotifier({ ...shared, notifications: createNotifications({ name: NOTIFIER_NAME, icon }) }));
registerAnnouncementHandlers(shared);
registerPlatformHandlers(shared);
registerNetworkDiagnosticsHandlers(shared);
registerWorkspaceLayoutHandlers(shared);
registerInviteSettingsHandlers(shared);
registerPublicProfileHandlers(shared);
untilQuit(registerRoomEvents(shared));
/**
 * The library is handed to the projects below, so the assets come first. `sweepDeleted` is kept
 * for later, when the root folder is known.
 */
const { library, sweepDeleted } = registerStudioAssetHandlers(shared);
registerMediaHandlers(shared);
registerWatermarkHandlers(shared);
untilQuit(registerProjectHandlers({ ...shared, library }));
const updates = registerUpdates({
  ...shared,
  sessionState,
  platform,
  isPackaged: effectiveIsPackaged,
  resourcesPath,
  // An update ends the program the same way as a confirmed close, and the shutdown in turn calls
  // `updates.installAtEnd`.
  endStudio: () => void shutdown.handleConfirmClose(),
});

// Local media has its own path, and `serveRest` covers the remaining addresses. Both must be in
// place before the window loads its first page.
pages.serve(localMediaPath, createLocalMediaHandler(hostLog, [ORIGIN], studioFiles.assetsDir));
pages.serveRest(
  isDev
    ? createDevelopmentServerHandler(runtimeDevServerUrl)
    : createPageFilesHandler(rendererDistDir, contentSecurityPolicy({ isDev })),
);

// The folder has to be settled first: the session log is opened in it, and `trouble()` is read
// afterwards for the warning.
await studioFiles.resolveRoot();
const root = studioFiles.root();
sessionLog.open(root, `VarNelo Studio ${urls.appVersion}`);
hostLog.info('app', `application started - version ${urls.appVersion}, env ${urls.ENVIRONMENT}, platform ${platform}`);
hostLog.info('app', `studio files root: ${root}`);
if (studioFiles.trouble()) hostLog.warn('file', studioFiles.trouble());
sweepDeleted();

// Applies only to a release whose file names an environment address, so a run without
// `release.json` skips it. If `prepareFirstLaunch` answers false, the module waits on a promise
// that never settles, and this process opens no main window.
if (urls.REMOTE_ENVIRONMENT_ENABLED && release?.environmentFile) {
  const { environmentFile: address } = release;
  const remoteEnvironment = createRemoteEnvironmentSwitch({
    launchEnvironment: urls.ENVIRONMENT,
    hasStoredEnvironment: urls.HAS_STORED_REMOTE_ENVIRONMENT,
    // The time limit comes from the caller, so a first launch and a later check can wait for
    // different lengths of time.
    fetchEnvironment: (withinMs) => fetchRemoteEnvironment({ address, platform, version: urls.appVersion, withinMs }),
    storeEnvironment: (environment) => writeStoredEnvironment(urls.REMOTE_ENVIRONMENT_FILE, environment),
    isBusy: sessionState.isBusy,
    // Whichever comes first ends the wait. If signing out takes 5 seconds, the restart goes on
    // after 3, and the sign-out is left to itself. With `ref: false` the timer does not keep the
    // process alive.
    signOut: () => Promise.race([signOut(), sleep(SIGN_OUT_WITHIN_MS, undefined, { ref: false })]),
    restart: () => {
      hostLog.info('environment', 'restarting on the new environment');
      // The new start has to be requested before `quit` begins to end this process.
      application.relaunch();
      application.quit();
    },
    log: {
      info: (line) => hostLog.info('environment', line),
      warn: (line) => hostLog.warn('environment', line),
    },
  });
  // The servers must be known before anybody can sign in.
  if (!(await remoteEnvironment.prepareFirstLaunch())) await new Promise(() => {});
  // A report can mean that work has just ended, so a change that had to wait for a free moment
  // gets its chance without waiting for the next regular check.
  sessionState.onReported(() => remoteEnvironment.check());
  remoteEnvironment.startChecks();
}

// By now the handlers are registered and the pages are served, so the first calls of the page find
// an answer.
mainWindow.create();
encoders.start();
sessionLog.removeExpired();
const firstLink = linkIn(argv);
// The timer lets the rest of this module run first, so the page's load handlers are attached and
// `linkState` has its final value when the link is routed.
if (firstLink) setTimeout(() => links.route(firstLink));
// A link can be routed before the page is there to receive it, so the links are flushed once it
// has loaded.
mainWindow.current()?.page.onLoaded(links.flush);
mainWindow.current()?.page.onLoaded(updates.check);

// On macOS the program stays open without its main window, as is usual there.
mainWindow.onClosed(() => {
  // Other windows may still be open. They must not keep a confirmed exit from ending the program.
  if (platform !== 'darwin') application.quit();
});
// Links of this computer's user must not lead to a Studio under test.
if (env.VARNELO_E2E !== '1') linkState = registerLinks();
