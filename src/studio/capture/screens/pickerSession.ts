import { patch } from '../../../store';
import type { Store, StudioState } from '../../runtime';
import type { CaptureRequest } from './captureJournal';

/** One opening of the picker with its request. Answers to an older one are dropped. */
export const createPickerSession = (store: Store<StudioState>) => {
  let generation = 0;
  let request: CaptureRequest | undefined;

  return {
    /** Returns a function that tells whether this is still the latest opening. */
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
    /** The caller must also end the request. */
    takeRequest: (): CaptureRequest | undefined => {
      const taken = request;
      request = undefined;
      return taken;
    },
    /** Also clears the thumbnails. They take megabytes, and show private windows. */
    hidePicker: () => patch(store, { screenPickerOpen: false, pendingCaptureKind: null, screenSources: [] }),
  };
};
export type PickerSession = ReturnType<typeof createPickerSession>;
