import { isInAnothersShow, type StudioState } from '../../runtime';

/** Whether the host's desk of a webinar stands in the place of the dock. */
export const isWebinarShown = (state: StudioState): boolean => state.system === 'varbinar' && !isInAnothersShow(state);
