import { createSignal } from '../../shell/signal';
import type { Shared } from '../shared';

/** Whether the Studio is at work, as its page has last said: then nothing restarts, installs or asks. */
export const createSessionState = ({ bridge }: Pick<Shared, 'bridge'>) => {
  const reported = createSignal();
  let isBusy = false;
  bridge.receive('updates', 'reportSessionState', ({ isVero, isStartingVero, isRecording }) => {
    isBusy = isVero || isStartingVero || isRecording;
    reported.emit();
  });
  return {
    isBusy: () => isBusy,
    /** With every change, and whenever the operator comes back to the window. */
    onReported: reported.listen,
  };
};
