import { type Composition, mediaOwnerIdOf } from '../composition';
import type { StudioState } from '../runtime';

/** What the audience sees: the composition on Vero and, during a fade, the one that goes. */
export type Shown = { composition: Composition; outgoing: readonly Composition[] };
export type OnAir = { getState: () => Shown; subscribe: (listener: () => void) => () => void };

/**
 * Everything that may need a picture: the canvas, what the audience sees, and the scenes that wait, which come in with
 * pictures. The record of the scene on the canvas is older than the canvas, and does not count.
 */
export const heldCompositions = (state: StudioState, { composition, outgoing }: Shown): Composition[] => {
  const waiting = state.scenes.filter(({ id }) => id !== state.activeScene);
  return [state, composition, ...outgoing, ...waiting.map((scene) => scene.composition)];
};

/** The cameras, screens and web pages that must keep running. A page that has been replaced has the id of its layer. */
export const heldLayerIds = (state: StudioState, onAir: Shown): Set<string> =>
  new Set(
    heldCompositions(state, onAir).flatMap(({ cameraSources, screenShares, webSources = [] }) => [
      ...[...cameraSources, ...screenShares].flatMap((layer) => [layer.id, mediaOwnerIdOf(layer)]),
      ...webSources.map(mediaOwnerIdOf),
    ]),
  );
