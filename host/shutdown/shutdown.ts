import { setTimeout as sleep } from 'node:timers/promises';
import type { Application } from '../../shell/index';
import type { HostLog } from '../hostLog/hostLog';
import { createShutdownSequencer, type ShutdownSequencer } from './shutdownSequencer';

/**
 * The resources to release at quit, in this order. Each domain returns its release function under one of these names.
 */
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

/** The work that a domain has to do at quit. */
export type AtQuit = {
  /** Runs immediately. A function that returns false had nothing to release. */
  releases?: Partial<Record<ReleasedDomain, () => unknown>>;
  /** Work that takes time, such as finishing a file. All domains do this in parallel. */
  cleanup?: () => Promise<unknown>;
};

const CLOSE_STOP_MS = 3000;

type Given = {
  application: Application;
  log: HostLog;
  /** The domains that have started so far. More may be added until the quit. */
  domains: readonly AtQuit[];
  /** Ends stream and recording while the page is still running. All callers wait for the same stop. */
  stopOutputs: () => Promise<unknown>;
  /**
   * True when an update that the operator has postponed is being installed. The installation then ends the application.
   */
  installDeferredUpdate: () => Promise<boolean>;
  closeStudioWindows: () => void;
  /** Waits for the page's last log lines, which explain the end. */
  waitForLastLines: () => Promise<void> | undefined;
  closeMainWindow: () => void;
  destroyWindows: () => void;
  tellPage: (line: string) => void;
};

export type Shutdown = { mayClose: () => boolean; handleConfirmClose: () => Promise<void> };

/** After the operator has confirmed, the whole process ends within a limited time, even if a step hangs. */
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
    // Not earlier: when the main window closes, it asks for a quit, which would come before the other windows have
    // closed.
    released = true;
    application.quit();
  };

  const forceExit = () => {
    log.warn('shutdown', 'will-quit not reached - forcing app.exit(0)');
    application.exit(0);
  };

  application.onBeforeQuit(({ hold }) => {
    // The last quit comes from the sequencer itself. Until then, further requests change nothing.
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
      await given.waitForLastLines();
      given.closeMainWindow();
    },
  };
};
