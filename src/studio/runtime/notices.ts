import { patch, type Store } from '../../store';
import type { StudioNotice } from './records';
import type { StudioState } from './state';

/** The one notice that the operator sees. A newer one takes the place of an older. */
export const createNotices = (store: Store<StudioState>) => ({
  showNoticeModal: (notice: StudioNotice) => patch(store, { noticeModal: { acceptText: 'Got it', ...notice } }),
  closeNoticeModal: () => patch(store, { noticeModal: null }),
});
export type Notices = ReturnType<typeof createNotices>;
