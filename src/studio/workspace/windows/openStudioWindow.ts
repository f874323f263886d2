import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { StudioWindowRequest, WindowPlacement } from '../../../../bridge/studioWindows';
import { desktopOnlyReason } from '../../../config/studioRuntime';
import type { Notices } from '../../runtime';
import type { DetachableSurface } from '../layout/surfaces';

/** How a surface looks as a window. */
export type WindowShape = Pick<StudioWindowRequest, 'title' | 'size' | 'minimumSize'>;

type Given = {
  host: VarNeloBridge['windows'];
  /** Nothing for a surface that this Studio does not have. */
  shapeOf: (surface: DetachableSurface) => WindowShape | undefined;
  notices: Pick<Notices, 'showNoticeModal'>;
};

export const createStudioWindows = ({ host, shapeOf, notices }: Given) => ({
  /** True once the window is there; the operator hears why it is not. A window that is open comes forward. */
  openStudioWindow: async (
    surface: DetachableSurface,
    placement?: WindowPlacement,
    instanceKey?: string,
  ): Promise<boolean> => {
    const shape = shapeOf(surface);
    if (!shape) return false;
    if (!host?.open) {
      notices.showNoticeModal({
        title: 'Desktop window required',
        text: desktopOnlyReason('Detached Studio panels and production monitors'),
        acceptText: 'Got it',
      });
      return false;
    }
    const answer = await host
      .open({ surface, ...shape, ...(placement && { placement }), ...(instanceKey && { instanceKey }) })
      .catch(() => undefined);
    if (answer?.ok) return true;
    notices.showNoticeModal({
      title: 'Window could not be opened',
      text: answer?.message || 'Studio could not create the requested window.',
    });
    return false;
  },
});
