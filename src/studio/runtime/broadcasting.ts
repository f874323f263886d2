import type { StudioState } from './state';

/** On air, or on the way there: also between two attempts of a recovery, when nothing is sent. */
export const isBroadcasting = (state: Pick<StudioState, 'isVero' | 'isStartingVero' | 'recoveryBanner'>): boolean =>
  state.isVero || state.isStartingVero || state.recoveryBanner?.phase === 'recovering';
