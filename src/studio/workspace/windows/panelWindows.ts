import type { StudioWindowDescriptor } from '../../../../bridge/app/studioWindows';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { createArea, watch } from '../../runtime';
import type { WorkspaceLayout } from '../layout/layoutModel';
import { PANEL_IDS, type PanelId } from '../layout/panels';
import type { DetachableSurface } from '../layout/surfaces';
import type { WorkspaceLayoutService } from '../layout/workspaceLayout';
import type { StudioWindows } from './studioWindows';

/** In which kind of window each panel is shown. */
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

/** Where windows stay as they are put. A browser forgets them, so there panels float over the dock. */
export const floatsInWindows = (): boolean => readStudioCapabilities().programMonitorDisplayChoice;

type Window = Pick<StudioWindowDescriptor, 'surface' | 'instanceKey'>;

/** A panel's window carries the panel's name; one that was opened from the list of surfaces shows the same. */
const windowsOf = <Known extends Window>(panelId: PanelId, windows: readonly Known[]): Known[] => {
  const same = windows.filter(({ surface }) => surface === panelWindowSurfaces[panelId]);
  const own = same.filter(({ instanceKey }) => instanceKey === panelId);
  return own.length > 0 ? own : same.filter(({ instanceKey }) => instanceKey === 'default');
};

/** The panel that a closing window gives back to the dock. */
export const panelOfWindow = ({ surface, instanceKey }: Window): PanelId | undefined => {
  const shown = PANEL_IDS.filter((id) => panelWindowSurfaces[id] === surface);
  return shown.find((id) => id === instanceKey) ?? shown[0];
};

type Given = {
  windows: Pick<StudioWindows, 'open' | 'registry' | 'isStarted'>;
  layout: WorkspaceLayoutService;
  host: VarNeloBridge['windows'];
};

/** Panels that float live in windows of their own. The layout only knows that they are away. */
export const createPanelWindows = ({ windows, layout, host }: Given) => {
  const openWindowsOf = (panelId: PanelId) => windowsOf(panelId, windows.registry.getState().windows);
  const floatingIn = ({ floating }: WorkspaceLayout) => (floatsInWindows() ? (Object.keys(floating) as PanelId[]) : []);
  const popOut = (panelId: PanelId) => windows.open(panelWindowSurfaces[panelId], undefined, { instanceKey: panelId });

  /** A panel whose window has gone, or was never there, as in the layout of another computer, is in the dock. */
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
      // Docked, hidden, or part of another layout now: its window goes. When only a display has come or gone, somebody
      // may be working in it.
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
    /** For the button of a window that leads back: its panel is docked, and the main window comes forward. */
    returnToStudio: async (windowId: string) => {
      const window = windows.registry.getState().windows.find((known) => known.windowId === windowId);
      const panelId = window && panelOfWindow(window);
      if (panelId && floatingIn(layout.state.getState().layout).includes(panelId)) layout.dockPanel(panelId);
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
