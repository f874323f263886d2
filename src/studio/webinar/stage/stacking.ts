import {
  type Box,
  type CanvasSource,
  designFrameFor,
  isLayerSeen,
  type MediaSource,
  orderedLayerIds,
} from '../../composition';
import { isLooping } from '../../media';
import type { StudioState } from '../../runtime';
import type { Present } from './present';

const idsOf = (layers: readonly { id: string }[]): string[] => layers.map(({ id }) => id);

/** Images, clips and web overlays that fill the frame and hide everything behind them. */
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

/** What people stand in front of now, or stood in front of before they left. */
export const backgroundsOf = (state: StudioState, { people }: Present): readonly string[] => {
  const order = orderedLayerIds(state);
  const seen = people.flatMap(({ items }) => idsOf(items));
  const frontmost = order.findLastIndex((id) => seen.includes(id));
  if (frontmost < 0) return state.stagePlan?.backgrounds ?? [];
  return backdropsOf(state).filter((id) => order.indexOf(id) < frontmost);
};

const comesToAnEnd = ({ settings }: MediaSource): boolean => !settings || !isLooping(settings);

/**
 * What people and screens come in front of. A scene is there for the picture that it opens with, and for a film that
 * plays once, unless people have stood in front of it.
 */
const wallsOf = (state: StudioState, isOpened: boolean): string[] => {
  const films = idsOf(state.mediaSources.filter(comesToAnEnd));
  const isWall = (id: string) => state.stagePlan?.backgrounds.includes(id) || !(isOpened || films.includes(id));
  return backdropsOf(state).filter(isWall);
};

const withOrder = (state: StudioState, order: readonly string[], layerOrder: string[]): StudioState =>
  layerOrder.every((id, index) => id === order[index]) ? state : { ...state, layerOrder };

/** Puts `ids` directly in front of the layer `below`, or behind all others if there is none. */
const insertedUpon = (order: readonly string[], below: string | undefined, ids: readonly string[]): string[] => {
  const others = order.filter((id) => !ids.includes(id));
  const place = below === undefined ? 0 : others.indexOf(below) + 1;
  return [...others.slice(0, place), ...ids, ...others.slice(place)];
};

/**
 * Puts people who are new in a scene in front of the people who are there already. If there are none, they go in front
 * of the background. Behind what the scene is there for, they are only heard.
 */
const withNewPeople = (state: StudioState, { people, screens }: Present, isOpened: boolean): StudioState => {
  const order = orderedLayerIds(state);
  const present = people.flatMap(({ items }) => idsOf(items));
  const newcomers = order.filter((id) => present.includes(id) && !state.stagePlan?.people.includes(id));
  const known = idsOf([...state.cameraSources, ...state.remoteSources]).filter(
    (id) => !newcomers.includes(id) && !screens.some((screen) => screen.id === id),
  );
  const walls = wallsOf(state, isOpened);
  const below = order.findLast((id) => known.includes(id)) ?? order.findLast((id) => walls.includes(id));
  if (newcomers.length === 0 || below === undefined) return state;
  const hidden = newcomers.filter((id) => order.indexOf(id) < order.indexOf(below));
  return withOrder(state, order, insertedUpon(order, below, hidden));
};

/**
 * Puts new screens, and screens that cover somebody, directly behind the people and in front of the background. This
 * also works while no camera is on.
 */
const withScreensBeneath = (state: StudioState, { people, screens }: Present, isOpened: boolean): StudioState => {
  const isKnown = (id: string) => state.stagePlan?.screens.includes(id) ?? false;
  const isScreen = (id: string) => screens.some((screen) => screen.id === id);
  const order = orderedLayerIds(state);
  const seen = people.flatMap(({ items }) => idsOf(items));
  const faces = seen.length > 0 ? seen : idsOf([...state.cameraSources, ...state.remoteSources]);
  const lowest = order.findIndex((id) => faces.includes(id) && !isScreen(id));
  const sinking = order.filter((id, index) => isScreen(id) && ((lowest >= 0 && index > lowest) || !isKnown(id)));
  if (sinking.length === 0) return state;
  const walls = wallsOf(state, isOpened);
  const others = order.filter((id) => !sinking.includes(id));
  const below =
    lowest < 0 ? others.findLast((id) => walls.includes(id)) : others[others.indexOf(order[lowest] ?? '') - 1];
  return withOrder(state, order, insertedUpon(order, below, sinking));
};

/** Changes the order of the layers so that neither a background nor a screen hides newcomers. */
export const withNewcomersInSight = (state: StudioState, present: Present, isOpened: boolean): StudioState =>
  withScreensBeneath(withNewPeople(state, present, isOpened), present, isOpened);
