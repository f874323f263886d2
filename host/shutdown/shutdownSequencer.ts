export const SHUTDOWN_CLEANUP_TIMEOUT_MS = 4000;
export const SHUTDOWN_FORCE_EXIT_MS = 3000;

type Given = {
  cleanup: () => Promise<unknown>;
  quit: () => void;
  forceExit: () => void;
  cleanupTimeoutMs?: number;
  forceExitMs?: number;
  log?: (stage: string) => void;
};

const attempt = (act: () => void) => {
  try {
    act();
  } catch {
    // If this fails, the forced exit ends the process.
  }
};

/** Completes a quit within fixed times, even if the cleanup never ends. */
export const createShutdownSequencer = ({
  cleanup,
  quit,
  forceExit,
  cleanupTimeoutMs = SHUTDOWN_CLEANUP_TIMEOUT_MS,
  forceExitMs = SHUTDOWN_FORCE_EXIT_MS,
  log = () => {},
}: Given) => {
  let started = false;
  let willQuit = false;
  let forceTimer: NodeJS.Timeout | undefined;

  return {
    run: async () => {
      if (started) return;
      started = true;
      log('cleanup-started');
      let cleanupTimer: NodeJS.Timeout | undefined;
      const timeUp = new Promise((resolve) => {
        cleanupTimer = setTimeout(resolve, cleanupTimeoutMs);
      });
      await Promise.race([
        Promise.resolve()
          .then(cleanup)
          .catch(() => {}),
        timeUp,
      ]);
      clearTimeout(cleanupTimer);
      log('cleanup-attempted');
      // Started before the quit, so that the process ends in every case.
      forceTimer = setTimeout(() => {
        forceTimer = undefined;
        if (willQuit) return;
        log('force-exit');
        attempt(forceExit);
      }, forceExitMs);
      log('quit');
      attempt(quit);
    },
    onWillQuit: () => {
      willQuit = true;
      clearTimeout(forceTimer);
      forceTimer = undefined;
      log('will-quit');
    },
  };
};
export type ShutdownSequencer = ReturnType<typeof createShutdownSequencer>;
