import type { PickerSource } from '../../../../bridge/devices/desktop';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { patch, watch } from '../../../store';
import type { Store, StudioState } from '../../runtime';

/** Counted from each answer, so that a slow computer is not asked more often than it can answer. */
const REFRESH_AFTER_MS = 900;

/**
 * Keeps the order of the tiles, so that none moves under the pointer. New sources come last, although the host lists
 * the frontmost window first. A source without a new picture keeps its last one.
 */
const refreshedSources = (shown: readonly PickerSource[], listed: readonly PickerSource[]): PickerSource[] => [
  ...shown.flatMap(({ id, thumbnail, appIcon }) => {
    const now = listed.find((source) => source.id === id);
    return now ? { ...now, thumbnail: now.thumbnail || thumbnail, appIcon: now.appIcon || appIcon } : [];
  }),
  ...listed.filter(({ id }) => !shown.some((source) => source.id === id)),
];

/** Updates the picker's list and pictures while it is open. It needs no lock, so a choice never waits for it. */
export const followOfferedSources = (store: Store<StudioState>, desktop: VarNeloBridge['desktop']) => {
  const follow = () => {
    let isOver = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const show = async (asked: Promise<PickerSource[]> | undefined) => {
      const listed = (await asked?.catch(() => undefined)) ?? [];
      if (isOver) return;
      // An empty answer means that the host could not read the list this time.
      if (listed.length > 0) patch(store, { screenSources: refreshedSources(store.getState().screenSources, listed) });
      timer = setTimeout(() => show(desktop?.refreshSources?.()), REFRESH_AFTER_MS);
    };
    void show(desktop?.getSources?.());
    return () => {
      isOver = true;
      clearTimeout(timer);
      desktop?.releaseSources?.();
    };
  };

  let stop: (() => void) | undefined;
  const stopWatching = watch(
    store,
    (state) => state.screenPickerOpen,
    (isOpen) => {
      stop?.();
      stop = isOpen ? follow() : undefined;
    },
  );
  return () => {
    stopWatching();
    stop?.();
  };
};
