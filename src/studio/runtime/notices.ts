import { patch, type Store } from '../../store';
import { createArea } from './areas';
import { isAtWork } from './broadcasting';
import type { StudioNotice, StudioState } from './state';

const mustBeDecided = ({ action, link, holdsUp }: StudioNotice): boolean =>
  action?.kind === 'stop-sending' || Boolean(link || holdsUp);

const DONE_STANDS_MS = 15_000;

/** All notices that the operator sees, the newest last. */
export const openNotices = ({
  noticesBelow,
  noticeModal,
}: Pick<StudioState, 'noticesBelow' | 'noticeModal'>): readonly StudioNotice[] =>
  noticeModal ? [...noticesBelow, noticeModal] : noticesBelow;

/**
 * Messages to the operator. A new one joins the others, and replaces only one with the same title. During a show a dialog
 * would dim both pictures, so notices appear in the corner, and stay there when the show ends.
 */
export const createNotices = (store: Store<StudioState>) => {
  const lay = (notices: readonly StudioNotice[]) =>
    patch(store, { noticeModal: notices.at(-1) ?? null, noticesBelow: notices.slice(0, -1) });
  const keep = (isKept: (notice: StudioNotice) => boolean) => {
    const open = openNotices(store.getState());
    const kept = open.filter(isKept);
    if (kept.length < open.length) lay(kept);
  };

  return {
    showNoticeModal: (notice: StudioNotice) => {
      const state = store.getState();
      const isInCorner = (isAtWork(state) || notice.isDone === true) && !mustBeDecided(notice);
      const shown: StudioNotice = { acceptText: 'Got it', ...notice, ...(isInCorner && { isInCorner }) };
      lay([...openNotices(state).filter(({ title }) => title !== notice.title), shown]);
      if (isInCorner && notice.isDone) setTimeout(() => keep((open) => open !== shown), DONE_STANDS_MS);
    },
    closeNoticeModal: (title: string) => keep((open) => open.title !== title),
    /** For "Try again" on the notice of a busy device. Also works from another Studio window. */
    retryDevice: (device: 'camera' | 'microphone') =>
      void window.dispatchEvent(new CustomEvent('varnelo:device-retry', { detail: { device } })),
  };
};
export type Notices = ReturnType<typeof createNotices>;
export const useNotices = createArea<{ actions: Notices }>('notices');
