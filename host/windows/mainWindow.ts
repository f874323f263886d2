import {
  ABORTED,
  createSignal,
  type Displays,
  type Listen,
  type Page,
  type StudioWindow,
  type WindowOptions,
} from '../../shell/index';
import type { HostLog } from '../hostLog/hostLog';
import { createRecoveryLadder } from './crashRecovery';
import { DEFAULT_BOUNDS, readState, resolveWindowPlan, writeState } from './mainWindowPlace';
import { startupFailurePage } from './startupFailurePage';

export const BACKGROUND_COLOR = '#050712';
const MINIMUM_SIZE = { width: 1024, height: 728 };
const READY_WITHIN_MS = Number(process.env.VARNELO_READY_TIMEOUT) || 45_000;
const SAVE_AFTER_MS = 400;
const ASKS_EVERY_MS = 5000;
/** Half a minute. On an overloaded computer, a page may need many seconds to answer. */
const UNANSWERED_AT_MOST = 6;

type Given = {
  openWindow: (options: WindowOptions) => StudioWindow;
  displays: Displays;
  profileFolder: string;
  appFolder: string;
  entryAddress: string;
  isDev: boolean;
  log: HostLog;
  pageOptions: Pick<WindowOptions, 'origin' | 'bridge' | 'mayNavigate'>;
  openExternal: (address: string) => unknown;
  /** The window could not be opened, and there will be no other attempt. */
  cannotOpen: (error: Error) => void;
  /** True when closing has been confirmed, or the application is quitting. */
  mayClose: () => boolean;
  askToClose: () => void;
};

/** The Studio's main window. It is created once, and on macOS again when the application is activated. */
export type MainWindow = {
  create: () => void;
  current: () => StudioWindow | undefined;
  /** Brings the window to the front. It never creates one. */
  focus: () => void;
  isPage: (sender: Page) => boolean;
  push: (channel: string, payload?: unknown) => void;
  /** The page reports that it has been drawn. */
  acceptReady: (sender: Page) => void;
  onPageReady: Listen;
  /** The page's process has ended, and its data is lost. */
  onPageGone: Listen<[reason: string]>;
  onPageNavigated: Listen;
  onBoundsChanged: Listen;
  onClosed: Listen;
};

export const createMainWindow = (given: Given): MainWindow => {
  const { profileFolder, log, entryAddress } = given;
  const pageReady = createSignal();
  const pageGone = createSignal<[string]>();
  const pageNavigated = createSignal();
  const boundsChanged = createSignal();
  const closedSignal = createSignal();
  let mainWindow: StudioWindow | undefined;
  let rendererUiReady = false;
  /** True if the page has worked since the window was opened. Then it is worth reloading after a crash. */
  let hasBeenReady = false;
  let failureShown = false;
  let clearWatchdog = () => {};

  const persistWindowState = (window: StudioWindow) => {
    // A minimised window does not show whether it was maximized.
    if (window.isDestroyed() || window.isMinimized()) return;
    writeState(profileFolder, { ...window.normalBounds(), maximized: window.isMaximized() });
  };

  const create = () => {
    rendererUiReady = false;
    hasBeenReady = false;
    failureShown = false;
    const plan = resolveWindowPlan(readState(profileFolder), given.displays.list(), DEFAULT_BOUNDS);
    const window = given.openWindow({
      ...given.pageOptions,
      bounds: plan.bounds,
      minimumSize: MINIMUM_SIZE,
      maximized: plan.maximize,
      backgroundColor: BACKGROUND_COLOR,
    });
    const { page } = window;
    mainWindow = window;
    persistWindowState(window);

    let pendingSave: NodeJS.Timeout | undefined;
    let pendingReload: NodeJS.Timeout | undefined;
    const nextRecovery = createRecoveryLadder();

    const showStartupFailure = (reason: string) => {
      if (failureShown || window.isDestroyed()) return;
      failureShown = true;
      // The failure page replaces a page that may have been ready, and cannot answer the question about closing.
      rendererUiReady = false;
      log.error('crash', `Studio startup UI failed: ${reason}`);
      page
        .load(startupFailurePage(given.appFolder, entryAddress))
        .catch((error) => log.warn('crash', `Studio startup fallback load failed: ${error.message}`))
        .finally(() => window.show());
    };

    const watchdog = setTimeout(() => {
      if (!rendererUiReady) showStartupFailure('renderer-ready signal timed out after 45 seconds');
    }, READY_WITHIN_MS);
    clearWatchdog = () => clearTimeout(watchdog);

    // The browser only closes a hanging page by itself when no host is attached to it.
    const stopHanging = () => {
      if (!rendererUiReady || given.isDev || page.isGone() || page.ping() < UNANSWERED_AT_MOST) return;
      log.error('crash', 'the Studio page has not answered for half a minute and is stopped');
      page.crash();
    };
    const lifeWatch = setInterval(stopHanging, ASKS_EVERY_MS).unref();

    const reload = async () => {
      if (window.isDestroyed()) return;
      try {
        await page.reload();
        window.show();
      } catch (error) {
        showStartupFailure(`renderer reload failed: ${(error as Error).message}`);
      }
    };

    const recover = (reason: string) => {
      const { attempt, attempts, delayMs } = nextRecovery();
      if (delayMs === undefined) {
        log.error('crash', `renderer recovery exhausted after ${attempt - 1} reloads; showing the reload surface`);
        showStartupFailure(`renderer stopped repeatedly (${reason})`);
        return;
      }
      log.warn('crash', `reloading the Studio window after a renderer stop (attempt ${attempt} of ${attempts})`);
      clearTimeout(pendingReload);
      pendingReload = setTimeout(reload, delayMs);
      pendingReload.unref();
    };

    page.onGone(({ reason, exitCode }) => {
      log.error('crash', `renderer process gone - reason=${reason} exitCode=${exitCode}`);
      // No page is left to answer the question about closing.
      rendererUiReady = false;
      pageGone.emit(reason || 'unknown');
      if (hasBeenReady) recover(reason);
      else showStartupFailure(`renderer process exited during startup (${reason})`);
    });
    page.onLoadFailed(({ code, description, address }) => {
      if (code !== ABORTED) showStartupFailure(`load failed code=${code} description=${description} url=${address}`);
    });
    page.onNavigated(() => {
      // The new document cannot answer the question about closing until it has been drawn.
      rendererUiReady = false;
      pageNavigated.emit();
    });
    page.onWindowRequested(given.openExternal);
    window.onOpenFailed((error) => {
      // The failure page would need the same window, so it cannot be shown.
      failureShown = true;
      given.cannotOpen(error);
    });

    window.onBoundsChanged(() => {
      boundsChanged.emit();
      clearTimeout(pendingSave);
      pendingSave = setTimeout(() => persistWindowState(window), SAVE_AFTER_MS);
    });
    window.onClose(({ keepOpen }) => {
      clearTimeout(pendingSave);
      persistWindowState(window);
      // Only a working, connected page can ask the operator. Any other page would keep the window open forever.
      if (given.mayClose() || !rendererUiReady || page.isGone() || page.isCutOff()) return;
      keepOpen();
      given.askToClose();
    });
    window.onClosed(() => {
      clearWatchdog();
      clearInterval(lifeWatch);
      clearTimeout(pendingSave);
      clearTimeout(pendingReload);
      if (mainWindow === window) mainWindow = undefined;
      closedSignal.emit();
    });

    page.load(entryAddress).catch((error) => {
      showStartupFailure(`${given.isDev ? 'development' : 'packaged'} renderer load rejected: ${error.message}`);
    });
  };

  return {
    create,
    current: () => mainWindow,
    focus: () => {
      if (!mainWindow || mainWindow.isDestroyed()) return;
      if (mainWindow.isMinimized()) mainWindow.restore();
      mainWindow.show();
      mainWindow.focus();
    },
    isPage: (sender) => mainWindow !== undefined && mainWindow.page === sender,
    push: (channel, payload) => mainWindow?.page.push(channel, payload),
    acceptReady: (sender) => {
      if (mainWindow?.page !== sender || mainWindow.isDestroyed()) return;
      rendererUiReady = true;
      hasBeenReady = true;
      failureShown = false;
      clearWatchdog();
      pageReady.emit();
      mainWindow.show();
    },
    onPageReady: pageReady.listen,
    onPageGone: pageGone.listen,
    onPageNavigated: pageNavigated.listen,
    onBoundsChanged: boundsChanged.listen,
    onClosed: closedSignal.listen,
  };
};
