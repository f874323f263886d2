import { cpSync, existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';

export const CANONICAL_USER_DATA_NAME = 'VarNelo Studio';
export const LEGACY_USER_DATA_NAMES = ['VarNelo Desktop Studio'];
/** If a folder contains any of these, somebody has used it as a profile. */
export const PERSISTED_STATE_MARKERS = [
  'Local Storage',
  'Session Storage',
  'IndexedDB',
  'Cookies',
  join('Network', 'Cookies'),
  'varnelo-studio.json',
  'auth-session.v1',
];

export type ProfileFiles = {
  exists: (path: string) => boolean;
  copy: (from: string, to: string) => void;
  remove: (path: string) => void;
};
const diskFiles: ProfileFiles = {
  exists: existsSync,
  copy: (from, to) => cpSync(from, to, { recursive: true, force: false, errorOnExist: false }),
  remove: (path) => rmSync(path, { recursive: true, force: true }),
};

export const hasPersistedStudioState = (folder: string, files: ProfileFiles = diskFiles): boolean =>
  PERSISTED_STATE_MARKERS.some((marker) => {
    try {
      return files.exists(join(folder, marker));
    } catch {
      return false;
    }
  });

type Given = {
  appDataDir: string;
  currentUserDataDir: string;
  isPackaged: boolean;
  files?: ProfileFiles;
  canonicalName?: string;
};
export type ProfileChoice = { path: string; migrated: boolean; usedLegacyFallback: boolean };

/**
 * Chooses the profile folder of an installed Studio. The profile of an earlier release is copied once. Two profiles are
 * never merged. A profile that cannot be copied stays in use where it is, so nobody is signed out by the move.
 */
export const prepareBrandedUserData = ({
  appDataDir,
  currentUserDataDir,
  isPackaged,
  files = diskFiles,
  canonicalName = CANONICAL_USER_DATA_NAME,
}: Given): ProfileChoice => {
  const use = (path: string, more: Partial<ProfileChoice> = {}): ProfileChoice => ({
    path,
    migrated: false,
    usedLegacyFallback: false,
    ...more,
  });
  if (!isPackaged || !appDataDir) return use(currentUserDataDir.trim());

  const canonical = join(appDataDir, canonicalName);
  if (canonicalName !== CANONICAL_USER_DATA_NAME || hasPersistedStudioState(canonical, files)) return use(canonical);
  const legacy = LEGACY_USER_DATA_NAMES.map((name) => join(appDataDir, name)).find((folder) =>
    hasPersistedStudioState(folder, files),
  );
  if (!legacy) return use(canonical);

  try {
    if (files.exists(canonical)) return use(legacy, { usedLegacyFallback: true });
  } catch {
    return use(legacy, { usedLegacyFallback: true });
  }
  try {
    files.copy(legacy, canonical);
    if (hasPersistedStudioState(canonical, files)) return use(canonical, { migrated: true });
  } catch {
    // The incomplete copy is removed below. The original profile stays in use.
  }
  try {
    files.remove(canonical);
  } catch {
    // The next launch finds the incomplete copy, and uses the original profile again.
  }
  return use(legacy, { usedLegacyFallback: true });
};
