import { isContributing, isInAnothersShow } from './contributorMode';
import type { StudioState } from './state';

/** On air or about to be, including the pauses between two attempts of a recovery, when nothing is sent. */
export const isBroadcasting = (state: Pick<StudioState, 'isVero' | 'isStartingVero' | 'recoveryBanner'>): boolean =>
  state.isVero || state.isStartingVero || state.recoveryBanner?.phase === 'recovering';

/** An audience sees Vero: in a broadcast of this Studio, or as a guest in another show. */
export const isOnAir = (state: Pick<StudioState, 'isVero' | 'contributorSession'>): boolean =>
  state.isVero || state.contributorSession.tallyState === 'program';

/** The canvas goes to Vero without a TAKE. */
export const isCanvasOnVero = (
  state: Pick<StudioState, 'studioScreenMode' | 'veroSync' | 'contributorSession'>,
): boolean => state.studioScreenMode === 'single' || state.veroSync || isInAnothersShow(state);

/**
 * A broadcast or recording uses the current quality settings, or a failed broadcast waits for the operator's decision.
 */
export const isOutputRunning = (state: StudioState): boolean =>
  isBroadcasting(state) || isContributing(state) || state.isRecordingLocal || state.veroFailure !== null;

/** The webinar of this Studio is open: people watch it or may come in at any moment. */
export const isHoldingWebinar = ({ system, remoteProduction }: StudioState): boolean =>
  system === 'varbinar' && remoteProduction?.status !== 'ended' && remoteProduction?.webinar?.state === 'open';

/** The operator must not be taken out of the Studio now. */
export const isAtWork = (state: StudioState): boolean => isOutputRunning(state) || isHoldingWebinar(state);
