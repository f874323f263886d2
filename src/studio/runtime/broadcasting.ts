import { isContributing, isInAnothersShow } from './contributorMode';
import type { StudioState } from './state';

/** On air, or on the way there: also between two attempts of a recovery, when nothing is sent. */
export const isBroadcasting = (state: Pick<StudioState, 'isVero' | 'isStartingVero' | 'recoveryBanner'>): boolean =>
  state.isVero || state.isStartingVero || state.recoveryBanner?.phase === 'recovering';

/** An audience sees Vero: that of the own broadcast, or that of the show in which this Studio is a guest. */
export const isOnAir = (state: Pick<StudioState, 'isVero' | 'contributorSession'>): boolean =>
  state.isVero || state.contributorSession.tallyState === 'program';

/** No TAKE stands between the canvas and Vero: whatever is put on the one is on the other. */
export const isCanvasOnVero = (
  state: Pick<StudioState, 'studioScreenMode' | 'veroSync' | 'contributorSession'>,
): boolean => state.studioScreenMode === 'single' || state.veroSync || isInAnothersShow(state);

/** Nobody may be taken out of the Studio: something goes out or is recorded, or the operator decides whether it goes on. */
export const isAtWork = (state: StudioState): boolean =>
  isBroadcasting(state) || isContributing(state) || state.isRecordingLocal || state.veroFailure !== null;
