import type { StudioState } from '../../runtime';
import { leadsProduction } from '../state';
import { getsReturn } from './returns';

/** Whether the show goes out to guests, on air or before it. Of several Studios that have them, one sends it. */
export const hasReceivingGuests = (state: StudioState): boolean =>
  leadsProduction(state) && (state.audiencePicture !== null || state.relays.some(getsReturn));
