import { classes } from '../../../ui';
import { layoutStackRects } from '../layout/layoutGeometry';
import type { DockNode } from '../layout/layoutModel';
import { isRequiredPanel, type PanelId } from '../layout/panels';

type Props = {
  tree: DockNode;
  titles: Partial<Record<PanelId, string>>;
  highlight?: PanelId;
  labels?: boolean;
  className?: string;
};

const percent = (fraction: number): string => `${fraction * 100}%`;

/** A small picture of a layout. It says nothing that is not written beside it. */
export const WorkspaceMiniMap = ({ tree, titles, highlight, labels = false, className }: Props) => (
  <div className={classes('minimap', className)} aria-hidden="true">
    {layoutStackRects(tree).map(({ stack, x, y, width, height }) => (
      <div
        key={stack.id}
        className="minimap__stack"
        data-lit={(highlight && stack.panels.includes(highlight)) || undefined}
        data-stage={stack.panels.some(isRequiredPanel) || undefined}
        style={{ left: percent(x), top: percent(y), width: percent(width), height: percent(height) }}
      >
        {labels && <span>{stack.panels.map((panel) => titles[panel] ?? panel).join(' · ')}</span>}
      </div>
    ))}
  </div>
);
