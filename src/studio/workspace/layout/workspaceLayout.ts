import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { createStore, patch } from '../../runtime';
import { builtInWorkspaceLayout } from './builtInLayouts';
import { browserDisplayList, type PageWindow, readDisplayList, summarizeDisplays } from './displays';
import * as edits from './layoutEdits';
import {
  cloneWorkspaceLayout,
  type FloatingRect,
  layoutPanelIds,
  normalizeWorkspaceLayout,
  type WorkspaceLayout,
} from './layoutModel';
import { createLayoutSync } from './layoutSync';
import { findPanelRestoreAnchor, type PanelMove } from './layoutTree';
import { importLegacyDesktopWorkspaces } from './legacyImport';
import { isPanelAvailable, listPanelDefinitions, type PanelId, panelDefinition } from './panels';
import { keptPlacements } from './placements';
import { userPresetId } from './presets';
import {
  ANONYMOUS_SCOPE,
  accountScopeOf,
  addUserPreset,
  type LayoutStorage,
  loadWorkspaceLayoutStore,
  MOST_PRESETS,
  removeUserPreset,
  resolveWorkspaceLayoutForDisplay,
  saveDisplayProfileLayout,
  saveWorkspaceLayoutStore,
  viewportOf,
  type WorkspaceLayoutStore,
} from './workspaceLayoutStore';

/** Several quick changes are sent to the service at once. */
const SEND_AFTER_MS = 120;

export type WorkspaceLayoutState = {
  layout: WorkspaceLayout;
  /** The fingerprint of the displays to which this layout belongs. */
  displays: string;
  /** The preset that the layout came from; null once it has been changed. */
  activePresetId: string | null;
  /** The account's own presets, newest first. */
  userPresets: readonly WorkspaceLayout[];
  customizing: boolean;
  managerOpen: boolean;
};

/** The panels of a layout, docked or floating. */
export const presentPanels = ({ tree, floating }: WorkspaceLayout): Set<PanelId> =>
  new Set([...layoutPanelIds(tree), ...(Object.keys(floating) as PanelId[])]);

type Given = {
  /** Empty if nobody is signed in. */
  userId: string;
  token: () => string;
  remoteContributionInvites: boolean;
  bridge: Pick<VarNeloBridge, 'workspaceLayout' | 'windows'>;
  storage: LayoutStorage;
  page: PageWindow;
  /** During a show, the panels stay where they are. */
  isAtWork?: () => boolean;
  now?: () => number;
};

/**
 * The layout of the main window, one for each account and arrangement of displays. Every change is saved on this
 * computer at once, and on the service when it can be reached.
 */
export const createWorkspaceLayout = (given: Given) => {
  const { token, bridge, storage, page, now = Date.now } = given;
  const accountScope = accountScopeOf(given.userId);
  const isAnonymous = accountScope === ANONYMOUS_SCOPE;
  const availablePanelIds = listPanelDefinitions()
    .filter((panel) => panel.id !== 'output' && isPanelAvailable(panel, given))
    .map(({ id }) => id);

  let stored = loadWorkspaceLayoutStore(storage);
  let placements = keptPlacements.load(storage);
  let display = summarizeDisplays(browserDisplayList(page), 'browser-primary');
  /** Nothing is saved until the host has reported the real displays. */
  let isDisplayConfirmed = !bridge.windows?.listDisplays;
  let sendTimer: ReturnType<typeof setTimeout> | undefined;
  let isDisposed = false;

  const presetsOf = (store: WorkspaceLayoutStore) => store.accounts[accountScope]?.userPresets ?? [];
  const resolve = () =>
    resolveWorkspaceLayoutForDisplay(isAnonymous ? { ...stored, accounts: {} } : stored, accountScope, display);

  const first = resolve();
  /** When the operator last changed this layout; 0 if never. */
  let { arrangedAt } = first;
  const state = createStore<WorkspaceLayoutState>({
    layout: first.layout,
    displays: display.fingerprint,
    activePresetId: first.activePresetId,
    userPresets: isAnonymous ? [] : presetsOf(stored),
    customizing: false,
    managerOpen: false,
  });

  const current = (): WorkspaceLayout => state.getState().layout;

  const showStored = () => {
    const { layout, activePresetId, arrangedAt: storedAt } = resolve();
    arrangedAt = storedAt;
    patch(state, { layout, displays: display.fingerprint, activePresetId, customizing: false });
  };

  /** Must wait for the service. Otherwise the imported layout would count as newer than one from another computer. */
  const importFormerLayouts = () => {
    const given = { store: stored, accountScope, storage, display, viewport: viewportOf(page), now: now() };
    const imported = importLegacyDesktopWorkspaces(given);
    if (imported === stored) return;
    stored = saveWorkspaceLayoutStore(storage, imported);
    patch(state, { userPresets: presetsOf(stored) });
    if (resolve().arrangedAt > arrangedAt) showStored();
  };

  const service = bridge.workspaceLayout;
  const sync =
    !isAnonymous && service?.load && service.save
      ? createLayoutSync({
          service: { load: service.load, save: service.save },
          token,
          accountScope,
          storage,
          getStore: () => stored,
          onMerged: (merged) => {
            stored = saveWorkspaceLayoutStore(storage, merged);
            patch(state, { userPresets: presetsOf(stored) });
            // Newer changes by the operator stay on screen.
            if (!given.isAtWork?.() && resolve().arrangedAt > arrangedAt) showStored();
          },
          onAnswered: importFormerLayouts,
        })
      : undefined;

  const send = () => {
    clearTimeout(sendTimer);
    sendTimer = setTimeout(() => sync?.synchronize(), SEND_AFTER_MS);
  };

  const keepLayout = () => {
    if (isAnonymous || !isDisplayConfirmed || arrangedAt === 0) return;
    const { layout, activePresetId } = state.getState();
    const viewport = viewportOf(page);
    const profile = { accountScope, display, viewport, layout, activePresetId, updatedAt: arrangedAt };
    stored = saveWorkspaceLayoutStore(storage, saveDisplayProfileLayout({ store: stored, ...profile }));
    send();
  };

  /** Returns a time later than all saved ones. A wrong clock may have dated them, and the newer of two copies wins. */
  const nextDate = (): number => {
    const { displayProfiles = {}, userPresets = [] } = stored.accounts[accountScope] ?? {};
    const kept = [...Object.values(displayProfiles), ...userPresets].map(({ updatedAt }) => updatedAt);
    return Math.max(now(), ...[arrangedAt, ...kept].map((date) => date + 1));
  };

  const show = (fields: Partial<WorkspaceLayoutState>) => {
    arrangedAt = nextDate();
    patch(state, fields);
    keepLayout();
  };

  /** For changes that do not count as editing the preset. */
  const adjust = (edited: WorkspaceLayout) => {
    if (edited !== current()) show({ layout: normalizeWorkspaceLayout({ ...edited, updatedAt: now() }) });
  };

  const rearrange = (edited: WorkspaceLayout) => {
    if (edited !== current()) show({ layout: edits.customLayout(current(), edited, now()), activePresetId: null });
  };

  const removePanel = (panelId: PanelId) => {
    const placement = findPanelRestoreAnchor(current().tree, panelId);
    if (placement && panelDefinition(panelId).hideable) {
      placements = { ...placements, [panelId]: placement };
      if (!isAnonymous) keptPlacements.save(storage, placements);
    }
    rearrange(edits.hidePanel(current(), panelId));
  };

  const applyPreset = (preset: WorkspaceLayout) =>
    show({ layout: cloneWorkspaceLayout(preset), activePresetId: preset.id, customizing: false });

  const keepPresets = (changed: WorkspaceLayoutStore) => {
    stored = saveWorkspaceLayoutStore(storage, changed);
    patch(state, { userPresets: presetsOf(stored) });
    send();
  };

  const confirmDisplay = () => {
    if (isDisposed || isDisplayConfirmed) return;
    isDisplayConfirmed = true;
    if (arrangedAt > resolve().arrangedAt) keepLayout();
  };
  const applyDisplays = (answer: unknown) => {
    const displays = readDisplayList(answer);
    if (!displays || isDisposed) return;
    const primary = displays.find((entry) => entry.primary === true) ?? displays[0];
    const summary = summarizeDisplays(displays, String(primary?.id ?? ''));
    if (summary.fingerprint !== display.fingerprint) {
      keepLayout();
      display = summary;
      showStored();
    }
    confirmDisplay();
  };

  const stopFollowing = bridge.windows?.onRegistryChanged?.(applyDisplays);
  // If the host does not answer, the browser's guess counts.
  bridge.windows
    ?.listDisplays?.()
    .then(applyDisplays)
    .catch(() => {})
    .then(confirmDisplay);
  if (sync) sync.synchronize();
  else importFormerLayouts();

  return {
    state,
    availablePanelIds: availablePanelIds as readonly PanelId[],
    canSaveLayouts: !isAnonymous,

    setActivePanel: (stackId: string, panelId: PanelId) => adjust(edits.choosePanel(current(), stackId, panelId)),
    toggleCollapsed: (stackId: string) => adjust(edits.foldStack(current(), stackId)),
    movePanel: (move: PanelMove) => rearrange(edits.movePanel(current(), move)),
    removePanel,
    togglePanel: (panelId: PanelId) => {
      if (!availablePanelIds.includes(panelId)) return;
      if (presentPanels(current()).has(panelId)) removePanel(panelId);
      else rearrange(edits.showPanel(current(), panelId, placements[panelId]));
    },
    resizeSplit: (splitId: string, weights: readonly number[]) =>
      rearrange(edits.resizeSplit(current(), splitId, weights)),
    floatPanel: (panelId: PanelId) => rearrange(edits.floatPanel(current(), panelId)),
    dockPanel: (panelId: PanelId, stackId?: string) => rearrange(edits.dockPanel(current(), panelId, stackId)),
    /** Docks a panel whose window does not exist. It is not saved, since the operator has not changed anything. */
    showDocked: (panelId: PanelId) => patch(state, { layout: edits.dockPanel(current(), panelId) }),
    updateFloatingRect: (panelId: PanelId, rect: FloatingRect) =>
      rearrange(edits.placeFloating(current(), panelId, rect)),
    raisePanel: (panelId: PanelId) => adjust(edits.raiseFloating(current(), panelId)),

    applyPreset,
    reset: () => applyPreset(builtInWorkspaceLayout('balanced')),
    restoreLayout: (layout: WorkspaceLayout, activePresetId: string | null) =>
      show({ layout: cloneWorkspaceLayout(layout), activePresetId }),
    beginCustomize: () => patch(state, { customizing: true }),
    finishCustomize: () => patch(state, { customizing: false }),
    saveUserPreset: (given: string) => {
      const name = given.trim().slice(0, 80);
      // At the limit, another one would replace the oldest, which may be in daily use.
      if (isAnonymous || !name || presetsOf(stored).length >= MOST_PRESETS) return;
      const time = nextDate();
      const preset = normalizeWorkspaceLayout({
        ...current(),
        id: userPresetId(name, time),
        name,
        origin: 'user',
        createdAt: time,
        updatedAt: time,
      });
      keepPresets(addUserPreset(stored, accountScope, preset));
      show({ layout: preset, activePresetId: preset.id });
    },
    deleteUserPreset: (presetId: string) => {
      if (isAnonymous || !presetsOf(stored).some(({ id }) => id === presetId)) return;
      sync?.presetDeleted(presetId);
      keepPresets(removeUserPreset(stored, accountScope, presetId));
      if (state.getState().activePresetId === presetId) show({ activePresetId: null });
    },
    setManagerOpen: (managerOpen: boolean) => patch(state, { managerOpen }),

    /** Call this with a renewed token, to send what the old one could not. */
    tokenRenewed: () => sync?.synchronize(),
    dispose: () => {
      isDisposed = true;
      clearTimeout(sendTimer);
      stopFollowing?.();
      sync?.dispose();
    },
  };
};
export type WorkspaceLayoutService = ReturnType<typeof createWorkspaceLayout>;
