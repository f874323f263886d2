import type { StudioState } from '../../runtime';
import { leadsProduction } from '../state';
import { returnBusOf } from './returnPicture';
import { getsReturn } from './returns';

/** Whether this Studio sends the show to guests or to the audience of a webinar, on air or not. */
export const hasReceivingGuests = (state: StudioState): boolean =>
  leadsProduction(state) && (state.audiencePicture !== null || state.relays.some(getsReturn));

/** Whether guests see what the operator prepares. It may be meant for the people in a hall alone. */
export const doGuestsSeePreview = (state: StudioState): boolean =>
  hasReceivingGuests(state) && returnBusOf(state) === 'preview';
