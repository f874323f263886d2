import type { ReactNode } from 'react';
import { WebinarPanel } from '../WebinarPanel';
import { RoomDock } from './RoomDock';
import { StagePanel } from './StagePanel';
import { StageRail } from './StageRail';

type WebinarWorkspaceProps = {
  /** The canvas, as every workspace shows it, with what belongs into its bar. */
  stage: ReactNode;
  stageControls: ReactNode;
};

/** The host's desk: the stage in the middle, what shapes it on the left, people on the right. */
export const WebinarWorkspace = ({ stage, stageControls }: WebinarWorkspaceProps) => (
  <main className="webinar">
    <StageRail />
    <StagePanel controls={stageControls}>{stage}</StagePanel>
    <WebinarPanel />
    <RoomDock />
  </main>
);
