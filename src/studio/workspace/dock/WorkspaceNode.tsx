/*
 * Draws the tree by recursion: a split draws a cell for each child and calls WorkspaceNode again,
 * and a stack ends the branch. The size of a cell comes from the stored weights, or from the
 * measured heights if the split is fitted to its monitors, and minimized children are then taken
 * out of the sum.
 */
import { Fragment, useRef } from 'react';
import { classes } from '../../../ui';
import { isStageFitSplit } from '../layout/layoutGeometry';
import { useDock } from './dockContext';
import type { DrawnNode, DrawnSplit } from './drawnTree';
import { shownShares } from './resizing';
import { SplitResizeHandle } from './SplitResizeHandle';
import { useStageFit } from './useStageFit';
import { WorkspaceStack } from './WorkspaceStack';

const isMinimized = (node: DrawnNode): boolean => node.type === 'stack' && node.isMinimized;

const WorkspaceSplit = ({ split }: { split: DrawnSplit }) => {
  const { actions } = useDock();
  const element = useRef<HTMLDivElement>(null);
  const isFitted = isStageFitSplit(split.id, split.weights);
  // Undefined until the column has been measured, and for splits that are not fitted. The stored
  // weights count then.
  const fitted = useStageFit(element, isFitted, split.children[0]);

  // Without the action, a collapsed stack could not be opened again, so it is drawn open.
  // WorkspaceStack makes the same check, and both must agree, or a lone bar would stand in a full
  // cell.
  const canMinimize = split.axis === 'vertical' && actions.toggleCollapsed !== undefined;
  const minimized = split.children.map((child) => canMinimize && isMinimized(child));
  // Weights of 0.5, 0.3 and 0.2 with the last child minimized become 0.625, 0.375 and 0.
  const shares = shownShares(fitted ?? split.weights, minimized);
  const isAllMinimized = !minimized.includes(false);

  return (
    <div
      ref={element}
      className={classes('split dock__split', split.axis === 'vertical' && 'split--col')}
      data-workspace-split-id={split.id}
      data-stage-fit={isFitted || undefined}
    >
      {split.children.map((child, index) => {
        const isLast = index === split.children.length - 1;
        // A minimized child has no size to give or take, so a handle needs an open child on both
        // sides. Elsewhere a plain gap keeps the distance.
        const hasHandle = !isLast && !minimized[index] && !minimized[index + 1];
        return (
          <Fragment key={child.id}>
            <div
              className="dock__cell"
              data-minimized={minimized[index] || undefined}
              // If the grow factors add up to less than 1, some space stays empty.
              style={{ flexGrow: (shares[index] ?? 0) * 1000 }}
            >
              <WorkspaceNode node={child} foldsDown={isLast && canMinimize && !isAllMinimized} />
            </div>
            {hasHandle && <SplitResizeHandle split={split} handle={index} minimized={minimized} shares={shares} />}
            {!hasHandle && !isLast && <div className="dock__gap" />}
          </Fragment>
        );
      })}
    </div>
  );
};

export const WorkspaceNode = ({ node, foldsDown = false }: { node: DrawnNode; foldsDown?: boolean }) =>
  node.type === 'stack' ? <WorkspaceStack stack={node} foldsDown={foldsDown} /> : <WorkspaceSplit split={node} />;
