import { Lock } from 'lucide-react';
import type { DragEvent } from 'react';
import { Icon } from '../../../ui';
import { moveFocusByKey } from '../../../ui/rovingFocus';
import { isRequiredPanel, type PanelId } from '../layout/panels';
import { useDock } from './dockContext';
import type { DrawnStack } from './drawnTree';

type Props = { stack: DrawnStack; id: string; isMinimized: boolean; dropBefore?: PanelId };

export const StackTabs = ({ stack, id, isMinimized, dropBefore }: Props) => {
  const { panels, actions, dragged } = useDock();

  const choose = (panelId: PanelId) => {
    if (panelId !== stack.shown) actions.setActivePanel(stack.id, panelId);
    if (isMinimized) actions.toggleCollapsed?.(stack.id);
  };
  const startDrag = (event: DragEvent, panelId: PanelId) => {
    event.dataTransfer.setData('text/plain', panelId);
    event.dataTransfer.effectAllowed = 'move';
    dragged.update(() => ({ panelId, fromStackId: stack.id }));
  };

  return (
    <div
      className="tabs"
      role="tablist"
      aria-label="Panels"
      onKeyDown={(event) => moveFocusByKey(event, '[role="tab"]')?.click()}
    >
      {stack.panels.map((panelId) => {
        const panel = panels[panelId];
        if (!panel) return null;
        const isShown = panelId === stack.shown;
        return (
          <button
            key={panelId}
            id={`${id}-${panelId}`}
            type="button"
            className="tab dock__tab"
            role="tab"
            aria-selected={isShown}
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
