import type { StudioState } from '../../runtime';
import { leadsProduction } from '../state';
import { getsReturn } from './returns';

/** Whether this Studio sends the show to guests or to the audience of a webinar, on air or not. */
export const hasReceivingGuests = (state: StudioState): boolean =>
  leadsProduction(state) && (state.audiencePicture !== null || state.relays.some(getsReturn));
