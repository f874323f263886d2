import { fieldsOf, textOf } from '../../../../bridge/reading';
import { latestRelease } from './releaseNotes';

/** `welcomeNewStudioAccount` removes it, so that a new account sees the notes. */
const KEY = 'varnelo-whats-new-v1';

/** The release whose notes this account has hidden. */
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
    // Without storage, the next start shows the notes again.
  }
};
