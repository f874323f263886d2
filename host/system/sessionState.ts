import { createSignal } from '../../shell/signal';
import type { Shared } from '../shared';

/** Knows from the page's reports whether the Studio is on air or recording. Then nothing restarts, installs or asks. */
export const createSessionState = ({ bridge }: Pick<Shared, 'bridge'>) => {
  const reported = createSignal();
  let isBusy = false;
  bridge.receive('updates', 'reportSessionState', ({ isVero, isStartingVero, isRecording }) => {
    isBusy = isVero || isStartingVero || isRecording;
    reported.emit();
  });
  return {
    isBusy: () => isBusy,
    /** Emitted with every change, and when the operator returns to the window. */
    onReported: reported.listen,
  };
};
