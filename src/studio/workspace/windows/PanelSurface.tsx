import { Plus } from 'lucide-react';
import { EmptyState, IconButton, SurfaceControls } from '../../../ui';
import { useDockPanels } from '../frame/panelTable';
import type { PanelId } from '../layout/panels';

/** A panel of the dock, with the controls of its bar. */
export const PanelSurface = ({ id }: { id: PanelId }) => {
  const panel = useDockPanels()[id];
  // The panel is not available to a guest in another show.
  if (!panel) return <EmptyState title="Managed by the host" text="It is yours again when you leave the production." />;
  return (
    <>
      <SurfaceControls>
        {panel.toolbar}
        {panel.addAction && <IconButton icon={Plus} {...panel.addAction} />}
      </SurfaceControls>
      <div className="window__panel scroll">{panel.content}</div>
    </>
  );
};
