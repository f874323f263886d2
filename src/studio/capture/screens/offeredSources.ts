import type { PickerSource } from '../../../../bridge/devices/desktop';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { patch, watch } from '../../../store';
import type { Store, StudioState } from '../../runtime';

/** From one answer to the next question, so that a slow computer is never asked faster than it answers. */
const REFRESH_AFTER_MS = 900;

/**
 * No tile changes its place under the operator's hand, though the host lists the frontmost window first: a new source
 * joins at the end. A source that comes without a picture keeps its last one.
 */
const refreshedSources = (shown: readonly PickerSource[], listed: readonly PickerSource[]): PickerSource[] => [
  ...shown.flatMap(({ id, thumbnail, appIcon }) => {
    const now = listed.find((source) => source.id === id);
    return now ? { ...now, thumbnail: now.thumbnail || thumbnail, appIcon: now.appIcon || appIcon } : [];
  }),
  ...listed.filter(({ id }) => !shown.some((source) => source.id === id)),
];

/** Keeps the picker's list and pictures fresh while it is open. It takes no lock: a choice never waits for it. */
export const followOfferedSources = (store: Store<StudioState>, desktop: VarNeloBridge['desktop']) => {
  const follow = () => {
    let isOver = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const show = async (asked: Promise<PickerSource[]> | undefined) => {
      const listed = (await asked?.catch(() => undefined)) ?? [];
      if (isOver) return;
      // An empty answer says that the host got no list this time, not that all is gone.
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
