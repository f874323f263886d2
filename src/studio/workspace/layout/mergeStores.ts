import { normalizeWorkspaceLayoutStore, type WorkspaceLayoutStore } from './workspaceLayoutStore';

/** What this computer remembers of the service's copy, to tell a preset that is new from one that was deleted. */
export type KnownCopy = {
  /** The presets that the service held when it last answered. */
  presetIds: readonly string[];
  /** Deleted here, and not yet there. */
  deletedPresetIds: readonly string[];
  /** When the service had written what it last confirmed. */
  writtenAt: string | null;
};

export const nothingKnown: KnownCopy = { presetIds: [], deletedPresetIds: [], writtenAt: null };

type Copies = { local: WorkspaceLayoutStore; remote: WorkspaceLayoutStore; accountScope: string; known: KnownCopy };

/**
 * One store from the copy of this computer and that of the service. Of a layout that both hold the newer one stays; a
 * preset that only one of them holds stays unless the other has deleted it.
 */
export const mergeWorkspaceLayoutStores = ({ local, remote, accountScope, known }: Copies): WorkspaceLayoutStore => {
  const ours = local.accounts[accountScope];
  const accounts = { ...local.accounts, ...remote.accounts };
  if (!ours) return normalizeWorkspaceLayoutStore({ ...remote, accounts });
  const theirs = remote.accounts[accountScope] ?? { userPresets: [], displayProfiles: {} };
  const theirIds = new Set(theirs.userPresets.map(({ id }) => id));
  const deletedThere = new Set(known.presetIds.filter((id) => !theirIds.has(id)));
  const deletedHere = new Set(known.deletedPresetIds);

  const userPresets = [
    ...theirs.userPresets.filter(({ id }) => !deletedHere.has(id)),
    ...ours.userPresets.filter(({ id }) => !deletedThere.has(id)),
  ];
  const profiles = [...Object.values(theirs.displayProfiles), ...Object.values(ours.displayProfiles)];
  const migrated = [remote, local].find(({ migrations }) => migrations.legacyDesktopVersion > 0) ?? remote;
  return normalizeWorkspaceLayoutStore({
    schemaVersion: 2,
    migrations: migrated.migrations,
    accounts: {
      ...accounts,
      [accountScope]: {
        // Of one id the first is kept, of one fingerprint the last: the newest in both.
        userPresets: userPresets.sort((one, other) => other.updatedAt - one.updatedAt),
        displayProfiles: Object.fromEntries(
          profiles
            .sort((one, other) => one.updatedAt - other.updatedAt)
            .map((profile) => [profile.display.fingerprint, profile]),
        ),
      },
    },
  });
};
