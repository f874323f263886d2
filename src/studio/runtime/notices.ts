import { patch, type Store } from '../../store';
import { createArea } from './areas';
import { isBroadcasting, isHoldingWebinar } from './broadcasting';
import { isContributing } from './contributorMode';
import type { StudioNotice, StudioState } from './state';

const mustBeDecided = ({ action, link, holdsUp }: StudioNotice): boolean =>
  action?.kind === 'stop-sending' || Boolean(link || holdsUp);

/**
 * The one notice that the operator sees. A newer one takes the place of an older. On air a dialog would dim both
 * pictures and block TAKE, so news goes to the corner, and stays there when the broadcast ends.
 */
export const createNotices = (store: Store<StudioState>) => ({
  showNoticeModal: (notice: StudioNotice) => {
    const state = store.getState();
    const isSeen = isBroadcasting(state) || isContributing(state) || isHoldingWebinar(state);
    const isInCorner = isSeen && !mustBeDecided(notice);
    patch(store, { noticeModal: { acceptText: 'Got it', ...notice, ...(isInCorner && { isInCorner }) } });
  },
  closeNoticeModal: () => patch(store, { noticeModal: null }),
});
export type Notices = ReturnType<typeof createNotices>;
export const useNotices = createArea<{ actions: Notices }>('notices');
