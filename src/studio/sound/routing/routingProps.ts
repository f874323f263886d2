import type { useMixerGuests } from '../groupsPanel/mixerGuests';
import type { MixerViewModel } from '../mixer/mixerViewModel';
import type { MixerController } from '../mixer/useCanonicalMixer';

export type RoutingProps = ReturnType<typeof useMixerGuests> & {
  model: MixerViewModel;
  controller: MixerController;
  /** The channel, guest's bus or group for which the dialog was opened. */
  source: string;
};
