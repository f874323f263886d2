import type { Feed } from './releaseFeed';

/** What an updater tells of a release: `files` or `path` and `sha512` name its installer. */
export type UpdateRecord = Record<string, unknown>;

export type UpdaterNews = {
  onNothing: () => void;
  onAvailable: (update: UpdateRecord) => void;
  onProgress: (progress: unknown) => void;
  onDownloaded: () => void;
  onError: (error: unknown) => void;
};

/**
 * Finds, downloads and installs releases, each only when it is asked to. It checks what it has downloaded against the
 * digest of the feed and the publisher of the installed program.
 */
export type Updater = {
  setFeed: (feed: Feed) => void;
  check: () => Promise<unknown>;
  download: () => Promise<unknown>;
  /** Without a window of its own. True when it ends the program itself, as soon as it can. */
  quitAndInstall: (options: { runsAgain: boolean }) => boolean;
};
export type CreateUpdater = (news: UpdaterNews) => Updater;
