import {
  ABORTED,
  createSignal,
  type Displays,
  type Listen,
  type Page,
  type StudioWindow,
  type WindowOptions,
} from '../../shell/index';
import type { ProductionLog } from '../logging/productionLog';
import { createRecoveryLadder } from './crashRecovery';
import { startupFailurePage } from './startupFailurePage';
import { DEFAULT_BOUNDS, readState, resolveWindowPlan, writeState } from './windowState';

export const BACKGROUND_COLOR = '#050712';
const MINIMUM_SIZE = { width: 1024, height: 728 };
const READY_WITHIN_MS = Number(process.env.VARNELO_READY_TIMEOUT) || 45_000;
const SAVE_AFTER_MS = 400;
const ASKS_EVERY_MS = 5000;
/** Half a minute: on a starved computer a page may need many seconds for an answer. */
const UNANSWERED_AT_MOST = 6;

type Given = {
  openWindow: (options: WindowOptions) => StudioWindow;
  displays: Displays;
  profileFolder: string;
  appFolder: string;
  entryAddress: string;
  isDev: boolean;
  log: ProductionLog;
  pageOptions: Pick<WindowOptions, 'origin' | 'bridge' | 'mayNavigate'>;
  openExternal: (address: string) => unknown;
  /** There is no window, nor will there be one. */
  cannotOpen: (error: Error) => void;
  /** Closing has been confirmed, or the application is quitting. */
  mayClose: () => boolean;
  askToClose: () => void;
};

/** The window that holds the Studio. It is created once, and again on macOS when the application is activated. */
export type MainWindow = {
  create: () => void;
  current: () => StudioWindow | undefined;
  /** Brings the window to the front; never creates one. */
  focus: () => void;
  isPage: (sender: Page) => boolean;
  push: (channel: string, payload?: unknown) => void;
  /** The page has said that it is drawn. */
  acceptReady: (sender: Page) => void;
  onPageReady: Listen;
  /** The page's process has stopped; what it held is lost. */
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
  /** Since the window was opened: a page that could run once is worth another attempt. */
  let hasBeenReady = false;
  let failureShown = false;
  let clearWatchdog = () => {};

  const persistWindowState = (window: StudioWindow) => {
    // Minimised says nothing about how it stood.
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
      // The page that was ready may be the one that this replaces, and this one answers no question about closing.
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

    // The browser closes a page that hangs only when no host is attached to it.
    const stopHanging = () => {
      if (!rendererUiReady || given.isDev || page.isGone() || page.askForLife() < UNANSWERED_AT_MOST) return;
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
      // Nobody is left who could answer whether the window may close.
      rendererUiReady = false;
      pageGone.emit(reason || 'unknown');
      if (hasBeenReady) recover(reason);
      else showStartupFailure(`renderer process exited during startup (${reason})`);
    });
    page.onLoadFailed(({ code, description, address }) => {
      if (code !== ABORTED) showStartupFailure(`load failed code=${code} description=${description} url=${address}`);
    });
    page.onNavigated(() => {
      // Another document answers no question about closing until it has said that it is drawn.
      rendererUiReady = false;
      pageNavigated.emit();
    });
    page.onWindowRequested(given.openExternal);
    window.onOpenFailed((error) => {
      // The page that would say so needs the same window.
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
      // Only a page that runs and hears can ask the operator; any other one would keep the window open for ever.
      if (given.mayClose() || !rendererUiReady || page.isGone() || page.isDeaf()) return;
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
