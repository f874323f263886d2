import { watch } from '../../../store';
import { hubDestinationName } from '../../destinations';
import type { StudioState } from '../../runtime';
import { STREAM_RESOLUTIONS } from '../qualityPresets';
import type { StudioAccess } from '../studioAccess';
import { sentQuality } from '../veroFields';

/** The whole picture goes to each destination. */
const reliefFor = (state: StudioState): string => {
  if (state.veroDestinationIds.length > 1)
    return 'deselect a destination and press “Apply live changes”. If only this destination is affected, its server may be the cause.';
  return sentQuality(state).resolution === STREAM_RESOLUTIONS[0]
    ? 'use a cable instead of Wi-Fi, or another network.'
    : 'choose a lower resolution for the next broadcast.';
};

type Given = { access: Pick<StudioAccess, 'store' | 'notices'>; signal: AbortSignal };

/**
 * Tells the operator that a destination gets too little of the picture. The notice closes when the destination is taken
 * out of the broadcast, and with the broadcast.
 */
export const createSlowNotices = ({ access: { store, notices }, signal }: Given) => {
  /** The destinations that each notice is about, by its title. */
  const told = new Map<string, readonly string[]>();
  const stopWatching = watch(
    store,
    ({ veroDestinationIds }) => veroDestinationIds,
    (now, before) => {
      const isRemoved = (id: string) => before.includes(id) && !now.includes(id);
      for (const [title, ids] of told) if (ids.some(isRemoved)) notices.closeNoticeModal(title);
    },
  );
  signal.addEventListener('abort', () => {
    stopWatching();
    for (const title of told.keys()) notices.closeNoticeModal(title);
  });

  /** `reportedName` is what the service calls it, which may be only an id. */
  return (reportedName: string, ids: readonly string[]) => {
    const [meant, another] = store.getState().destinations.filter(({ id }) => ids.includes(id));
    const name = meant && !another ? hubDestinationName(meant) : reportedName;
    const title = `“${name}” is receiving the show too slowly`;
    told.set(title, ids);
    notices.showNoticeModal({
      title,
      text: `Viewers there miss some or all of the picture. Stop other uploads, or ${reliefFor(store.getState())}`,
    });
  };
};
