import { type SourceBox, turnComposition } from '../../composition';
import type { StudioState } from '../../runtime';
import { findLayer, type RecordedCanvas } from '../../scenes';

const LISTS = ['cameraSources', 'remoteSources', 'screenShares'] as const;

type Placed = SourceBox & { fillFrame?: boolean };
const placeOf = ({ x, y, w, h, crop, fillFrame }: Placed): Placed => ({
  x,
  y,
  w,
  h,
  ...(crop && { crop }),
  ...(fillFrame !== undefined && { fillFrame }),
});

/**
 * A step of undo as it would be had everybody stood there where the stage has put them now: what the stage does is no
 * step, and none takes somebody back to a place that is another one's since.
 */
export const withPlacesOf =
  (state: StudioState, placed: ReadonlySet<string>, isOrderNew: boolean) =>
  (recorded: RecordedCanvas): RecordedCanvas => {
    const { composition, aspectLayouts } = turnComposition(recorded, recorded.aspectLayouts, state.orientation);
    const lists = LISTS.map((list) => [
      list,
      state[list].map((layer) => {
        const before = findLayer(composition, list, layer.id);
        return before && placed.has(layer.id) ? { ...before, ...placeOf(layer) } : (before ?? layer);
      }),
    ]);
    const layerOrder = isOrderNew ? state.layerOrder : composition.layerOrder;
    return { ...composition, aspectLayouts, ...Object.fromEntries(lists), layerOrder };
  };

/** With which camera the host is seen, and whether at all, is no step either: none turns on a camera that is off. */
export const withCameraOf =
  ({ cameraSources }: StudioState) =>
  (recorded: RecordedCanvas): RecordedCanvas => ({
    ...recorded,
    cameraSources: recorded.cameraSources.map((camera) => {
      const now = cameraSources.find(({ id }) => id === camera.id);
      return now ? { ...camera, visible: now.visible === true } : camera;
    }),
  });
