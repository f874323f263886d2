import type { Feed } from './releaseFeed';

/** An updater's description of a release. `files`, or `path` and `sha512`, identify its installer. */
export type UpdateRecord = Record<string, unknown>;

export type UpdaterNews = {
  onNothing: () => void;
  onAvailable: (update: UpdateRecord) => void;
  onProgress: (progress: unknown) => void;
  onDownloaded: () => void;
  onError: (error: unknown) => void;
};

/**
 * Finds, downloads and installs releases, each only on request. It checks a download against the feed's checksum and
 * the publisher of the installed program.
 */
export type Updater = {
  setFeed: (feed: Feed) => void;
  check: () => Promise<unknown>;
  download: () => Promise<unknown>;
  /** Installs without a window. True when it ends the program itself, as soon as it can. */
  quitAndInstall: (options: { runsAgain: boolean }) => boolean;
};
export type CreateUpdater = (news: UpdaterNews) => Updater;
