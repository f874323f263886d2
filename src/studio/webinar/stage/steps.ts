import type { SourceBox } from '../../composition';
import type { StudioState } from '../../runtime';
import { findLayer, type RecordedCanvas } from '../../scenes';

const LISTS = ['cameraSources', 'remoteSources', 'screenShares'] as const;

/** Another screen in the place of the old one has no crop. */
const placeOf = ({ x, y, w, h, crop, fillFrame }: SourceBox & { fillFrame?: boolean }) => ({
  x,
  y,
  w,
  h,
  crop,
  ...(fillFrame !== undefined && { fillFrame }),
});

/**
 * Changes a recorded step of undo as if the layers had always been where the stage has put them now. So undo does not
 * revert the stage's own changes, and moves nobody back to a place that somebody else has by now.
 */
export const withPlacesOf =
  (state: StudioState, placed: ReadonlySet<string>, isOrderNew: boolean) =>
  (recorded: RecordedCanvas): RecordedCanvas => {
    const lists = LISTS.map((list) => [
      list,
      recorded[list].map((layer) => {
        const now = placed.has(layer.id) && findLayer(state, list, layer.id);
        return now ? { ...layer, ...placeOf(now) } : layer;
      }),
    ]);
    return {
      ...recorded,
      ...Object.fromEntries(lists),
      ...(isOrderNew && { layerOrder: state.layerOrder }),
    };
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

/** The same for the camera that has opened for the host. Otherwise undo would take them out of the picture. */
export const withFirstCameraOf =
  ({ cameraSources, layerOrder }: StudioState) =>
  (recorded: RecordedCanvas): RecordedCanvas => ({
    ...recorded,
    cameraSources: [
      ...recorded.cameraSources,
      ...cameraSources.filter(({ id }) => !findLayer(recorded, 'cameraSources', id)),
    ],
    layerOrder,
  });
