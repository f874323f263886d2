import { layoutStackRects } from '../layout/layoutGeometry';
import type { DockNode } from '../layout/layoutModel';
import { isRequiredPanel, type PanelId } from '../layout/panels';
import type { DockPanels } from './dockPanels';
import { pruneLayoutTree } from './drawnTree';

type Props = {
  tree: DockNode;
  /** Only these panels are drawn, as in the dock. */
  panels: DockPanels;
  hasLabels?: boolean;
  highlight?: PanelId;
};

const percent = (fraction: number): string => `${fraction * 100}%`;

/** A small picture of a layout, hidden from screen readers because the text beside it says the same. */
export const WorkspaceMiniMap = ({ tree, panels, hasLabels = false, highlight }: Props) => (
  <div className="minimap" aria-hidden="true">
    {layoutStackRects(pruneLayoutTree(tree, (id) => id in panels) ?? tree).map(({ stack, x, y, width, height }) => (
      <div
        key={stack.id}
        className="minimap__stack"
        data-lit={(highlight && stack.panels.includes(highlight)) || undefined}
        data-stage={stack.panels.some(isRequiredPanel) || undefined}
        style={{ left: percent(x), top: percent(y), width: percent(width), height: percent(height) }}
      >
        {hasLabels && <span>{stack.panels.map((id) => panels[id]?.title).join(' · ')}</span>}
      </div>
    ))}
  </div>
);
