import { AppWindow, ChevronDown, ChevronUp, PanelBottomClose, Plus } from 'lucide-react';
import { type PointerEvent, useRef, useState } from 'react';
import { Icon, IconButton } from '../../../ui';
import type { FloatingRect } from '../layout/layoutModel';
import type { PanelId } from '../layout/panels';
import { clamp } from '../layout/reading';
import { useDock } from './dockContext';
import { PanelPlace } from './PanelPlace';

type Drag = { clientX: number; clientY: number; dock: DOMRect; moved?: FloatingRect };

const percent = (fraction: number): string => `${fraction * 100}%`;

export const FloatingPanel = ({ panelId, rect }: { panelId: PanelId; rect: FloatingRect }) => {
  const { panels, actions } = useDock();
  const [isFolded, setFolded] = useState(false);
  const element = useRef<HTMLElement>(null);
  const drag = useRef<Drag>(undefined);
  const panel = panels[panelId];
  if (!panel) return null;
  const { title, icon, addAction } = panel;
  const { popoutPanel, dockPanel, updateFloatingRect } = actions;

  const place = ({ x, y }: FloatingRect) => {
    if (!element.current) return;
    element.current.style.left = percent(x);
    element.current.style.top = percent(y);
  };
  const start = (event: PointerEvent<HTMLElement>) => {
    const isOnButton = event.target instanceof Element && event.target.closest('button');
    const dock = element.current?.parentElement?.getBoundingClientRect();
    if (!updateFloatingRect || event.button !== 0 || isOnButton || !dock) return;
    drag.current = { clientX: event.clientX, clientY: event.clientY, dock };
    event.currentTarget.setPointerCapture(event.pointerId);
  };
  // The element moves at once; the layout learns where it was left.
  const move = (event: PointerEvent) => {
    const { current } = drag;
    if (!current) return;
    const { clientX, clientY, dock } = current;
    current.moved = {
      ...rect,
      x: clamp(rect.x + (event.clientX - clientX) / Math.max(1, dock.width), 0, 1 - rect.width),
      y: clamp(rect.y + (event.clientY - clientY) / Math.max(1, dock.height), 0, 1 - rect.height),
    };
    place(current.moved);
  };
  const end = (isDone: boolean) => {
    const moved = drag.current?.moved;
    drag.current = undefined;
    if (!moved) return;
    if (isDone) updateFloatingRect?.(panelId, moved);
    else place(rect);
  };

  return (
    <section
      ref={element}
      className="panel panel--float dock__floating"
      aria-label={title}
      data-workspace-panel-id={panelId}
      style={{
        left: percent(rect.x),
        top: percent(rect.y),
        width: percent(rect.width),
        height: isFolded ? 'auto' : percent(rect.height),
      }}
    >
      <div
        className="panel__bar dock__bar dock__grip"
        onPointerDown={start}
        onPointerMove={move}
        onPointerUp={() => end(true)}
        onPointerCancel={() => end(false)}
      >
        <span className="tab dock__name">
          <Icon of={icon} />
          {title}
        </span>
        <div className="dock__toolbar">{!isFolded && panel.toolbar}</div>
        <div className="dock__actions">
          {addAction && <IconButton icon={Plus} {...addAction} />}
          {popoutPanel && (
            <IconButton
              icon={AppWindow}
              label={`Open ${title} in a separate window`}
              onClick={() => popoutPanel(panelId)}
            />
          )}
          {dockPanel && (
            <IconButton
              icon={PanelBottomClose}
              label={`Return ${title} to its previous position`}
              onClick={() => dockPanel(panelId)}
            />
          )}
          <IconButton
            icon={isFolded ? ChevronDown : ChevronUp}
            label={`${isFolded ? 'Show' : 'Minimize'} ${title}`}
            onClick={() => setFolded(!isFolded)}
          />
        </div>
      </div>
      <PanelPlace panelId={panelId} hidden={isFolded} />
    </section>
  );
};
