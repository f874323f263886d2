import { useEffect } from 'react';
import { patch, type Store, watch } from '../../store';
import { createArea, useStudio } from './areas';
import { hasAudience, isAtWork, isHoldingWebinar, watchShowStart } from './broadcasting';
import { isContributing } from './contributorMode';
import type { StudioNotice, StudioState } from './state';

const mustBeDecided = ({ action, link, holdsUp }: StudioNotice): boolean =>
  action?.kind === 'stop-sending' || Boolean(link || holdsUp);

const NONE: readonly string[] = [];
export const closedOf = (closedMatters: StudioState['closedMatters'], kind: string): readonly string[] =>
  closedMatters[kind] ?? NONE;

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
    },
    closeNoticeModal: (title: string) => keep((open) => open.title !== title),
    /** The operator knows of these matters. Their notice stays closed in all windows until they are over. */
    closeMatters: (kind: string, names: readonly string[]) => {
      const { closedMatters } = store.getState();
      patch(store, { closedMatters: { ...closedMatters, [kind]: [...closedOf(closedMatters, kind), ...names] } });
    },
    /** Only these matters of this kind are still true. The others are told again when they return. */
    keepClosed: (kind: string, names: readonly string[]) => {
      const { closedMatters } = store.getState();
      const closed = closedOf(closedMatters, kind);
      const kept = closed.filter((name) => names.includes(name));
      if (kept.length < closed.length) patch(store, { closedMatters: { ...closedMatters, [kind]: kept } });
    },
    /** For "Try again" on the notice of a busy device. Also works from another Studio window. */
    retryDevice: (device: 'camera' | 'microphone') =>
      void window.dispatchEvent(new CustomEvent('varnelo:device-retry', { detail: { device } })),
  };
};

/** At the start of each show the operator is told again of everything that is not as it should be. */
export const tellAgainAtStart = (store: Store<StudioState>): (() => void) => {
  const tellAgain = () => patch(store, { closedMatters: {} });
  const stops = [
    watchShowStart(store, { onPress: tellAgain }),
    watch(
      store,
      ({ isRecordingLocal }) => isRecordingLocal,
      // Beside a show, it records one that has begun.
      (isOn) => isOn && !hasAudience(store.getState()) && tellAgain(),
    ),
    watch(store, isHoldingWebinar, (isOn) => isOn && tellAgain()),
    watch(store, isContributing, (isOn) => isOn && tellAgain()),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};

/**
 * For a notice that stands for as long as something is true: those of its matters that the operator has not closed.
 */
export const useOpenMatters = (kind: string, matters: readonly string[]) => {
  const closed = closedOf(
    useStudio((state) => state.closedMatters),
    kind,
  );
  const { closeMatters, keepClosed } = useNotices().actions;
  useEffect(() => keepClosed(kind, matters));
  return { open: matters.filter((name) => !closed.includes(name)), close: () => closeMatters(kind, matters) };
};

export type Notices = ReturnType<typeof createNotices>;
export const useNotices = createArea<{ actions: Notices }>('notices');
