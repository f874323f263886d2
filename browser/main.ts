/*
 * Builds the host inside the page and then offers it to that page. `startHost` reads the settings,
 * creates the clients and the account session, and hands one shared set of them to the functions
 * that register handlers. Streaming and production come before the sign-in handlers, because
 * signing out has to shut them down. The bridge is exposed last, so the page does not find it
 * before the handlers are registered.
 */
import { mainWindowBridge } from '../bridge/mainWindow';
import { clientMetadata } from '../host/api/introduction';
import { createServerClients } from '../host/api/serverClients';
import { createAccountSession } from '../host/auth/accountSession';
import { registerAuthHandlers } from '../host/auth/authHandlers';
import { registerSocialSignIn } from '../host/auth/socialSignIn';
import { expose, offerBridge } from '../host/bridgeScripts/wholeBridge';
import { isEnvironment } from '../host/config/resolveEnvironment';
import { serverAddresses } from '../host/config/serverAddresses';
import { createBridgeHandlers } from '../host/ipc/bridgeHandlers';
import { registerPlatformHandlers } from '../host/platforms/platformHandlers';
import { registerProductionHandlers } from '../host/production/productionHandlers';
import { registerRoomEvents } from '../host/realtime/registerRoomEvents';
import { createStreaming } from '../host/streaming/streaming';
import { registerTicketHandlers } from '../host/support/ticketHandlers';
import { registerUsage } from '../host/usage/usageHandlers';
import { registerAccountHandlers } from '../host/user/accountHandlers';
import { registerCommentHandlers } from '../host/user/commentHandlers';
import { registerInviteSettingsHandlers } from '../host/user/inviteSettingsHandlers';
import { registerPublicProfileHandlers } from '../host/user/publicProfileHandlers';
import { registerWorkspaceLayoutHandlers } from '../host/user/workspaceLayoutHandlers';
import { registerLogoHandlers } from '../host/watermark/logoHandlers';
import { askBeforeLeaving } from './askBeforeLeaving';
import { browserName } from './browserName';
import { createTable } from './database';
import { registerDeviceHandlers } from './deviceHandlers';
import { registerDownloads } from './downloads/registerDownloads';
import { followJoinLink } from './joinLink';
import { registerLogCopies } from './logHandlers';
import { openPopup } from './oauth/popup';
import { createPopupFlow } from './oauth/popupFlow';
import { createOnAirKeeper } from './onAirKeeper';
import { createOwnPage } from './page';
import { registerPageStorage } from './pageStorage';
import { registerPictures } from './pictures/registerPictures';
import { webRuntime } from './runtime';
import { type BrowserSessionRecord, createWebSession } from './session/webSession';
import { registerUpdatePolicy } from './updates';
import { registerWindows } from './windows/registerWindows';

/**
 * Tabs of the same origin share locks by name, so this one text makes them take turns with the
 * stored session. A tab that used another name would no longer wait for the others.
 */
const SESSION_LOCK = 'varnelo-studio-browser-session';

/** The settings of the local service that `npm run browser` has started. */
const localSettings = (): Record<string, string> =>
  JSON.parse(document.querySelector<HTMLMetaElement>('meta[name="varnelo-local-settings"]')?.content ?? '{}');

/** Starts the host of an ordinary browser: a small one, which runs in the page that it serves. */
export const startHost = async (): Promise<void> => {
  // Without the settings element this is an empty object. Malformed JSON in it would stop the
  // start.
  const env = localSettings();
  // An unknown environment name counts as `development` and does not stop the start.
  const environment = isEnvironment(__VARNELO_ENVIRONMENT__) ? __VARNELO_ENVIRONMENT__ : 'development';
  const urls = serverAddresses({ environment, env });
  const introduction = { metadata: clientMetadata({ kind: 'web', urls, os: 'web' }), headersFor: () => ({}) };
  const { mainWindow, transportTo, isGone } = createOwnPage();
  const clients = createServerClients({ urls, env, introduction, isPageGone: isGone });

  const account = createAccountSession(
    createWebSession({
      clients,
      table: createTable<BrowserSessionRecord>({
        database: 'varnelo-studio-auth',
        table: 'browser-session',
        keyPath: 'id',
      }),
      // The lock is held until the promise of `work` settles; another tab that asks meanwhile
      // waits.
      inTurn: (work) => navigator.locks.request(SESSION_LOCK, work),
    }),
  );

  const bridge = createBridgeHandlers(mainWindowBridge);
  // The parameter hides the outer function of the same name. The result takes a category and a
  // line, so `log.info('auth', 'ready')` prints `[auth] ready`.
  const write = (write: (line: string) => void) => (category: string, line: string) => {
    write(`[${category}] ${line}`);
    return true;
  };
  const log = { info: write(console.info), warn: write(console.warn), error: write(console.error) };
  const tellPage = (line: string) => mainWindow.push(bridge.eventChannel('stream', 'onLog'), line);
  // The registrations below receive these same instances, so they all work with one account, one
  // bridge and one set of clients.
  const shared = { bridge, mainWindow, clients, urls, account, log, tellPage, diagnose: console.info };

  // A browser keeps the computer awake by itself while it sends.
  const powerSave = { start: () => {}, stop: () => {} };
  const streaming = createStreaming({
    ...shared,
    powerSave,
    onAirKeeper: await createOnAirKeeper(),
    // A browser cannot send through FFmpeg.
    openFfmpeg: () => ({
      // Stopping counts as a success although nothing was running.
      stop: async () => ({ ok: true, message: 'No FFmpeg manager is active.' }),
      stopFrameClock: () => false,
    }),
  });
  const production = registerProductionHandlers({ ...shared, powerSave });
  registerPageStorage(shared);
  const os = `web ${browserName(navigator.userAgent)}`;
  const usage = registerUsage({ ...shared, surface: 'studio_web', os, isQuitting: () => false });
  registerAuthHandlers({
    ...shared,
    isOnAir: streaming.isOnAir,
    // The three start together and the result waits for all of them. If one rejects, the whole
    // rejects at once, while the others still go on.
    beforeLogout: (token) =>
      Promise.all([streaming.shutdownForSignOut(token), production.shutdownForSignOut(token), usage.beforeLogout()]),
  });
  registerAccountHandlers(shared);
  registerCommentHandlers(shared);
  registerTicketHandlers(shared);
  // Takes the event first and the provider later, so one helper reports both steps of the popup
  // flow.
  const tellStep = (member: 'onExternalBrowserOpened' | 'onExternalBrowserReturned') => (provider: string) =>
    mainWindow.push(bridge.eventChannel('auth', member), { provider });
  // One flow serves both the social sign-in and the platform handlers. It gets this window for
  // messages, because a popup posts its answer to the page that opened it.
  const browser = createPopupFlow({
    clients,
    log,
    openPopup,
    serverUrlUser: urls.serverUrlUser,
    webOrigin: window.location.origin,
    messages: window,
    tellOpened: tellStep('onExternalBrowserOpened'),
    tellReturned: tellStep('onExternalBrowserReturned'),
  });
  // The service that keeps the accounts also passes on the provider's answer.
  registerSocialSignIn({ ...shared, browser, clients: { ...clients, oauthRelayApiStatus: clients.userApiStatus } });
  registerPlatformHandlers({ ...shared, browser });
  registerWorkspaceLayoutHandlers(shared);
  registerPublicProfileHandlers(shared);
  registerInviteSettingsHandlers(shared);
  registerRoomEvents(shared);
  registerDeviceHandlers(shared);
  registerDownloads(shared);
  // The log copies need `pressedWindow`, so the windows must be registered before them.
  const { pressedWindow } = registerWindows(shared);
  registerLogCopies({ ...shared, pressedWindow });
  registerUpdatePolicy(shared);
  registerLogoHandlers(shared);
  // Awaited here because the finished address is exposed as a value below.
  const pictureAddress = await registerPictures(shared);
  // This also answers `setBroadcastPriority`, so removing it would take away more than the
  // question on leaving.
  askBeforeLeaving(shared);
  bridge.answer('app', 'version', () => urls.appVersion);

  const offered = offerBridge(transportTo(bridge), bridge.channels(), webRuntime);
  // This replaces `resolveInvite` and sets `onJoinLink` on the offered object itself. It has to
  // happen before the exposure, or the page could already hold the unwrapped call.
  if (offered.production) followJoinLink(offered.production, window);
  expose('varnelo', offered);
  expose('varneloPictureAddress', pictureAddress);
  // Set in every environment, with the addresses that `serverAddresses` has chosen.
  expose('varneloLocalServers', { user: urls.serverUrlUser, media: urls.serverUrlMedia });
};
