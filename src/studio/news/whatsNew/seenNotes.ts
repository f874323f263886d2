import { fieldsOf, textOf } from '../../../../bridge/reading';
import { latestRelease } from './releaseNotes';

/** A new account has it taken away, see `welcomeNewStudioAccount`. */
const KEY = 'varnelo-whats-new-v1';

/** The release whose notes this account does not want to see again. */
const readWhatsNewVersion = (storage: Storage): string => {
  try {
    return textOf(fieldsOf(JSON.parse(storage.getItem(KEY) ?? 'null')).version);
  } catch {
    return '';
  }
};

export const hasUnseenReleaseNotes = (storage: Storage): boolean =>
  latestRelease !== undefined && latestRelease.version !== readWhatsNewVersion(storage);

export const writeWhatsNewVersion = (storage: Storage): void => {
  try {
    storage.setItem(KEY, JSON.stringify({ version: latestRelease?.version }));
  } catch {
    // They come once more then.
  }
};
