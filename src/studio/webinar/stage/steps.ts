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
 * Changes a recorded step of undo as if the layers had always been where the stage has put them now. So undo does not
 * revert the stage's own changes, and moves nobody back to a place that somebody else has by now.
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

/** The same for the host's cameras, so that undo never turns on a camera that is off. */
export const withCameraOf =
  ({ cameraSources }: StudioState) =>
  (recorded: RecordedCanvas): RecordedCanvas => ({
    ...recorded,
    cameraSources: recorded.cameraSources.map((camera) => {
      const now = cameraSources.find(({ id }) => id === camera.id);
      return now ? { ...camera, visible: now.visible === true } : camera;
    }),
  });
