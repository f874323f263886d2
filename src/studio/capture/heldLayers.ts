import { type Composition, mediaOwnerIdOf } from '../composition';
import type { StudioState } from '../runtime';

/** What the audience sees: the composition on Vero and, during a fade, the one that goes. */
type Shown = { composition: Composition; outgoing: readonly Composition[] };
export type OnAir = { getState: () => Shown; subscribe: (listener: () => void) => () => void };

/**
 * The cameras, screens and web pages that must keep running. A scene that waits holds its own, so that it comes in with pictures;
 * the record of the scene on the canvas is older than the canvas, and does not count.
 */
export const heldLayerIds = (state: StudioState, onAir: Shown): Set<string> => {
  const waiting = state.scenes.filter(({ id }) => id !== state.activeScene).map(({ composition }) => composition);
  return new Set(
    [state, ...waiting, onAir.composition, ...onAir.outgoing]
      .flatMap(({ cameraSources, screenShares, webSources = [] }) => [...cameraSources, ...screenShares, ...webSources])
      .flatMap((layer) => [layer.id, mediaOwnerIdOf(layer)]),
  );
};
