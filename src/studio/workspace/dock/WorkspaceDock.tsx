/*
 * Prunes the stored layout to the panels that can be drawn, and then draws it in two parts.
 * WorkspaceNode and FloatingPanel draw the frames, while PanelContents gets the contents from one
 * flat list, so that a panel can change its frame without being rendered anew. Both parts share
 * the same hosts. A change leaves through `actions` and takes effect when a new `layout` comes in
 * as a prop.
 */
import './dock.css';
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { createStore } from '../../runtime';
import type { WorkspaceLayout } from '../layout/layoutModel';
import { PANEL_IDS, type PanelId } from '../layout/panels';
import {
  type DockActions,
  type DockContext,
  DockContextProvider,
  type DraggedTab,
  type FloatingMode,
} from './dockContext';
import type { DockPanels } from './dockPanels';
import { drawLayoutTree, drawnStacks, redistributeSplitWeights } from './drawnTree';
import { FloatingPanel } from './FloatingPanel';
import { PanelContents } from './PanelContents';
import { createPanelHosts } from './panelHosts';
import { useFocusWithPanel } from './useFocusWithPanel';
import { WorkspaceNode } from './WorkspaceNode';

type Props = {
  layout: WorkspaceLayout;
  panels: DockPanels;
  actions: DockActions;
  customizing?: boolean;
  floatingMode?: FloatingMode;
};

/** Draws a layout and reports each change that the operator makes. It stores no layout itself. */
export const WorkspaceDock = ({ layout, panels, actions, customizing = false, floatingMode = 'internal' }: Props) => {
  const root = useRef<HTMLDivElement>(null);
  // Created once for each mounted dock. New hosts on a later render would be new elements, and the
  // contents would lose their state.
  const [hosts] = useState(createPanelHosts);
  const [dragged] = useState(() => createStore<DraggedTab | undefined>(undefined));
  // Appended by hand, next to the children that React manages. A host can only be moved without
  // restarting its content if it is connected, so the waiting element has to be in the document.
  useLayoutEffect(() => root.current?.append(hosts.waiting), [hosts]);
  useFocusWithPanel();

  const available = useMemo(() => new Set(PANEL_IDS.filter((id) => panels[id] && id !== 'output')), [panels]);
  const drawn = useMemo(() => drawLayoutTree(layout, available), [layout, available]);
  const floating = PANEL_IDS.filter((id) => available.has(id) && layout.floating[id]);
  const stacks = drawn ? drawnStacks(drawn) : [];
  const docked = stacks.filter(({ isFloating, isMinimized }) => !isFloating && !isMinimized).map(({ shown }) => shown);
  const inside = floatingMode === 'internal' ? floating : [];
  // With one stack of preview and audio that shows preview, and a minimized stack of chat, all
  // three are present, but only preview is visible.
  const present = useSameList([...stacks.flatMap((stack) => stack.panels), ...inside]);
  const shown = useSameList([...docked, ...inside]);
  const visible = useMemo(() => new Set(shown), [shown]);

  const dock = useMemo<DockContext>(
    () => ({
      panels,
      actions,
      customizing,
      floatingMode,
      dragged,
      hosts,
      // The handles only know the drawn children. Their weights are spread over the stored split
      // here, which is why the context has to change with `layout.tree`: an older tree would bring
      // back older weights.
      resizeDrawnSplit: (splitId, weights, childIds) =>
        actions.resizeSplit(splitId, redistributeSplitWeights(layout.tree, splitId, weights, childIds)),
    }),
    [panels, actions, customizing, floatingMode, dragged, hosts, layout.tree],
  );

  return (
    <DockContextProvider value={dock}>
      <div
        ref={root}
        className="dock"
        data-workspace-layout-id={layout.id}
        data-workspace-layout-origin={layout.origin}
      >
        {drawn ? (
          <WorkspaceNode node={drawn} />
        ) : (
          <p className="empty note" role="status">
            No workspace panels are available.
          </p>
        )}
        {inside.map((panelId) => {
          const rect = layout.floating[panelId];
          // The elements are rendered in the order of PANEL_IDS, and `order` is the position of
          // the key in the layout. Another order of the keys thus changes a prop, but moves no
          // element.
          const order = Object.keys(layout.floating).indexOf(panelId);
          return rect && <FloatingPanel key={panelId} panelId={panelId} rect={rect} order={order} />;
        })}
      </div>
      <PanelContents panels={panels} present={present} visible={visible} hosts={hosts} />
    </DockContextProvider>
  );
};

/** Returns the same array while it has the same panels, so that their contents are not rendered again. */
const useSameList = (panelIds: readonly PanelId[]): readonly PanelId[] => {
  // The key ignores order and duplicates: "chat, audio" and "audio, chat, audio" give the same
  // key, and so the same array.
  const key = PANEL_IDS.filter((id) => panelIds.includes(id)).join();
  return useMemo(() => PANEL_IDS.filter((id) => key.split(',').includes(id)), [key]);
};
