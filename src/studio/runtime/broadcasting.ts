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

/** Something goes out or is recorded in the quality that Settings describe, or the operator decides whether it goes on. */
export const isOutputRunning = (state: StudioState): boolean =>
  isBroadcasting(state) || isContributing(state) || state.isRecordingLocal || state.veroFailure !== null;

/** People watch the webinar of this Studio, or may come in at any moment. */
export const isHoldingWebinar = ({ system, remoteProduction }: StudioState): boolean =>
  system === 'varbinar' && remoteProduction?.status !== 'ended' && remoteProduction?.webinar?.state === 'open';

/** Nobody may be taken out of the Studio. */
export const isAtWork = (state: StudioState): boolean => isOutputRunning(state) || isHoldingWebinar(state);
