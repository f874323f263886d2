/*
 * Draws one stack: its bar, the place for the selected panel and, during a drag, the drop target.
 * The dragged tab is in a store that all stacks of the dock share, so each one decides for itself
 * whether it accepts the tab. While the pointer moves, `follow` keeps the zone for the preview up
 * to date; `drop` works it out once more and reports the move. The order of the tabs changes only
 * when a new layout arrives.
 */
import { type DragEvent, useId, useRef, useState } from 'react';
import { Chip, classes } from '../../../ui';
import { useStore } from '../../runtime';
import { dropEdgeAt } from '../layout/layoutGeometry';
import type { DropEdge } from '../layout/layoutTree';
import { isRequiredPanel, type PanelId } from '../layout/panels';
import { type DraggedTab, useDock } from './dockContext';
import type { DrawnStack } from './drawnTree';
import { PanelPlace } from './PanelPlace';
import { ReservedPlace } from './ReservedPlace';
import { StackActions } from './StackActions';
import { StackTabs } from './StackTabs';

const DROP_LABELS: Record<DropEdge, string> = {
  left: 'Place on the left',
  right: 'Place on the right',
  top: 'Place above',
  bottom: 'Place below',
  center: 'Add as a tab',
};

/** The place where the dragged tab would go. It is only valid for this drag. */
type Zone = { edge: DropEdge; beforePanelId?: PanelId; tab: DraggedTab | undefined };

/**
 * The pointer may be over an icon or text within the tab, so the search goes outwards from the
 * target. Between the tabs and over the content the result is undefined.
 */
const tabUnder = (event: DragEvent): PanelId | undefined =>
  event.target instanceof Element
    ? (event.target.closest<HTMLElement>('[data-workspace-tab]')?.dataset.workspaceTab as PanelId | undefined)
    : undefined;

export const WorkspaceStack = ({ stack, foldsDown }: { stack: DrawnStack; foldsDown: boolean }) => {
  const { panels, actions, customizing, dragged } = useDock();
  const tab = useStore(dragged, (held) => held);
  const bar = useRef<HTMLDivElement>(null);
  const [zone, setZone] = useState<Zone>();
  const tabsId = useId();
  const { id: stackId, shown, isFloating } = stack;
  const panel = panels[shown];
  // Must stay below the hooks, because React needs the same hooks in each render, with or without
  // a panel.
  if (!panel) return null;

  const isRequired = isRequiredPanel(shown);
  const isMoving = tab?.panelId === shown;
  const isMinimized = stack.isMinimized && actions.toggleCollapsed !== undefined;
  // A stack's only panel cannot be dropped next to itself.
  const accepts = tab !== undefined && !(stack.panels.length === 1 && stack.panels[0] === tab.panelId);
  // A drag that is cancelled can leave its zone behind. The zone remembers its tab object, so it
  // does not show up in the next drag, and nothing has to reset it.
  const shownZone = accepts && zone?.tab === tab ? zone : undefined;

  const zoneAt = (event: DragEvent<HTMLElement>): Zone => {
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
    // The position is relative to the whole stack. The height of the bar is measured each time,
    // since it can change with its contents.
    const edge = dropEdgeAt(event.clientX - left, event.clientY - top, width, height, bar.current?.offsetHeight);
    const beforePanelId = tabUnder(event);
    // Another tab under the pointer wins over the edge: the dragged one goes before it. The
    // dragged tab itself does not count, as nothing can go before itself.
    return beforePanelId && beforePanelId !== tab?.panelId ? { edge: 'center', beforePanelId, tab } : { edge, tab };
  };
  const follow = (event: DragEvent<HTMLElement>) => {
    // Without preventDefault the browser refuses the drop, which is what a stack that does not
    // accept the tab needs.
    if (!accepts) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    const next = zoneAt(event);
    const isSame = (held?: Zone) =>
      held?.tab === tab && held?.edge === next.edge && held.beforePanelId === next.beforePanelId;
    // The browser repeats this event even while the pointer rests. Keeping the old object while
    // nothing has changed avoids a render each time.
    setZone((held) => (isSame(held) ? held : next));
  };
  const leave = (event: DragEvent<HTMLElement>) => {
    const { relatedTarget } = event;
    // The event also bubbles up when the pointer passes from one child to another. The zone is
    // cleared only if the pointer enters something outside the stack, or if the new target is
    // unknown.
    if (!(relatedTarget instanceof Node && event.currentTarget.contains(relatedTarget))) setZone(undefined);
  };
  const drop = (event: DragEvent<HTMLElement>) => {
    if (!tab || !accepts) return;
    event.preventDefault();
    // Measured from the drop itself, so the result does not depend on whether the last zone has
    // been rendered yet.
    const { edge, beforePanelId } = zoneAt(event);
    setZone(undefined);
    // Comes before the early return below, so that the drag ends in all stacks even if no move is
    // reported.
    dragged.update(() => undefined);
    const isLastAlready = stack.panels.at(-1) === tab.panelId || tabUnder(event) === tab.panelId;
    // In a stack of sources and scenes, scenes dropped in the center is last already, and nothing
    // is reported. Sources dropped there is reported, unless it lands on its own tab.
    if (edge === 'center' && !beforePanelId && stackId === tab.fromStackId && isLastAlready) return;
    actions.movePanel({ ...tab, toStackId: stackId, edge, ...(beforePanelId && { beforePanelId }) });
  };

  // The order matters: a floating panel stays "detached" during a drag, and the stack that shows
  // the dragged panel is "dragging" rather than a target.
  const state = () => {
    if (isFloating) return 'detached';
    if (isMoving) return 'dragging';
    if (tab) return 'drop-target';
    return isRequired ? 'required' : 'default';
  };

  return (
    <section
      className="panel dock__stack"
      aria-label={panel.title}
      data-workspace-stack-id={stackId}
      data-workspace-panel-state={state()}
      onDragOver={follow}
      onDragLeave={leave}
      onDrop={drop}
    >
      <div ref={bar} className={classes('panel__bar dock__bar', isRequired && 'bus__bar')}>
        <StackTabs stack={stack} id={tabsId} isMinimized={isMinimized} dropBefore={shownZone?.beforePanelId} />
        <div className="dock__toolbar">{!isMinimized && !isFloating && panel.toolbar}</div>
        {isFloating && <Chip>Window</Chip>}
        {!isFloating && isMoving && <Chip>Moving</Chip>}
        {!isFloating && !tab && customizing && isRequired && (
          <span
            className="dock__always"
            title="Preview and Vero are always part of the workspace: they can be moved, not closed."
          >
            <Chip>Always shown</Chip>
          </span>
        )}
        <StackActions stack={stack} panel={panel} isMinimized={isMinimized} foldsDown={foldsDown} />
      </div>
      {isFloating && <ReservedPlace panel={panel} />}
      {!isFloating && !isMinimized && <PanelPlace key={shown} panelId={shown} labelledBy={`${tabsId}-${shown}`} />}
      {accepts && (
        // Covers the content, which may handle dragged things itself.
        <div className="dock__target" data-edge={shownZone?.edge}>
          {shownZone && (
            <span className="dock__zone">
              <Chip tally="next" isLit>
                {DROP_LABELS[shownZone.edge]}
              </Chip>
            </span>
          )}
        </div>
      )}
    </section>
  );
};
