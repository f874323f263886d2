import { patch } from '../../../store';
import type { Store, StudioState } from '../../runtime';
import type { CaptureRequest } from './captureJournal';

/** One opening of the picker and the attempt that belongs to it. Whatever arrives for an older one is dropped. */
export const createPickerSession = (store: Store<StudioState>) => {
  let generation = 0;
  let request: CaptureRequest | undefined;

  return {
    /** The function that it gives says whether nothing has been opened, closed or given up since. */
    mark: () => {
      const marked = generation;
      return () => marked === generation;
    },
    advance: () => {
      generation += 1;
    },
    hold: (begun: CaptureRequest) => {
      request = begun;
    },
    /** Whoever takes the request also ends it. */
    takeRequest: (): CaptureRequest | undefined => {
      const taken = request;
      request = undefined;
      return taken;
    },
    /** Its thumbnails are megabytes, and pictures of whatever was open. */
    hidePicker: () => patch(store, { screenPickerOpen: false, pendingCaptureKind: null, screenSources: [] }),
  };
};
export type PickerSession = ReturnType<typeof createPickerSession>;
