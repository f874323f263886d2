import type { useMixerGuests } from '../groups/mixerGuests';
import type { MixerViewModel } from '../mixer/mixerViewModel';
import type { MixerController } from '../mixer/useCanonicalMixer';

export type RoutingProps = ReturnType<typeof useMixerGuests> & {
  model: MixerViewModel;
  controller: MixerController;
  /** What it was opened about. */
  source: string;
};
