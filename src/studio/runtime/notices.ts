import { patch, type Store } from '../../store';
import { createArea } from './areas';
import { isBroadcasting, isHoldingWebinar } from './broadcasting';
import { isContributing } from './contributorMode';
import type { StudioNotice, StudioState } from './state';

const mustBeDecided = ({ action, link, holdsUp }: StudioNotice): boolean =>
  action?.kind === 'stop-sending' || Boolean(link || holdsUp);

const DONE_STANDS_MS = 15_000;

/**
 * The one notice that the operator sees: a newer one replaces it. During a show a dialog would dim both pictures and
 * block TAKE, so notices appear in the corner, and stay there when the show ends.
 */
export const createNotices = (store: Store<StudioState>) => ({
  showNoticeModal: (notice: StudioNotice) => {
    const state = store.getState();
    const isSeen = isBroadcasting(state) || isContributing(state) || isHoldingWebinar(state);
    const isInCorner = isSeen && !mustBeDecided(notice);
    const shown: StudioNotice = { acceptText: 'Got it', ...notice, ...(isInCorner && { isInCorner }) };
    patch(store, { noticeModal: shown });
    if (!isInCorner || !notice.isDone) return;
    setTimeout(() => {
      if (store.getState().noticeModal === shown) patch(store, { noticeModal: null });
    }, DONE_STANDS_MS);
  },
  closeNoticeModal: () => patch(store, { noticeModal: null }),
});
export type Notices = ReturnType<typeof createNotices>;
export const useNotices = createArea<{ actions: Notices }>('notices');
