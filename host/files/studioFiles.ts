import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, renameSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { basename, dirname, join, posix, relative, resolve, sep, win32 } from 'node:path';
import { pause } from '../pause';
import type { AccountSettings } from './accountSettings';

export const STUDIO_SUBFOLDERS = [
  'Projects',
  'Scenes',
  'Presets',
  'Assets',
  'Snapshots',
  'Clips',
  'Exports',
  'Backups',
] as const;

const INSTALLER_KEYS = ['HKLM\\Software\\VarNelo Studio', 'HKLM\\Software\\VarNelo Vero Studio'];

/** Reads the folder that the installer has chosen from the output of the registry tool. */
export const installerValue = (listing: string): string | undefined =>
  listing.match(/StudioFilesPath\s+REG_SZ\s+(.*?)\s*$/im)?.[1]?.trim() || undefined;

const queryRegistry = (key: string): string =>
  execFileSync('reg', ['query', key, '/v', 'StudioFilesPath'], {
    encoding: 'utf8',
    windowsHide: true,
    stdio: ['ignore', 'pipe', 'ignore'],
  });

/**
 * True when a path is inside another Windows user's profile. If another user ran the installer, this user must not get
 * that person's documents folder. A shared folder is fine for everybody.
 */
export const isForeignUserProfilePath = (path: string, homeFolder: string, systemDrive = 'C:'): boolean => {
  const inside = win32.relative(win32.join(`${systemDrive}\\`, 'Users'), path);
  if (!inside || inside.startsWith('..') || win32.isAbsolute(inside)) return false;
  const owner = inside.split(/[\\/]/)[0] ?? '';
  const home = /^[A-Za-z]:|^\\\\/.test(homeFolder) ? win32.basename(homeFolder) : posix.basename(homeFolder);
  return owner.toLowerCase() !== home.toLowerCase();
};

/** A home folder that was restored from a backup may name the folders of its former user. They never return. */
const isInOthersHome = (path: string, homeFolder: string): boolean => {
  const homes = dirname(homeFolder);
  const [owner] = relative(homes, path).split(sep);
  return homes !== dirname(homes) && owner !== '..' && owner !== basename(homeFolder);
};

/** The operator waits for the window meanwhile. */
const RESPONDS_WITHIN_MS = 3000;

/** Creates the folder, and says whether its drive has responded. The first write reports every other problem. */
const responds = (folder: string): Promise<boolean> => {
  const created = mkdir(folder, { recursive: true }).then(
    () => true,
    () => true,
  );
  return Promise.race([created, pause(RESPONDS_WITHIN_MS, false)]);
};

type Given = {
  userDataFolder: string;
  documentsFolder: string;
  homeFolder: string;
  settings: AccountSettings;
  env?: NodeJS.ProcessEnv;
  readInstallerKey?: (key: string) => string;
};

export type StudioFiles = {
  /**
   * Chooses the folder for this launch, and creates it. Until the next start, the usual folder takes the place of one
   * whose drive is not connected, and folders in the profile that of those whose drive does not respond.
   */
  resolveRoot: () => Promise<void>;
  /** Says which folders cannot be used in this launch; empty if all can. */
  trouble: () => string;
  root: () => string;
  assetsDir: () => string;
  mediaLibraryFile: () => string;
  webLibraryFile: () => string;
  imageLibraryFile: () => string;
  snapshotsDir: () => string;
  clipsDir: () => string;
  replaysDir: () => string;
  projectsDir: () => string;
};

/**
 * Manages the operator's own files. They are in a folder that the operator can choose, separate from the program's
 * data.
 */
export const createStudioFiles = ({
  userDataFolder,
  documentsFolder,
  homeFolder,
  settings,
  env = process.env,
  readInstallerKey = queryRegistry,
}: Given): StudioFiles => {
  let studioFilesRoot = '';
  let silent: string[] = [];
  let trouble = '';

  const installerRoot = (): string | undefined => {
    for (const key of INSTALLER_KEYS) {
      try {
        const value = installerValue(readInstallerKey(key));
        if (value) return isForeignUserProfilePath(value, homeFolder, env.SystemDrive) ? undefined : value;
      } catch {
        // The key is missing, or this is not Windows.
      }
    }
    return undefined;
  };

  const usualRoot = (): string => installerRoot() ?? join(documentsFolder || homeFolder, 'VarNelo Studio');

  const create = (folder: string): string => {
    try {
      mkdirSync(folder, { recursive: true });
    } catch {
      // The next write reports that the disk is full or unplugged.
    }
    return folder;
  };

  const chooseRoot = async (): Promise<string> => {
    const isolated = env.VARNELO_E2E === '1' ? env.VARNELO_E2E_STUDIO_FILES_ROOT?.trim() : '';
    if (isolated) return resolve(isolated);
    const { studioFilesPath } = settings.readStudioConfig();
    const stored = typeof studioFilesPath === 'string' ? studioFilesPath.trim() : '';
    if (stored && (!(await responds(stored)) || existsSync(stored))) return stored;
    const usual = usualRoot();
    if (stored && stored !== usual && !isInOthersHome(stored, homeFolder)) {
      // Its drive is not connected. It stays chosen.
      trouble = `${stored} is not there. Connect its drive, then start Studio again. Until then, new files go to ${usual}.`;
    } else settings.writeStudioConfig({ studioFilesPath: usual });
    return usual;
  };
  const inRoot = (name: string, before = `VarNelo ${name}`) =>
    studioFilesRoot && !silent.includes(join(studioFilesRoot, name))
      ? join(studioFilesRoot, name)
      : join(userDataFolder, before);
  /** All accounts used to share one list. It goes to the first account that needs it. */
  const libraryFile = (name: string): string => {
    const shared = join(userDataFolder, 'Library', `${name}.json`);
    const account = settings.account();
    if (!account) return shared;
    const own = join(userDataFolder, 'Library', `${name}.${account}.json`);
    if (!existsSync(own) && existsSync(shared)) renameSync(shared, own);
    return own;
  };

  return {
    resolveRoot: async () => {
      const root = await chooseRoot();
      const isThere = await responds(root);
      studioFilesRoot = isThere ? root : userDataFolder;
      const folders = STUDIO_SUBFOLDERS.map((name) => join(studioFilesRoot, name));
      const answers = await Promise.all(folders.map(responds));
      silent = folders.filter((_, index) => !answers[index]);
      const troubled = isThere ? silent : [root];
      if (troubled.length > 0)
        trouble = `${troubled.join(' and ')} does not respond. Check its drive, then start Studio again. Until then, new files go to ${userDataFolder}.`;
    },
    trouble: () => trouble,
    root: () => studioFilesRoot,
    assetsDir: () => inRoot('Assets', 'VarNelo Scene Assets'),
    mediaLibraryFile: () => libraryFile('media-library'),
    webLibraryFile: () => libraryFile('web-library'),
    imageLibraryFile: () => libraryFile('image-library'),
    snapshotsDir: () => create(inRoot('Snapshots')),
    clipsDir: () => create(inRoot('Clips')),
    replaysDir: () => create(inRoot('Replays')),
    projectsDir: () => inRoot('Projects', 'Projects'),
  };
};
