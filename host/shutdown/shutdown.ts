import { setTimeout as sleep } from 'node:timers/promises';
import type { Application } from '../../shell/index';
import type { ProductionLog } from '../logging/productionLog';
import { createShutdownSequencer, type ShutdownSequencer } from './shutdownSequencer';

/** What must be let go at quit, in this order. A domain gives back its release under its name. */
const RELEASES = [
  { domain: 'captureGrant', done: 'category=capture-grant disposed (unconsumed grant cleared)' },
  { domain: 'frameClock', done: 'category=live-frame-clock disposed', failed: 'vero-frame-clock' },
  { domain: 'powerSaveBlocker', done: 'category=power-save-blocker disposed', failed: 'power-save-blocker' },
  { domain: 'processMetrics', done: 'category=timers/intervals disposed', failed: 'timers' },
  { domain: 'nativeCapture', done: 'category=native-wgc-host disposed', failed: 'native host' },
  { domain: 'dawAudio', done: 'category=daw-audio-host disposed', failed: 'daw audio host' },
  { domain: 'processAudio' },
  { domain: 'globalShortcuts', done: 'category=global-shortcuts disposed' },
  { domain: 'studioWindows', done: 'category=studio-windows disposed', failed: 'studio windows' },
  { domain: 'webOverlays' },
  { domain: 'pluginBridge' },
  { domain: 'roomEvents' },
  { domain: 'admission' },
  { domain: 'ticketReplies' },
] as const;
type ReleasedDomain = (typeof RELEASES)[number]['domain'];

/** What a domain leaves to be done at a quit. */
export type AtQuit = {
  /** Let go at once. A release that answers false had nothing to let go. */
  releases?: Partial<Record<ReleasedDomain, () => unknown>>;
  /** What takes time, such as a file that is still being written. Those of all domains run at once. */
  cleanup?: () => Promise<unknown>;
};

const CLOSE_STOP_MS = 3000;

type Given = {
  application: Application;
  log: ProductionLog;
  /** Those that have started so far; more may come until the quit. */
  domains: readonly AtQuit[];
  /** Ends stream and recording while the page still runs. Everybody who stops them waits for the same stop. */
  stopOutputs: () => Promise<unknown>;
  /** True when an update that the operator has put off starts to install; it then ends the application. */
  installDeferredUpdate: () => Promise<boolean>;
  closeStudioWindows: () => void;
  /** The lines that explain an end are the last ones that the page sends. */
  hearPageOut: () => Promise<void> | undefined;
  closeMainWindow: () => void;
  destroyWindows: () => void;
  tellPage: (line: string) => void;
};

export type Shutdown = { mayClose: () => boolean; handleConfirmClose: () => Promise<void> };

/** A quit that the operator has confirmed ends the whole process within a bounded time, even when a stop hangs. */
export const createShutdown = (given: Given): Shutdown => {
  const { application, log } = given;
  let isQuitting = false;
  let allowClose = false;
  let released = false;
  let sequencer: ShutdownSequencer | undefined;

  const disposeMainProcessResources = () => {
    log.info('shutdown', 'cleanup started - disposing main-process resources');
    const releases: NonNullable<AtQuit['releases']> = Object.assign(
      {},
      ...given.domains.map((domain) => domain.releases),
    );
    for (const step of RELEASES) {
      const release = releases[step.domain];
      if (!release) continue;
      try {
        if (release() !== false && 'done' in step) log.info('shutdown', step.done);
      } catch (error) {
        if ('failed' in step) log.warn('shutdown', `${step.failed} dispose failed: ${(error as Error).message}`);
      }
    }
  };

  const quit = async () => {
    if (await given.installDeferredUpdate().catch(() => false)) {
      released = true;
      log.info('update', 'installing the user-deferred update after graceful shutdown');
      return;
    }
    given.destroyWindows();
    log.info('shutdown', 'all windows destroyed');
    // Only now: the main window asks for a quit when it goes, and would overtake the other windows.
    released = true;
    application.quit();
  };

  const forceExit = () => {
    log.warn('shutdown', 'will-quit not reached - forcing app.exit(0)');
    application.exit(0);
  };

  application.onBeforeQuit(({ hold }) => {
    // The last time it is the sequencer itself that quits; until then further requests change nothing.
    if (released) return;
    hold();
    if (isQuitting) return;
    isQuitting = true;
    allowClose = true;
    log.info('shutdown', 'before-quit');
    disposeMainProcessResources();
    sequencer = createShutdownSequencer({
      cleanup: () => Promise.allSettled(given.domains.map(async ({ cleanup }) => cleanup?.())),
      quit,
      forceExit,
      log: (stage) => log.info('shutdown', `stage=${stage}`),
    });
    sequencer.run();
  });
  application.onWillQuit(() => {
    sequencer?.onWillQuit();
    log.info('shutdown', 'will-quit reached - quitting cleanly');
  });
  application.onQuit(() => log.info('shutdown', 'process exit'));

  return {
    mayClose: () => allowClose,
    handleConfirmClose: async () => {
      allowClose = true;
      log.info('shutdown', 'user confirmed quit (app:confirm-close)');
      try {
        await Promise.race([given.stopOutputs().catch(() => {}), sleep(CLOSE_STOP_MS, undefined, { ref: false })]);
      } catch (error) {
        given.tellPage(`[app] close cleanup failed: ${(error as Error).message || 'unknown error'}`);
      }
      given.closeStudioWindows();
      await given.hearPageOut();
      given.closeMainWindow();
    },
  };
};
