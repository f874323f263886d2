import { useStore } from '../../../store';
import type { Tally } from '../../../ui';
import { allLayers, type CanvasSource } from '../../composition';
import { useProgram } from '../../program';
import { isOnAir, useStudio } from '../../runtime';
import type { ListedLayers, SourceRowModel } from './sourceRows';

type Buses = { vero: ListedLayers; isLive: boolean };
type TalliedRow = Pick<SourceRowModel, 'id' | 'shows' | 'isVisible' | 'problem' | 'reconnect'>;

type ShownLayer = CanvasSource & { content?: string; url?: string };

const findLayer = (canvas: ListedLayers, { id, shows }: TalliedRow): CanvasSource | undefined =>
  allLayers(canvas).find(
    (layer: ShownLayer) => layer.id === id && (shows === undefined || shows === (layer.content ?? layer.url)),
  );

/** Red while viewers see the source, even if Preview already hides it. Violet if the next TAKE brings it. */
export const tallyOfRow = (row: TalliedRow, { vero, isLive }: Buses): Tally | undefined => {
  if (row.problem || row.reconnect) return 'alert';
  const layer = findLayer(vero, row);
  // The layout of a webinar's stage has no room for it now, and no TAKE changes that.
  if (layer?.offStage) return undefined;
  if (layer && layer.visible !== false) return isLive ? 'air' : undefined;
  return row.isVisible ? 'next' : undefined;
};

export const useBuses = (): Buses => ({
  vero: useStore(useProgram().onAir, ({ composition }) => composition),
  isLive: useStudio(isOnAir),
});
