import { normalizeWorkspaceLayoutStore, type WorkspaceLayoutStore } from './workspaceLayoutStore';

/** What this computer knows about the service's copy. It tells a new preset from a deleted one. */
export type KnownCopy = {
  /** The presets on the service when it last answered. */
  presetIds: readonly string[];
  /** Deleted here, but not yet on the service. */
  deletedPresetIds: readonly string[];
  /** The time at which the service wrote its last confirmed copy. */
  writtenAt: string | null;
};

type Copies = { local: WorkspaceLayoutStore; remote: WorkspaceLayoutStore; accountScope: string; known: KnownCopy };

/**
 * Merges the copies of this computer and of the service. If both have a layout, the newer one counts. A preset that
 * only one of them has stays, unless the other has deleted it.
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
        // Reading keeps the first preset of an id and the last profile of a fingerprint: the newest in both cases.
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
