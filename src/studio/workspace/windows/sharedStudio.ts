import type { StudioRuntime } from '../../createStudioRuntime';
import type { WorkspaceUi } from '../frame/workspaceUi';

/** What the Studio's page holds for the windows that it has opened. */
export type SharedStudio = { runtime: StudioRuntime; ui: WorkspaceUi };

declare global {
  interface Window {
    varneloStudio?: SharedStudio | undefined;
  }
}

/** Until it is called back, a window beside the main one finds the production here. */
export const shareStudio = (studio: SharedStudio): (() => void) => {
  window.varneloStudio = studio;
  return () => {
    window.varneloStudio = undefined;
  };
};
