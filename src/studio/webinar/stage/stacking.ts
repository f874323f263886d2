import { type Box, type CanvasSource, designFrameFor, isLayerSeen, orderedLayerIds } from '../../composition';
import type { StudioState } from '../../runtime';
import type { Present } from './present';

const idsOf = (layers: readonly { id: string }[]): string[] => layers.map(({ id }) => id);

/** Pictures, films and web pages that hide all that lies behind them. */
const backdropsOf = ({ imageLayers, mediaSources, webSources, orientation }: StudioState): string[] => {
  const { width, height } = designFrameFor(orientation);
  const fillsFrame = ({ x, y, w, h }: Box) => x <= 1 && y <= 1 && x + w >= width - 1 && y + h >= height - 1;
  const layers: CanvasSource[] = [
    ...imageLayers,
    ...mediaSources.filter(({ kind }) => kind !== 'audio'),
    ...webSources,
  ];
  return idsOf(layers.filter((layer) => isLayerSeen(layer) && !layer.rotation && fillsFrame(layer)));
};

const withOrder = (state: StudioState, order: readonly string[], layerOrder: string[]): StudioState =>
  layerOrder.every((id, index) => id === order[index]) ? state : { ...state, layerOrder };

/** Right in front of one layer; behind all others without it. */
const insertedUpon = (order: readonly string[], below: string | undefined, ids: readonly string[]): string[] => {
  const others = order.filter((id) => !ids.includes(id));
  const place = below === undefined ? 0 : others.indexOf(below) + 1;
  return [...others.slice(0, place), ...ids, ...others.slice(place)];
};

/**
 * Whoever comes to a scene for the first time stands in front of the people who have a place there. Where there is nobody
 * yet, they stand upon whatever fills the frame.
 */
const withNewPeople = (state: StudioState, { people, screens }: Present): StudioState => {
  const order = orderedLayerIds(state);
  const present = people.flatMap(({ items }) => idsOf(items));
  const newcomers = order.filter((id) => present.includes(id) && !state.stagePlan?.people.includes(id));
  const known = idsOf([...state.cameraSources, ...state.remoteSources]).filter(
    (id) => !newcomers.includes(id) && !screens.some((screen) => screen.id === id),
  );
  const backdrops = backdropsOf(state);
  const below = order.findLast((id) => known.includes(id)) ?? order.findLast((id) => backdrops.includes(id));
  if (newcomers.length === 0 || below === undefined) return state;
  const hidden = newcomers.filter((id) => order.indexOf(id) < order.indexOf(below));
  return withOrder(state, order, insertedUpon(order, below, hidden));
};

/**
 * New screens, and those that lie on somebody, go right beneath the people, also while no camera is on: a background
 * stays behind them.
 */
const withScreensBeneath = (state: StudioState, { people, screens }: Present): StudioState => {
  const isKnown = (id: string) => state.stagePlan?.screens.includes(id) ?? false;
  const isScreen = (id: string) => screens.some((screen) => screen.id === id);
  const order = orderedLayerIds(state);
  const seen = people.flatMap(({ items }) => idsOf(items));
  const faces = seen.length > 0 ? seen : idsOf([...state.cameraSources, ...state.remoteSources]);
  const lowest = order.findIndex((id) => faces.includes(id) && !isScreen(id));
  const sinking = order.filter((id, index) => isScreen(id) && ((lowest >= 0 && index > lowest) || !isKnown(id)));
  if (sinking.length === 0) return state;
  const backdrops = backdropsOf(state);
  const others = order.filter((id) => !sinking.includes(id));
  const below =
    lowest < 0 ? others.findLast((id) => backdrops.includes(id)) : others[others.indexOf(order[lowest] ?? '') - 1];
  return withOrder(state, order, insertedUpon(order, below, sinking));
};

/** Nobody and nothing that comes on the stage is hidden by what is behind it. */
export const withNewcomersInSight = (state: StudioState, present: Present): StudioState =>
  withScreensBeneath(withNewPeople(state, present), present);
