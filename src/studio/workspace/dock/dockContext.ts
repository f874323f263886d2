import { createContext, useContext } from 'react';
import type { Store } from '../../runtime';
import type { FloatingRect } from '../layout/layoutModel';
import type { PanelMove } from '../layout/layoutTree';
import type { PanelId } from '../layout/panels';
import type { DockPanels } from './dockPanels';
import type { PanelHosts } from './panelHosts';

/** The operator's actions in the dock. Those that are missing are not offered. */
export type DockActions = {
  setActivePanel: (stackId: string, panelId: PanelId) => void;
  movePanel: (move: PanelMove & { fromStackId: string }) => void;
  removePanel: (panelId: PanelId) => void;
  resizeSplit: (splitId: string, weights: number[]) => void;
  toggleCollapsed?: (stackId: string) => void;
  popoutPanel?: (panelId: PanelId) => void;
  floatPanel?: (panelId: PanelId) => void;
  dockPanel?: (panelId: PanelId) => void;
  updateFloatingRect?: (panelId: PanelId, rect: FloatingRect) => void;
  raisePanel?: (panelId: PanelId) => void;
};

/** "internal": floating panels are above the dock. "external": they have windows of their own. */
export type FloatingMode = 'internal' | 'external';

/** The tab that is being dragged. */
export type DraggedTab = { panelId: PanelId; fromStackId: string };

export type DockContext = {
  panels: DockPanels;
  actions: DockActions;
  customizing: boolean;
  floatingMode: FloatingMode;
  dragged: Store<DraggedTab | undefined>;
  hosts: PanelHosts;
  /** Pass the ids of the drawn children, since the stored split may have more. */
  resizeDrawnSplit: (splitId: string, weights: readonly number[], childIds: readonly string[]) => void;
};

const Context = createContext<DockContext | undefined>(undefined);
export const DockContextProvider = Context.Provider;

export const useDock = (): DockContext => {
  const dock = useContext(Context);
  if (!dock) throw new Error('This can only be drawn inside a workspace dock.');
  return dock;
};
