import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { createStore, patch } from '../../runtime';
import { builtInWorkspaceLayout } from './builtInLayouts';
import { browserDisplayList, type PageWindow, readDisplayList, summarizeDisplays } from './displays';
import {
  cloneWorkspaceLayout,
  type FloatingRect,
  layoutPanelIds,
  mapStacks,
  normalizeSplitWeights,
  normalizeWorkspaceLayout,
  type SplitNode,
  type WorkspaceLayout,
} from './layoutModel';
import { createLayoutSync } from './layoutSync';
import {
  findPanelRestoreAnchor,
  mapSplits,
  movePanelToDropTarget,
  type PanelMove,
  redockPanel,
  removePanelFromTree,
} from './layoutTree';
import { importLegacyDesktopWorkspaces } from './legacyImport';
import { isPanelAvailable, listPanelDefinitions, type PanelId, panelDefinition } from './panels';
import { readPlacements, savePlacements } from './placements';
import { userPresetId } from './presets';
import {
  ANONYMOUS_SCOPE,
  accountScopeOf,
  addUserPreset,
  type LayoutStorage,
  loadWorkspaceLayoutStore,
  removeUserPreset,
  resolveWorkspaceLayoutForDisplay,
  saveDisplayProfileLayout,
  saveWorkspaceLayoutStore,
  viewportOf,
  type WorkspaceLayoutStore,
} from './workspaceLayoutStore';

/** A burst of changes is sent to the service once. */
const SEND_AFTER_MS = 120;

export type WorkspaceLayoutState = {
  layout: WorkspaceLayout;
  /** The preset that the layout came from; null once it was changed. */
  activePresetId: string | null;
  /** The account's own presets, newest first. */
  userPresets: readonly WorkspaceLayout[];
  customizing: boolean;
  managerOpen: boolean;
};

/** The panels that a layout shows, docked or floating. */
export const presentPanels = ({ tree, floating }: WorkspaceLayout): Set<PanelId> =>
  new Set([...layoutPanelIds(tree), ...(Object.keys(floating) as PanelId[])]);

const isOwn = ({ origin }: WorkspaceLayout): boolean => origin === 'user';

/** An arrangement that was changed by hand is no longer the preset that it came from. */
export const markLayoutCustom = (layout: WorkspaceLayout, now: number): WorkspaceLayout =>
  normalizeWorkspaceLayout({
    ...layout,
    id: isOwn(layout) && layout.id.startsWith('custom-') ? layout.id : `custom-${now}`,
    name: isOwn(layout) ? layout.name : 'Custom workspace',
    origin: 'user',
    updatedAt: now,
  });

/** Panels that float one after the other do not cover each other's bars. */
export const defaultFloatingRect = (panelId: PanelId, floatingCount: number): FloatingRect => {
  const offset = 0.08 + 0.035 * (floatingCount % 5);
  const isNarrow = panelId === 'chat' || panelId === 'guest-room';
  return { x: offset, y: offset, width: isNarrow ? 0.32 : 0.38, height: panelId === 'audio' ? 0.3 : 0.46 };
};

type Floating = WorkspaceLayout['floating'];

const dockedAgain = (layout: WorkspaceLayout, panelId: PanelId, stackId?: string): Partial<WorkspaceLayout> => ({
  floating: withoutFloating(layout, panelId),
  tree:
    stackId === undefined && layoutPanelIds(layout.tree).includes(panelId)
      ? layout.tree
      : redockPanel(layout.tree, panelId, stackId === undefined ? undefined : { nodeId: stackId, edge: 'center' }),
});

const withoutFloating = ({ floating }: WorkspaceLayout, panelId: PanelId): Floating => {
  const { [panelId]: _docked, ...others } = floating;
  return others;
};

/** The last one lies in front. */
const withInFront = (layout: WorkspaceLayout, panelId: PanelId, rect: FloatingRect): Floating => ({
  ...withoutFloating(layout, panelId),
  [panelId]: rect,
});

type Given = {
  /** Empty when the session has no user. */
  userId: string;
  token: () => string;
  remoteContributionInvites: boolean;
  bridge: Pick<VarNeloBridge, 'workspaceLayout' | 'windows'>;
  storage: LayoutStorage;
  page: PageWindow;
  now?: () => number;
};

/**
 * The arrangement of the main window's panels: one for each account and each arrangement of displays. Every change is
 * kept on this computer at once, and on the service when it can be reached.
 */
export const createWorkspaceLayout = (given: Given) => {
  const { token, bridge, storage, page, now = Date.now } = given;
  const accountScope = accountScopeOf(given.userId);
  const isAnonymous = accountScope === ANONYMOUS_SCOPE;
  const availablePanelIds = listPanelDefinitions()
    .filter((panel) => panel.id !== 'output' && isPanelAvailable(panel, given))
    .map(({ id }) => id);

  let stored = loadWorkspaceLayoutStore(storage);
  let placements = readPlacements(storage);
  let display = summarizeDisplays(browserDisplayList(page), 'browser-primary');
  /** Until the host has named the real displays, nothing is kept under the browser's guess. */
  let isDisplayConfirmed = !bridge.windows?.listDisplays;
  let sendTimer: ReturnType<typeof setTimeout> | undefined;
  let isDisposed = false;

  const presetsOf = (store: WorkspaceLayoutStore) => store.accounts[accountScope]?.userPresets ?? [];
  const resolve = () =>
    resolveWorkspaceLayoutForDisplay(isAnonymous ? { ...stored, accounts: {} } : stored, accountScope, display);

  const first = resolve();
  /** When the operator arranged what is shown; 0 when nobody has. */
  let { arrangedAt } = first;
  const state = createStore<WorkspaceLayoutState>({
    layout: first.layout,
    activePresetId: first.activePresetId,
    userPresets: isAnonymous ? [] : presetsOf(stored),
    customizing: false,
    managerOpen: false,
  });

  const showStored = () => {
    const { layout, activePresetId, arrangedAt: storedAt } = resolve();
    arrangedAt = storedAt;
    patch(state, { layout, activePresetId, customizing: false });
  };

  /** Not before the service has answered: a layout from here would be newer than the one arranged on another computer. */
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
            // What the operator has arranged since stays in front of them.
            if (resolve().arrangedAt > arrangedAt) showStored();
          },
          onAnswered: importFormerLayouts,
        })
      : undefined;

  const send = () => {
    clearTimeout(sendTimer);
    sendTimer = setTimeout(() => sync?.synchronise(), SEND_AFTER_MS);
  };

  const keepLayout = () => {
    if (isAnonymous || !isDisplayConfirmed || arrangedAt === 0) return;
    const { layout, activePresetId } = state.getState();
    const viewport = viewportOf(page);
    const profile = { accountScope, display, viewport, layout, activePresetId, updatedAt: arrangedAt };
    stored = saveWorkspaceLayoutStore(storage, saveDisplayProfileLayout({ store: stored, ...profile }));
    send();
  };

  /** Later than all that is kept: a clock that ran ahead may have dated it, and the newer one of two copies stays. */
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

  /** For changes that leave the preset what it is. */
  const adjust = (change: (layout: WorkspaceLayout) => WorkspaceLayout) =>
    show({ layout: normalizeWorkspaceLayout({ ...change(state.getState().layout), updatedAt: now() }) });

  const rearrange = (change: (layout: WorkspaceLayout) => Partial<WorkspaceLayout>) => {
    const { layout } = state.getState();
    const edited = { ...layout, ...change(layout) };
    const next = markLayoutCustom(edited, now());
    // A tree that has become too deep loses panels. Then they stay where they were.
    const isWhole = layoutPanelIds(next.tree).length >= layoutPanelIds(edited.tree).length;
    show({ layout: isWhole ? next : markLayoutCustom({ ...edited, tree: layout.tree }, now()), activePresetId: null });
  };

  const removePanel = (panelId: PanelId) => {
    if (!panelDefinition(panelId).hideable) return;
    const placement = findPanelRestoreAnchor(state.getState().layout.tree, panelId);
    if (placement) {
      placements = { ...placements, [panelId]: placement };
      if (!isAnonymous) savePlacements(storage, placements);
    }
    rearrange((layout) => ({
      tree: removePanelFromTree(layout.tree, panelId) ?? layout.tree,
      floating: withoutFloating(layout, panelId),
    }));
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
  // Without an answer the browser's guess is the arrangement.
  bridge.windows
    ?.listDisplays?.()
    .then(applyDisplays)
    .catch(() => {})
    .then(confirmDisplay);
  if (sync) sync.synchronise();
  else importFormerLayouts();

  return {
    state,
    availablePanelIds: availablePanelIds as readonly PanelId[],
    canSaveLayouts: !isAnonymous,

    setActivePanel: (stackId: string, panelId: PanelId) =>
      adjust((layout) => ({
        ...layout,
        tree: mapStacks(layout.tree, (stack) =>
          stack.id === stackId && stack.panels.includes(panelId) ? { ...stack, activePanel: panelId } : stack,
        ),
      })),
    toggleCollapsed: (stackId: string) =>
      adjust((layout) => ({
        ...layout,
        tree: mapStacks(layout.tree, (stack) => {
          if (stack.id !== stackId) return stack;
          const { collapsed, ...open } = stack;
          return collapsed ? open : { ...open, collapsed: true };
        }),
      })),
    movePanel: (move: PanelMove) =>
      rearrange((layout) => ({
        tree: movePanelToDropTarget(layout.tree, move) ?? layout.tree,
        floating: withoutFloating(layout, move.panelId),
      })),
    removePanel,
    togglePanel: (panelId: PanelId) => {
      if (!availablePanelIds.includes(panelId)) return;
      if (presentPanels(state.getState().layout).has(panelId)) removePanel(panelId);
      else
        rearrange((layout) => ({
          tree: redockPanel(layout.tree, panelId, placements[panelId]),
          floating: withoutFloating(layout, panelId),
        }));
    },
    resizeSplit: (splitId: string, weights: readonly number[]) =>
      rearrange((layout) => ({
        tree: mapSplits(
          layout.tree,
          (split): SplitNode =>
            split.id === splitId ? { ...split, weights: normalizeSplitWeights(weights, split.children.length) } : split,
        ),
      })),
    /** The panel keeps its place in the tree, so that it can go back. */
    floatPanel: (panelId: PanelId) => {
      if (!panelDefinition(panelId).floatable) return;
      rearrange((layout) => {
        if (!layoutPanelIds(layout.tree).includes(panelId)) return {};
        const rect = defaultFloatingRect(panelId, Object.keys(layout.floating).length);
        return { floating: withInFront(layout, panelId, rect) };
      });
    },
    dockPanel: (panelId: PanelId, stackId?: string) => rearrange((layout) => dockedAgain(layout, panelId, stackId)),
    /** For a panel whose window is not there. The operator has arranged nothing, so nothing is kept. */
    showDocked: (panelId: PanelId) => {
      const { layout } = state.getState();
      patch(state, { layout: { ...layout, ...dockedAgain(layout, panelId) } });
    },
    updateFloatingRect: (panelId: PanelId, rect: FloatingRect) =>
      rearrange((layout) => ({ floating: withInFront(layout, panelId, rect) })),
    raisePanel: (panelId: PanelId) => {
      const { floating } = state.getState().layout;
      const rect = floating[panelId];
      if (rect && Object.keys(floating).at(-1) !== panelId)
        adjust((layout) => ({ ...layout, floating: withInFront(layout, panelId, rect) }));
    },

    applyPreset,
    reset: () => applyPreset(builtInWorkspaceLayout('balanced')),
    restoreLayout: (layout: WorkspaceLayout, activePresetId: string | null) =>
      show({ layout: cloneWorkspaceLayout(layout), activePresetId }),
    beginCustomize: () => patch(state, { customizing: true }),
    finishCustomize: () => patch(state, { customizing: false }),
    saveUserPreset: (given: string) => {
      const name = given.trim().slice(0, 80);
      if (isAnonymous || !name) return;
      const time = nextDate();
      const preset = normalizeWorkspaceLayout({
        ...state.getState().layout,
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

    /** For a renewed token: what could not be exchanged with the old one is exchanged now. */
    tokenRenewed: () => sync?.synchronise(),
    dispose: () => {
      isDisposed = true;
      clearTimeout(sendTimer);
      stopFollowing?.();
      sync?.dispose();
    },
  };
};
export type WorkspaceLayoutService = ReturnType<typeof createWorkspaceLayout>;
