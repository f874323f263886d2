import { isInAnothersShow, type StudioState } from '../../runtime';

/** Whether the webinar's workspace is shown instead of the dock. */
export const isWebinarShown = (state: StudioState): boolean => state.system === 'varbinar' && !isInAnothersShow(state);
