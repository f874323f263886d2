import { Plus } from 'lucide-react';
import { IconButton, SurfaceControls } from '../../../ui';
import { useDockPanels } from '../frame/panelTable';
import type { PanelId } from '../layout/panels';

/** A panel of the dock, with the controls of its bar. */
export const PanelSurface = ({ id }: { id: PanelId }) => {
  const panel = useDockPanels()[id];
  if (!panel) return null;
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
