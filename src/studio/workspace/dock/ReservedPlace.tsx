/*
 * Stands in for a panel that is open elsewhere, says where it is and offers to bring it back.
 */
import { Button, EmptyState } from '../../../ui';
import { useDock } from './dockContext';
import type { DockPanelDescriptor } from './dockPanels';

/** Fills the place of a floating panel in the dock. */
export const ReservedPlace = ({ panel: { id, title } }: { panel: DockPanelDescriptor }) => {
  const { actions, floatingMode } = useDock();
  // This action is optional. Without it the message appears alone, since the button would have
  // nothing to call.
  const { dockPanel } = actions;
  return (
    <div className="panel__body" data-workspace-panel-id={id}>
      <EmptyState
        title={`${title} is open ${floatingMode === 'external' ? 'in a separate window' : 'outside this grid'}`}
        text="This space is reserved, so the rest of your workspace keeps its size."
      >
        {dockPanel && <Button onClick={() => dockPanel(id)}>Return here</Button>}
      </EmptyState>
    </div>
  );
};
