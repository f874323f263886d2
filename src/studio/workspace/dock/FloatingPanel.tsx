/*
 * Draws a panel that floats above the dock and can be moved by pointer or arrow keys, folded,
 * docked again or opened in a window. Its position is kept as fractions of the parent element, so
 * pixel distances are converted before they reach the layout. A drag runs through start, move and
 * end, which share one ref and write to the element's style, and only a finished drag updates the
 * layout. The content itself is not rendered here: PanelPlace marks where it appears.
 */
import { AppWindow, ChevronDown, ChevronUp, PanelBottomClose, Plus } from 'lucide-react';
import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { Icon, IconButton } from '../../../ui';
import { clamp } from '../../composition';
import type { FloatingRect } from '../layout/layoutModel';
import type { PanelId } from '../layout/panels';
import { useDock } from './dockContext';
import { PanelPlace } from './PanelPlace';

/**
 * Pixels for each key press. In a parent 1600 px wide, 16 px change x by 0.01.
 */
const KEY_STEPS: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-16, 0],
  ArrowRight: [16, 0],
  ArrowUp: [0, -16],
  ArrowDown: [0, 16],
};

/**
 * The pointer's position at the start. The field moved stays empty until the first pointer move,
 * so a plain click changes no layout.
 */
type Drag = { clientX: number; clientY: number; moved?: FloatingRect };
type Props = {
  panelId: PanelId;
  rect: FloatingRect;
  /** The panel with the highest number is in front. */
  order: number;
};

const percent = (fraction: number): string => `${fraction * 100}%`;

export const FloatingPanel = ({ panelId, rect, order }: Props) => {
  const { panels, actions } = useDock();
  const [isFolded, setFolded] = useState(false);
  const element = useRef<HTMLElement>(null);
  const name = useRef<HTMLButtonElement>(null);
  const drag = useRef<Drag>(undefined);

  // Reads the latest actions and panelId on each call, so the listeners below can be added once
  // and still never use old values.
  const raise = useEffectEvent(() => actions.raisePanel?.(panelId));
  useEffect(() => {
    // React does not report these events here, since the content is rendered elsewhere.
    const used = new AbortController();
    // The capture phase lets the panel come to the front even if something inside it stops the
    // event. Focusin covers keyboard users.
    for (const type of ['pointerdown', 'focusin'])
      element.current?.addEventListener(type, () => raise(), { capture: true, signal: used.signal });
    return () => used.abort();
  }, []);

  const panel = panels[panelId];
  // Must stay below the hooks, since React needs the same hooks in the same order on each render.
  if (!panel) return null;
  const { title, icon, addAction } = panel;
  const { popoutPanel, dockPanel, updateFloatingRect } = actions;

  const place = ({ x, y }: FloatingRect) => {
    if (!element.current) return;
    element.current.style.left = percent(x);
    element.current.style.top = percent(y);
  };
  // Adds a pixel distance to the rect from the layout, not to the last drawn place, and keeps the
  // whole panel inside its parent. With x 0.5, width 0.3 and a parent of 1000 px, 100 px to the
  // right give 0.6, while 300 px stop at 0.7.
  const movedBy = (x: number, y: number): FloatingRect => {
    const { clientWidth = 1, clientHeight = 1 } = element.current?.parentElement ?? {};
    return {
      ...rect,
      x: clamp(rect.x + x / Math.max(1, clientWidth), 0, 1 - rect.width),
      y: clamp(rect.y + y / Math.max(1, clientHeight), 0, 1 - rect.height),
    };
  };

  const start = (event: PointerEvent<HTMLElement>) => {
    // A press on the other buttons of the bar must stay a click. The name button is the exception,
    // because it is part of the grip.
    const button = event.target instanceof Element && event.target.closest('button');
    if (!updateFloatingRect || event.button !== 0 || (button && button !== name.current)) return;
    // Otherwise the browser drags whatever lies below once the panel has moved away.
    event.preventDefault();
    // After a press on the bar, the arrow keys can move the panel at once.
    name.current?.focus();
    drag.current = { clientX: event.clientX, clientY: event.clientY };
    // Keeps move and up events coming to the bar when the pointer gets ahead of the panel.
    event.currentTarget.setPointerCapture(event.pointerId);
  };
  // While dragging, only the element moves. The layout changes at the end.
  const move = (event: PointerEvent) => {
    const { current } = drag;
    if (!current) return;
    current.moved = movedBy(event.clientX - current.clientX, event.clientY - current.clientY);
    place(current.moved);
  };
  const end = (isDone: boolean) => {
    // Read before the ref is cleared. A cancelled drag has to put the old place back by hand,
    // since the styles were changed without React.
    const moved = drag.current?.moved;
    drag.current = undefined;
    if (!moved) return;
    if (isDone) updateFloatingRect?.(panelId, moved);
    else place(rect);
  };
  const step = (event: KeyboardEvent) => {
    const by = KEY_STEPS[event.key];
    // Combinations with Ctrl, Alt or Meta are left to the browser and other shortcuts.
    if (!by || event.ctrlKey || event.altKey || event.metaKey) return;
    event.preventDefault();
    updateFloatingRect?.(panelId, movedBy(...by));
  };

  // Folding only changes the drawn height. The rect keeps its own, so the panel unfolds to the
  // same size, and the limits for moving still count the full height.
  return (
    <section
      ref={element}
      className="panel panel--float dock__floating"
      aria-label={title}
      data-workspace-panel-id={panelId}
      style={
        {
          '--order': order,
          left: percent(rect.x),
          top: percent(rect.y),
          width: percent(rect.width),
          height: isFolded ? 'auto' : percent(rect.height),
        } as CSSProperties
      }
    >
      <div
        className="panel__bar dock__bar dock__grip"
        onPointerDown={start}
        onPointerMove={move}
        onPointerUp={() => end(true)}
        onPointerCancel={() => end(false)}
      >
        <button
          ref={name}
          type="button"
          className="tab dock__name"
          aria-label={`Move ${title}`}
          aria-keyshortcuts="ArrowLeft ArrowRight ArrowUp ArrowDown"
          data-workspace-tab={panelId}
          onKeyDown={step}
        >
          <Icon of={icon} />
          {title}
        </button>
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
