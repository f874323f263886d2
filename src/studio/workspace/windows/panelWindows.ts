import type { StudioWindowDescriptor } from '../../../../bridge/app/studioWindows';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { createArea, watch } from '../../runtime';
import type { WorkspaceLayout } from '../layout/layoutModel';
import { PANEL_IDS, type PanelId } from '../layout/panels';
import type { DetachableSurface } from '../layout/surfaces';
import type { WorkspaceLayoutService } from '../layout/workspaceLayout';
import type { StudioWindows } from './studioWindows';

/** The kind of window that shows each panel. */
export const panelWindowSurfaces: Record<PanelId, DetachableSurface> = {
  sources: 'sources',
  scenes: 'scenes',
  preview: 'preview',
  program: 'program',
  audio: 'audio-mixer',
  output: 'output',
  destinations: 'vero-destinations',
  'vero-controls': 'vero-controls',
  'stream-health': 'stream-health',
  chat: 'community-chat',
  audience: 'statistics',
  'guest-room': 'guest-room',
};

/**
 * Whether floating panels get windows of their own. Browsers forget the places of windows, so panels float over the
 * dock there.
 */
export const floatsInWindows = (): boolean => readStudioCapabilities().programMonitorDisplayChoice;

type Window = Pick<StudioWindowDescriptor, 'surface' | 'instanceKey'>;

/** Finds the windows of a panel. Windows that were opened from "Monitors & windows" count, too. */
const windowsOf = <Known extends Window>(panelId: PanelId, windows: readonly Known[]): Known[] => {
  const same = windows.filter(({ surface }) => surface === panelWindowSurfaces[panelId]);
  const own = same.filter(({ instanceKey }) => instanceKey === panelId);
  return own.length > 0 ? own : same.filter(({ instanceKey }) => instanceKey === 'default');
};

/** The panel that returns to the dock when its window closes. */
export const panelOfWindow = ({ surface, instanceKey }: Window): PanelId | undefined => {
  const shown = PANEL_IDS.filter((id) => panelWindowSurfaces[id] === surface);
  return shown.find((id) => id === instanceKey) ?? shown[0];
};

type Given = {
  windows: Pick<StudioWindows, 'open' | 'registry' | 'isStarted'>;
  layout: WorkspaceLayoutService;
  host: VarNeloBridge['windows'];
};

/** Connects floating panels with their windows. The layout only stores that they float. */
export const createPanelWindows = ({ windows, layout, host }: Given) => {
  const openWindowsOf = (panelId: PanelId) => windowsOf(panelId, windows.registry.getState().windows);
  const floatingIn = ({ floating }: WorkspaceLayout) => (floatsInWindows() ? (Object.keys(floating) as PanelId[]) : []);
  const popOut = (panelId: PanelId) => windows.open(panelWindowSurfaces[panelId], undefined, { instanceKey: panelId });

  /** The windows of a layout open before it is shown, because a floating panel without one is docked. */
  const openWindowsFor = async (wanted: WorkspaceLayout) => {
    for (const panelId of floatingIn(wanted)) if (openWindowsOf(panelId).length === 0) await popOut(panelId);
  };

  /** Docks floating panels that have no window, as in a layout from another computer. */
  const dockLeftPanels = () => {
    if (!windows.isStarted()) return;
    for (const panelId of floatingIn(layout.state.getState().layout))
      if (openWindowsOf(panelId).length === 0) layout.showDocked(panelId);
  };
  const stopWatchingWindows = windows.registry.subscribe(dockLeftPanels);
  const stopWatchingLayout = watch(
    layout.state,
    (state) => state,
    (now, before) => {
      if (now.layout === before.layout) return;
      // Closes the windows of panels that no longer float. They stay if only the displays have changed, since somebody
      // may be working in them.
      const left = now.displays === before.displays ? floatingIn(before.layout) : [];
      for (const panelId of left.filter((id) => !now.layout.floating[id]))
        for (const { windowId } of openWindowsOf(panelId)) host?.close?.(windowId);
      dockLeftPanels();
    },
  );

  return {
    popoutPanel: popOut,
    floatPanel: async (panelId: PanelId) => {
      if ((await popOut(panelId)) && floatsInWindows()) layout.floatPanel(panelId);
    },
    applyPreset: async (preset: WorkspaceLayout) => {
      await openWindowsFor(preset);
      layout.applyPreset(preset);
    },
    restoreLayout: async (before: WorkspaceLayout, activePresetId: string | null) => {
      await openWindowsFor(before);
      layout.restoreLayout(before, activePresetId);
    },
    /** Docks the window's panel, which the layout may hide, closes the window and shows the main one. */
    returnToStudio: async (windowId: string) => {
      const window = windows.registry.getState().windows.find((known) => known.windowId === windowId);
      const panelId = window && panelOfWindow(window);
      if (panelId && layout.availablePanelIds.includes(panelId)) layout.dockPanel(panelId);
      await host?.focusOwner?.();
      await host?.close?.(windowId);
    },
    dispose: () => {
      stopWatchingWindows();
      stopWatchingLayout();
    },
  };
};
export type PanelWindows = ReturnType<typeof createPanelWindows>;
export const usePanelWindows = createArea<PanelWindows>('panelWindows');
