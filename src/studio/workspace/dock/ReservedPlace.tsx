import { useDock } from './dockContext';
import type { DockPanelDescriptor } from './dockPanels';

/** What stands in the dock for a panel that floats. */
export const ReservedPlace = ({ panel: { id, title } }: { panel: DockPanelDescriptor }) => {
  const { actions, floatingMode } = useDock();
  const { dockPanel } = actions;
  return (
    <div className="panel__body empty" data-workspace-panel-id={id}>
      <p>
        {title} is open {floatingMode === 'external' ? 'in a separate window' : 'outside this grid'}
      </p>
      <p className="note">This space is reserved, so the rest of your workspace keeps its size.</p>
      {dockPanel && (
        <button type="button" className="btn" onClick={() => dockPanel(id)}>
          Return here
        </button>
      )}
    </div>
  );
};
