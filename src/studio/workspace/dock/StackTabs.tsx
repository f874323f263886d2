/*
 * Draws the tabs of a stack and turns clicks, drags and keys into layout actions. A click chooses
 * a panel. A drag only records in the shared dragged state which panel left which stack, and
 * clears that when it ends. Ctrl+Shift with an arrow moves the shown panel through the layout
 * without a pointer, and other keys go to the shared focus helper.
 */
import { Lock } from 'lucide-react';
import type { DragEvent, KeyboardEvent } from 'react';
import { Icon } from '../../../ui';
import { moveFocusByKey } from '../../../ui/page/rovingFocus';
import type { SplitEdge } from '../layout/layoutTree';
import { isRequiredPanel, type PanelId } from '../layout/panels';
import { useDock } from './dockContext';
import type { DrawnStack } from './drawnTree';
import { stackBeside } from './neighbours';

type Props = { stack: DrawnStack; id: string; isMinimized: boolean; dropBefore?: PanelId };

const ARROW_EDGES: Record<string, SplitEdge> = {
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'top',
  ArrowDown: 'bottom',
};

export const StackTabs = ({ stack, id, isMinimized, dropBefore }: Props) => {
  const { panels, actions, dragged } = useDock();

  // Choosing a tab of a minimized stack also opens it, even if that tab is already the shown one.
  // In an open stack, a click on the shown tab does nothing.
  const choose = (panelId: PanelId) => {
    if (panelId !== stack.shown) actions.setActivePanel(stack.id, panelId);
    if (isMinimized) actions.toggleCollapsed?.(stack.id);
  };
  const startDrag = (event: DragEvent, panelId: PanelId) => {
    event.dataTransfer.setData('text/plain', panelId);
    event.dataTransfer.effectAllowed = 'move';
    // Browsers withhold the transferred data until the drop, but this state can be read while the
    // drag is still going on.
    dragged.update(() => ({ panelId, fromStackId: stack.id }));
  };
  /** Moves a panel step by step: first out of its stack to one side, then into the next stack on that side. */
  const walk = (tab: HTMLElement, edge: SplitEdge) => {
    const fromStackId = stack.id;
    const panelId = stack.shown;
    // With panels A and B in the stack and A shown, ArrowRight first splits A off to the right.
    // Now alone, A joins the stack to its right on the next press.
    const beside = stack.panels.length > 1 ? undefined : stackBeside(tab, edge);
    // A lone panel with no neighbour on that side has nowhere to go.
    if (stack.panels.length === 1 && !beside) return;
    const place = beside ? { toStackId: beside } : { toStackId: fromStackId, edge };
    actions.movePanel({ panelId, fromStackId, ...place });
  };
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const edge = event.ctrlKey && event.shiftKey ? ARROW_EDGES[event.key] : undefined;
    if (!edge) {
      // The click chooses the tab that the helper returns, so focus and shown panel stay together.
      moveFocusByKey(event, '[role="tab"]')?.click();
      return;
    }
    event.preventDefault();
    // The handler sits on the tab list, so this is the list and not the focused tab.
    walk(event.currentTarget, edge);
  };

  return (
    <div className="tabs" role="tablist" aria-label="Panels" onKeyDown={pressKey}>
      {stack.panels.map((panelId) => {
        const panel = panels[panelId];
        if (!panel) return null;
        // Only the shown tab can be reached with the Tab key. The others have -1 and get the focus
        // by script or pointer.
        const isShown = panelId === stack.shown;
        return (
          <button
            key={panelId}
            id={`${id}-${panelId}`}
            type="button"
            className="tab dock__tab"
            role="tab"
            aria-selected={isShown}
            aria-keyshortcuts="Control+Shift+ArrowLeft Control+Shift+ArrowRight Control+Shift+ArrowUp Control+Shift+ArrowDown"
            tabIndex={isShown ? 0 : -1}
            draggable
            data-workspace-tab={panelId}
            data-drop-before={dropBefore === panelId || undefined}
            onClick={() => choose(panelId)}
            onDragStart={(event) => startDrag(event, panelId)}
            onDragEnd={() => dragged.update(() => undefined)}
          >
            {!panel.tab && <Icon of={panel.icon} />}
            {panel.tab ?? panel.shortTitle ?? panel.title}
            {isRequiredPanel(panelId) && (
              <span className="dock__required" title="Required panel">
                <Icon of={Lock} />
              </span>
            )}
          </button>
        );
      })}
    </div>
  );
};
