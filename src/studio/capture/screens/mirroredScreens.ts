import { type DesktopRectangle, isScreenId, type MirroredScreens } from '../../../../bridge/devices/desktop';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { createStore, type Store, useStore, watch } from '../../../store';
import type { Box } from '../../composition';
import type { StudioState } from '../../runtime';

/** The places of a shared display and of the Studio's page on the desktop. */
export type MirrorPlacement = { display: DesktopRectangle; content: DesktopRectangle };
type PageRectangle = { left: number; top: number; width: number; height: number };

const NONE: MirroredScreens = { sourceIds: [], geometry: null };
const mirrored = createStore(NONE);
const has = (sourceId: string | undefined) =>
  sourceId !== undefined && mirrored.getState().sourceIds.includes(sourceId);

/** The shared displays that show the Studio itself. Showing them in the Studio would repeat the picture endlessly. */
export const mirroredScreensStore = {
  has,
  subscribe: mirrored.subscribe,
  placement: (sourceId: string | undefined): MirrorPlacement | null => {
    const { geometry } = mirrored.getState();
    const display = has(sourceId) && geometry?.displays[sourceId ?? ''];
    return geometry && display ? { display, content: geometry.content } : null;
  },
};

export const useIsMirroredScreen = (sourceId: string | undefined): boolean => useStore(mirrored, () => has(sourceId));

/** Maps rectangles of the page to the picture of the display, rounded outwards. */
export const mapMirroredRegions = (
  rectangles: readonly PageRectangle[],
  { display, content }: MirrorPlacement,
  view: { innerWidth: number },
  width: number,
  height: number,
): Box[] => {
  if (!display.width || !display.height || !view.innerWidth) return [];
  const zoom = content.width / view.innerWidth;
  const acrossAt = (left: number) => ((content.x + left * zoom - display.x) * width) / display.width;
  const downAt = (top: number) => ((content.y + top * zoom - display.y) * height) / display.height;
  return rectangles.flatMap((rectangle) => {
    const x = Math.max(0, Math.floor(acrossAt(rectangle.left)));
    const y = Math.max(0, Math.floor(downAt(rectangle.top)));
    const w = Math.min(width, Math.ceil(acrossAt(rectangle.left + rectangle.width))) - x;
    const h = Math.min(height, Math.ceil(downAt(rectangle.top + rectangle.height))) - y;
    return w > 0 && h > 0 ? [{ x, y, w, h }] : [];
  });
};

const sharedDisplays = ({ screenShares }: StudioState): string => {
  const ids = screenShares.flatMap(({ unresolved, desktopSourceId: id }) => (!unresolved && isScreenId(id) ? id : []));
  return [...new Set(ids)].sort().join(',');
};

/** Tells the host which displays are shared, and follows which of them show the Studio. */
export const followMirroredScreens = (store: Store<StudioState>, app: VarNeloBridge['app']): (() => void) => {
  const tellHost = (ids: string) => {
    app?.setExcludedFromCapture?.(ids !== '', ids ? ids.split(',') : []).catch(() => {});
  };
  const stopHearing = app?.onMirroredScreens?.((screens) => mirrored.update(() => screens));
  const stopWatching = watch(store, sharedDisplays, tellHost);
  tellHost(sharedDisplays(store.getState()));
  return () => {
    stopWatching();
    stopHearing?.();
    mirrored.update(() => NONE);
  };
};
