import { useStore } from '../../../store';
import type { Tally } from '../../../ui';
import { useProgram } from '../../program';
import { useStudio } from '../../runtime';
import type { ListedLayers, SourceRowModel } from './sourceRows';

type Buses = { vero: ListedLayers; isLive: boolean };
type TalliedRow = Pick<SourceRowModel, 'id' | 'isVisible' | 'problem' | 'reconnect'>;

const shows = (canvas: ListedLayers, id: string): boolean =>
  [
    ...[canvas.remoteSources, canvas.cameraSources, canvas.screenShares, canvas.webSources, canvas.mediaSources],
    ...[canvas.textSources, canvas.imageLayers],
  ].some((layers) => layers.some((layer) => layer.id === id && layer.visible !== false && !layer.offStage));

/** Red while the audience sees it, even when Preview hides it already; violet when the next TAKE brings it. */
export const tallyOfRow = (
  { id, isVisible, problem, reconnect }: TalliedRow,
  { vero, isLive }: Buses,
): Tally | undefined => {
  if (problem || reconnect) return 'alert';
  if (shows(vero, id)) return isLive ? 'air' : undefined;
  return isVisible ? 'next' : undefined;
};

export const useBuses = (): Buses => ({
  vero: useStore(useProgram().onAir, ({ composition }) => composition),
  isLive: useStudio((state) => state.isVero),
});
