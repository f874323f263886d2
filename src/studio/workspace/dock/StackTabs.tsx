import { Lock } from 'lucide-react';
import type { DragEvent, KeyboardEvent } from 'react';
import { isRequiredPanel, type PanelId } from '../layout/panels';
import { useDock } from './dockContext';
import type { DrawnStack } from './drawnTree';

type Props = { stack: DrawnStack; id: string; isMinimized: boolean; dropBefore?: PanelId };

const neighbourOf = (panels: readonly PanelId[], panelId: PanelId, key: string): PanelId | undefined => {
  const place = panels.indexOf(panelId);
  if (key === 'ArrowRight') return panels[(place + 1) % panels.length];
  if (key === 'ArrowLeft') return panels.at(place - 1);
  if (key === 'Home') return panels[0];
  return key === 'End' ? panels.at(-1) : undefined;
};

export const StackTabs = ({ stack, id, isMinimized, dropBefore }: Props) => {
  const { panels, actions, dragged } = useDock();

  const choose = (panelId: PanelId) => {
    if (panelId !== stack.shown) actions.setActivePanel(stack.id, panelId);
    if (isMinimized) actions.toggleCollapsed?.(stack.id);
  };
  const chooseByKey = (event: KeyboardEvent<HTMLElement>) => {
    const next = neighbourOf(stack.panels, stack.shown, event.key);
    if (!next || next === stack.shown) return;
    event.preventDefault();
    actions.setActivePanel(stack.id, next);
    document.getElementById(`${id}-${next}`)?.focus();
  };
  const startDrag = (event: DragEvent, panelId: PanelId) => {
    event.dataTransfer.setData('text/plain', panelId);
    event.dataTransfer.effectAllowed = 'move';
    dragged.update(() => ({ panelId, fromStackId: stack.id }));
  };

  return (
    <div className="tabs" role="tablist" aria-label="Panels" onKeyDown={chooseByKey}>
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
            {!panel.tab && <panel.icon className="icon dock__icon" aria-hidden="true" />}
            {panel.tab ?? panel.shortTitle ?? panel.title}
            {isRequiredPanel(panelId) && (
              <span className="dock__required" title="Required panel">
                <Lock className="icon" aria-hidden="true" />
              </span>
            )}
          </button>
        );
      })}
    </div>
  );
};
