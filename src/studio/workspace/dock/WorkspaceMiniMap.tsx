import { layoutStackRects } from '../layout/layoutGeometry';
import type { DockNode } from '../layout/layoutModel';
import { isRequiredPanel, type PanelId } from '../layout/panels';
import type { DockPanels } from './dockPanels';

type Props = {
  tree: DockNode;
  /** Whose titles are written into the map; without them it is only shapes. */
  panels?: DockPanels;
  highlight?: PanelId;
};

const percent = (fraction: number): string => `${fraction * 100}%`;

/** A small picture of a layout. It says nothing that is not written beside it. */
export const WorkspaceMiniMap = ({ tree, panels, highlight }: Props) => (
  <div className="minimap" aria-hidden="true">
    {layoutStackRects(tree).map(({ stack, x, y, width, height }) => (
      <div
        key={stack.id}
        className="minimap__stack"
        data-lit={(highlight && stack.panels.includes(highlight)) || undefined}
        data-stage={stack.panels.some(isRequiredPanel) || undefined}
        style={{ left: percent(x), top: percent(y), width: percent(width), height: percent(height) }}
      >
        {panels && <span>{stack.panels.flatMap((id) => panels[id]?.title ?? []).join(' · ')}</span>}
      </div>
    ))}
  </div>
);
