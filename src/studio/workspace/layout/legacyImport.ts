/*
 * Brings the old desktop layout and its presets from browser-style storage into the workspace
 * store of an account. The old records are first reduced to their layout fields and copied into an
 * archive, and the import then works from that copy. The last layout becomes a display profile and
 * the presets become user presets. A version number in the store keeps this from happening twice.
 */
import { type Fields, fieldsOf, isRecord } from '../../../../bridge/reading';
import { readJson } from '../../runtime';
import type { DisplaySummary } from './displays';
import { isLegacyLayoutPayload, migrateLegacyWorkspace, migrateLegacyWorkspaceList } from './legacyDesktop';
import {
  ANONYMOUS_SCOPE,
  addUserPreset,
  type LayoutStorage,
  saveDisplayProfileLayout,
  type Viewport,
  type WorkspaceLayoutStore,
} from './workspaceLayoutStore';

const CURRENT_KEY = 'varnelo-desktop-studio-layout-v2';
const PRESETS_KEY = 'varnelo-desktop-layout-presets-v1';
/**
 * Once this record exists, it is read instead of the two above.
 */
const ARCHIVE_KEY = 'varnelo-workspace-legacy-desktop-archive-v1';

type LegacyDesktopArchive = {
  schemaVersion: 1;
  capturedAt: number;
  currentLayout: Fields | null;
  /**
   * Null means that there was no list. An empty list is different: it still counts as something to
   * import.
   */
  presets: Fields[] | null;
};

/** Reads only the fields of the layout. The same record once held the whole production. */
const layoutFieldsOf = (value: unknown): Fields | null => {
  // Copies known fields with the expected type and drops everything else. Returns null if none of
  // them is present.
  if (!isRecord(value)) return null;
  const { viewState, panelLayouts, studioScreenMode, chatPanelHeight } = isRecord(value.payload)
    ? value.payload
    : value;
  const fields = {
    ...(isRecord(viewState) && { viewState }),
    ...(isRecord(panelLayouts) && { panelLayouts }),
    ...((studioScreenMode === 'single' || studioScreenMode === 'studio') && { studioScreenMode }),
    ...(Number.isFinite(chatPanelHeight) && { chatPanelHeight }),
  };
  return Object.keys(fields).length > 0 ? fields : null;
};

/**
 * Puts each layout under `payload`, whether it was nested before or not, so reading an archived
 * list again gives the same form. A preset without layout fields keeps its name and gets an empty
 * payload.
 */
const presetsOf = (value: unknown): Fields[] | null =>
  Array.isArray(value)
    ? value.filter(isRecord).map(({ id, name, createdAt, ...more }) => ({
        ...(typeof id === 'string' && { id }),
        ...(typeof name === 'string' && { name }),
        ...(Number.isFinite(createdAt) && { createdAt }),
        payload: layoutFieldsOf(more) ?? {},
      }))
    : null;

const readLegacyArchive = (storage: LayoutStorage): LegacyDesktopArchive | undefined => {
  const stored = fieldsOf(readJson(storage, ARCHIVE_KEY));
  // An archive with another version counts as absent, and the old records are captured again.
  if (stored.schemaVersion !== 1) return undefined;
  const { capturedAt, currentLayout, presets } = stored;
  return {
    schemaVersion: 1,
    capturedAt: Number(capturedAt) || 0,
    currentLayout: layoutFieldsOf(currentLayout),
    presets: presetsOf(presets),
  };
};

/** Copies the old records, once, because opening the production deletes one of them. */
export const captureLegacyArchive = (storage: LayoutStorage, now = Date.now()): LegacyDesktopArchive => {
  const known = readLegacyArchive(storage);
  if (known) return known;
  const archive: LegacyDesktopArchive = {
    schemaVersion: 1,
    capturedAt: Math.max(0, Math.round(now)),
    currentLayout: layoutFieldsOf(readJson(storage, CURRENT_KEY)),
    presets: presetsOf(readJson(storage, PRESETS_KEY)),
  };
  // Nothing is stored when nothing was found, so a later call looks again.
  if (!archive.currentLayout && !archive.presets) return archive;
  try {
    // Writing can fail, for example when the storage is full. The archive is still returned, so
    // this import can go on.
    storage.setItem(ARCHIVE_KEY, JSON.stringify(archive));
  } catch {
    // The old records are then read directly.
  }
  return archive;
};

type Given = {
  store: WorkspaceLayoutStore;
  accountScope: string;
  storage: LayoutStorage;
  display: DisplaySummary;
  viewport: Viewport;
  now: number;
};

/** Adds the layouts of the earlier version to the account's store, unless they have been imported already. */
export const importLegacyDesktopWorkspaces = ({ store, accountScope, storage, ...given }: Given) => {
  // The version belongs to the store and not to an account, so the first account that imports ends
  // the search for the others too.
  if (accountScope === ANONYMOUS_SCOPE || store.migrations.legacyDesktopVersion >= 1) return store;
  const { display, viewport, now } = given;
  const { currentLayout, presets } = captureLegacyArchive(storage, now);
  // Another computer of this account may have some, so the search only ends with an import.
  if (!currentLayout && !presets) return store;
  const account = store.accounts[accountScope];
  let imported = store;
  // The old layout is only used if the account has no display profile yet, so it cannot replace
  // one that was saved since.
  if (Object.keys(account?.displayProfiles ?? {}).length === 0 && isLegacyLayoutPayload(currentLayout)) {
    const named = { id: 'legacy-current-workspace', name: 'Migrated desktop workspace' };
    const layout = migrateLegacyWorkspace(currentLayout, { ...named, now, viewport });
    const profile = { accountScope, display, viewport, layout, activePresetId: null, updatedAt: now };
    imported = saveDisplayProfileLayout({ store: imported, ...profile });
  }
  // Existing preset ids are reserved, so an imported preset with the same id gets a suffix and
  // does not clash.
  const known = (account?.userPresets ?? []).map(({ id }) => id);
  for (const preset of migrateLegacyWorkspaceList(presets, { now, viewport }, known))
    imported = addUserPreset(imported, accountScope, { ...preset, updatedAt: now });
  // The import is marked as done even if the old layout was skipped or the list of presets was
  // empty.
  return {
    ...imported,
    migrations: { legacyDesktopVersion: 1, legacyDesktopImportedBy: accountScope, migratedAt: now },
  };
};
