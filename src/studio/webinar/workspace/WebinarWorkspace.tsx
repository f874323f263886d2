import type { ReactNode } from 'react';
import { WebinarPanel } from '../WebinarPanel';
import { RoomDock } from './RoomDock';
import { StagePanel } from './StagePanel';
import { StageRail } from './StageRail';

type WebinarWorkspaceProps = {
  /** The canvas and the controls of its bar, which `src/studio/workspace` provides. */
  stage: ReactNode;
  stageControls: ReactNode;
};

/** The workspace of a webinar: the stage in the middle, its settings on the left, people on the right, keys below. */
export const WebinarWorkspace = ({ stage, stageControls }: WebinarWorkspaceProps) => (
  <main className="webinar">
    <StageRail />
    <StagePanel controls={stageControls}>{stage}</StagePanel>
    <WebinarPanel />
    <RoomDock />
  </main>
);
