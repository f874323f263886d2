import type { StudioState } from '../../runtime';
import { getsReturn } from './returns';

/** Whether the show goes out to guests, on air or before it. */
export const hasReceivingGuests = (state: StudioState): boolean =>
  state.audiencePicture !== null || state.relays.some(getsReturn);
