import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

export type SystemFolders = { home: string; applicationData: string; documents: string; videos: string };

/** Reads a folder from the desktop's own list. On a Spanish computer, the documents folder is called "Documentos". */
export const userFolder = (list: string, name: string, home: string): string | undefined => {
  const path = list.match(new RegExp(`^XDG_${name}_DIR="(.+)"$`, 'm'))?.[1]?.replace(/^\$HOME/, home);
  // A folder that is turned off is listed as the home folder itself.
  return path?.startsWith('/') && path.replace(/\/+$/, '') !== home ? path : undefined;
};

/** The standard folders of this user. */
export const systemFolders = (): SystemFolders => {
  const home = homedir();
  const applicationData = process.env.XDG_CONFIG_HOME || join(home, '.config');
  let list = '';
  try {
    list = readFileSync(join(applicationData, 'user-dirs.dirs'), 'utf8');
  } catch {
    // Not every desktop has such a list.
  }
  return {
    home,
    applicationData,
    documents: userFolder(list, 'DOCUMENTS', home) ?? join(home, 'Documents'),
    videos: userFolder(list, 'VIDEOS', home) ?? join(home, 'Videos'),
  };
};
