/** The record with an account's layouts. It is saved in the page's storage and, as a whole, on the service. */

import { fieldsOf, isRecord } from '../../../../bridge/reading';
import { clamp, finiteOr } from '../../composition';
import { builtInWorkspaceLayout, isBuiltInLayoutId } from './builtInLayouts';
import { type DisplaySummary, displayDistance, fnv1aHex, normalizeDisplaySummary, type PageWindow } from './displays';
import { normalizeWorkspaceLayout, type WorkspaceLayout } from './layoutModel';
import { wholeOr } from './reading';

/**
 * Saving writes here unless told otherwise. When nothing is stored here, loading looks under the
 * former key.
 */
export const WORKSPACE_LAYOUT_KEY = 'varnelo-workspace-layout-v2';
const FORMER_KEY = 'varnelo-workspace-layout-v1';
export const MOST_PRESETS = 50;
/**
 * Applied on each reading, so a ninth arrangement pushes out the one with the oldest date.
 */
const MOST_PROFILES = 8;

/** Nobody is signed in: layouts work, but are not saved. */
export const ANONYMOUS_SCOPE = 'account-anonymous';

export type Viewport = { width: number; height: number; scaleFactor: number };

/** The last layout for one arrangement of displays. */
export type DisplayProfile = {
  display: DisplaySummary;
  viewport: Viewport;
  currentLayout: WorkspaceLayout;
  /** The preset that the layout came from; null once the operator has changed it. */
  activePresetId: string | null;
  updatedAt: number;
};
export type AccountLayouts = {
  userPresets: WorkspaceLayout[];
  /**
   * The key is the fingerprint of the profile's own display summary. Finding an exact match
   * depends on this.
   */
  displayProfiles: Record<string, DisplayProfile>;
};
export type WorkspaceLayoutStore = {
  schemaVersion: 2;
  migrations: {
    legacyDesktopVersion: number;
    legacyDesktopImportedBy: string | null;
    migratedAt: number | null;
  };
  accounts: Record<string, AccountLayouts>;
};
/**
 * Two calls are enough, so a plain object with them can stand in for the browser's storage.
 */
export type LayoutStorage = Pick<Storage, 'getItem' | 'setItem'>;

/**
 * Numbers and texts with the same digits give the same scope. The number 0 becomes the text "0"
 * and counts as an account, while blank text and other types are anonymous.
 */
export const accountScopeOf = (userId: unknown): string => {
  const id = typeof userId === 'string' || typeof userId === 'number' ? String(userId).trim() : '';
  return id ? `account-${fnv1aHex(id)}` : ANONYMOUS_SCOPE;
};

export const emptyWorkspaceLayoutStore = (): WorkspaceLayoutStore => ({
  schemaVersion: 2,
  migrations: { legacyDesktopVersion: 0, legacyDesktopImportedBy: null, migratedAt: null },
  accounts: {},
});

/**
 * Missing values get the defaults first and the limits are applied afterwards, so a width of 100
 * becomes 320 and a scale of 20 becomes 8.
 */
export const normalizeViewport = (value: unknown): Viewport => {
  const given = fieldsOf(value);
  return {
    width: Math.max(320, wholeOr(given.width, 1440)),
    height: Math.max(240, wholeOr(given.height, 900)),
    scaleFactor: clamp(finiteOr(given.scaleFactor, 1), 0.5, 8),
  };
};

/**
 * A size of 0 is replaced here already. Left to the normalizer, a width of 0 would be raised to
 * 320 instead of becoming 1440.
 */
export const viewportOf = ({ innerWidth, innerHeight, devicePixelRatio }: PageWindow): Viewport =>
  normalizeViewport({ width: innerWidth || 1440, height: innerHeight || 900, scaleFactor: devicePixelRatio || 1 });

/**
 * Keeps ASCII letters, digits, "_" and "-", at most 100 characters. An empty result means that
 * there is no usable key, and callers treat it so.
 */
const accountKey = (value: unknown): string =>
  typeof value === 'string' ? value.replace(/[^\w-]/g, '').slice(0, 100) : '';
const presetId = (value: unknown): string | null => (typeof value === 'string' ? value.slice(0, 100) : null);
const newestFirst = (one: { updatedAt: number }, other: { updatedAt: number }) => other.updatedAt - one.updatedAt;

/**
 * Repeated ids are settled before sorting, so the position in the list decides and not the date.
 * Adding a preset relies on this by putting the new one in front.
 */
const readPresets = (value: unknown): WorkspaceLayout[] => {
  const byId = new Map<string, WorkspaceLayout>();
  for (const entry of Array.isArray(value) ? value : []) {
    // An entry of another version is left out, not repaired.
    if (!isRecord(entry) || entry.schemaVersion !== 1) continue;
    const preset = normalizeWorkspaceLayout(entry);
    if (!byId.has(preset.id)) byId.set(preset.id, preset);
  }
  // The cut comes last, so built-in layouts take up none of the 50 places and the oldest presets
  // are the ones to go.
  return [...byId.values()]
    .filter(({ origin }) => origin !== 'built-in')
    .sort(newestFirst)
    .slice(0, MOST_PRESETS);
};

/**
 * Entries that are no records are dropped; the others are filled up field by field, with the
 * balanced layout as the base for a damaged one.
 */
const readProfiles = (value: unknown): AccountLayouts['displayProfiles'] => {
  const profiles = Object.entries(fieldsOf(value)).flatMap(([key, entry]): DisplayProfile[] =>
    isRecord(entry)
      ? [
          {
            display: normalizeDisplaySummary(entry.display, key),
            viewport: normalizeViewport(entry.viewport),
            currentLayout: normalizeWorkspaceLayout(entry.currentLayout, builtInWorkspaceLayout('balanced')),
            activePresetId: presetId(entry.activePresetId),
            updatedAt: Math.max(0, wholeOr(entry.updatedAt, 0)),
          },
        ]
      : [],
  );
  const kept = profiles.sort(newestFirst).slice(0, MOST_PROFILES);
  // The keys are made anew from the normalized displays, so a stored key that no longer fits its
  // display cannot mislead the lookup.
  return Object.fromEntries(kept.map((profile) => [profile.display.fingerprint, profile]));
};

const readMigrations = (value: unknown): WorkspaceLayoutStore['migrations'] => {
  const given = fieldsOf(value);
  // A missing time stays null. Falling back to 0 would turn it into a real moment.
  const migratedAt = finiteOr(given.migratedAt, null);
  return {
    legacyDesktopVersion: clamp(wholeOr(given.legacyDesktopVersion, 0), 0, 1),
    legacyDesktopImportedBy: accountKey(given.legacyDesktopImportedBy) || null,
    migratedAt: migratedAt === null ? null : Math.max(0, Math.round(migratedAt)),
  };
};

/** The accounts of the record; undefined if this version cannot read it. */
const readableAccounts = (value: unknown): Record<string, unknown> | undefined => {
  // Both versions are read in the same way; the result is then marked as version 2.
  if (!isRecord(value) || (value.schemaVersion !== 1 && value.schemaVersion !== 2)) return undefined;
  return isRecord(value.accounts) ? value.accounts : undefined;
};

/**
 * Normalizing turns unreadable data into an empty store, so this is how to tell such data from a
 * store that really is empty.
 */
export const isWorkspaceLayoutStore = (value: unknown): boolean => readableAccounts(value) !== undefined;

/**
 * Accepts anything and returns a complete store within the limits. Changes run it both before and
 * after their work, so a store that is already normal has to come through unharmed.
 */
export const normalizeWorkspaceLayoutStore = (value: unknown): WorkspaceLayoutStore => {
  const accounts = readableAccounts(value);
  if (!accounts) return emptyWorkspaceLayoutStore();
  // Accounts with no usable key are dropped. If two keys become the same once cleaned, the later
  // account replaces the earlier one as a whole.
  const read = Object.entries(accounts).flatMap(([key, entry]): [string, AccountLayouts][] =>
    isRecord(entry) && accountKey(key)
      ? [
          [
            accountKey(key),
            { userPresets: readPresets(entry.userPresets), displayProfiles: readProfiles(entry.displayProfiles) },
          ],
        ]
      : [],
  );
  return {
    schemaVersion: 2,
    migrations: readMigrations(fieldsOf(value).migrations),
    accounts: Object.fromEntries(read),
  };
};

export const loadWorkspaceLayoutStore = (storage: LayoutStorage, key = WORKSPACE_LAYOUT_KEY): WorkspaceLayoutStore => {
  try {
    // The former key is tried just for the default key, so a caller with its own key does not
    // receive the default record. Reading is inside the try as well, because a browser may refuse
    // access to its storage.
    const stored = storage.getItem(key) || (key === WORKSPACE_LAYOUT_KEY && storage.getItem(FORMER_KEY));
    return normalizeWorkspaceLayoutStore(stored ? JSON.parse(stored) : undefined);
  } catch {
    return emptyWorkspaceLayoutStore();
  }
};

/** Returns the saved store, which is used even if the storage refuses it. */
export const saveWorkspaceLayoutStore = (
  storage: LayoutStorage,
  store: WorkspaceLayoutStore,
  key = WORKSPACE_LAYOUT_KEY,
): WorkspaceLayoutStore => {
  // The same normalized store is written and returned, so what the page goes on with matches what
  // a later load reads.
  const normal = normalizeWorkspaceLayoutStore(store);
  try {
    storage.setItem(key, JSON.stringify(normal));
  } catch {
    // The next change saves again.
  }
  return normal;
};

/**
 * Normalizing first gives the change a complete account to work on; normalizing again applies the
 * limits to its result. The scope must already be in its cleaned form, because it is looked up
 * among cleaned keys.
 */
const withAccount = (
  store: WorkspaceLayoutStore,
  scope: string,
  change: (account: AccountLayouts) => AccountLayouts,
): WorkspaceLayoutStore => {
  const normal = normalizeWorkspaceLayoutStore(store);
  const account = normal.accounts[scope] ?? { userPresets: [], displayProfiles: {} };
  return normalizeWorkspaceLayoutStore({ ...normal, accounts: { ...normal.accounts, [scope]: change(account) } });
};

/**
 * When the list is full, the date decides who stays and not the place in front: a preset older
 * than the 50 others is cut at once.
 */
export const addUserPreset = (
  store: WorkspaceLayoutStore,
  scope: string,
  layout: WorkspaceLayout,
): WorkspaceLayoutStore => {
  const normal = normalizeWorkspaceLayout(layout);
  // Reading drops presets of built-in origin, so a copy made from a built-in layout has to be
  // marked as the user's or it would vanish.
  const preset: WorkspaceLayout = { ...normal, origin: normal.origin === 'project' ? 'project' : 'user' };
  // Reading keeps the first preset of each id, so the new one replaces the old one.
  return withAccount(store, scope, (account) => ({ ...account, userPresets: [preset, ...account.userPresets] }));
};

/**
 * An account that is not in the store is not created just to remove something from it.
 */
export const removeUserPreset = (store: WorkspaceLayoutStore, scope: string, id: string): WorkspaceLayoutStore =>
  store.accounts[scope]
    ? withAccount(store, scope, (account) => ({
        ...account,
        userPresets: account.userPresets.filter((preset) => preset.id !== id),
      }))
    : normalizeWorkspaceLayoutStore(store);

export type ProfileToSave = {
  store: WorkspaceLayoutStore;
  accountScope: string;
  display: DisplaySummary;
  viewport: Viewport;
  layout: WorkspaceLayout;
  activePresetId: string | null;
  updatedAt?: number;
};

/**
 * Replaces the whole profile of this arrangement and leaves the others, as long as the limit on
 * profiles allows.
 */
export const saveDisplayProfileLayout = ({
  store,
  accountScope,
  display,
  viewport,
  layout,
  activePresetId,
  updatedAt = Date.now(),
}: ProfileToSave): WorkspaceLayoutStore =>
  withAccount(store, accountScope, (account) => ({
    ...account,
    displayProfiles: {
      ...account.displayProfiles,
      [display.fingerprint]: { display, viewport, currentLayout: layout, activePresetId, updatedAt },
    },
  }));

export type ResolvedLayout = {
  layout: WorkspaceLayout;
  activePresetId: string | null;
  matched: 'exact' | 'nearest' | 'fallback';
  /**
   * For a nearest match this is the fingerprint of the profile that was borrowed, not that of the
   * displays in use.
   */
  profileKey: string | null;
  /** When the operator last changed it; 0 for the default layout. */
  arrangedAt: number;
};

/** An unchanged built-in layout is always shown in its current version. */
const layoutOfProfile = ({ currentLayout, activePresetId }: DisplayProfile): WorkspaceLayout =>
  currentLayout.origin === 'built-in' && isBuiltInLayoutId(activePresetId)
    ? builtInWorkspaceLayout(activePresetId)
    : currentLayout;

/**
 * Tries the profile of exactly these displays, then the most similar one of the account, then the
 * fallback. It only reads: a borrowed layout is not saved for the new arrangement here.
 */
export const resolveWorkspaceLayoutForDisplay = (
  store: WorkspaceLayoutStore,
  accountScope: string,
  display: DisplaySummary,
  fallback: WorkspaceLayout = builtInWorkspaceLayout('balanced'),
): ResolvedLayout => {
  const account = normalizeWorkspaceLayoutStore(store).accounts[accountScope];
  // Equal distances give 0, which hands the decision to the newer profile. There is no limit to
  // the distance, so an account with any profile at all does not get the fallback.
  const [nearest] = Object.values(account?.displayProfiles ?? {})
    .map((profile) => ({ profile, distance: displayDistance(profile.display, display) }))
    .sort((one, other) => one.distance - other.distance || newestFirst(one.profile, other.profile));
  const exact = account?.displayProfiles[display.fingerprint];
  const profile = exact ?? nearest?.profile;
  if (!profile) {
    // The fallback's own id counts as the active preset, so the default appears as an unchanged
    // preset.
    const layout = normalizeWorkspaceLayout(fallback);
    return { layout, activePresetId: layout.id, matched: 'fallback', profileKey: null, arrangedAt: 0 };
  }
  return {
    layout: layoutOfProfile(profile),
    activePresetId: profile.activePresetId,
    matched: exact ? 'exact' : 'nearest',
    profileKey: profile.display.fingerprint,
    arrangedAt: profile.updatedAt,
  };
};
