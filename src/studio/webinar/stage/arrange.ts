import {
  type Box,
  type CanvasSource,
  cropToAspect,
  designFrameFor,
  fullCrop,
  type SourceBox,
  type StageItem,
  type StagePlan,
  sameCrop,
} from '../../composition';
import { keepUnchanged } from '../../remote';
import type { StudioState } from '../../runtime';
import { castStage, type OnStage, type Wishes } from './cast';
import type { Present } from './present';
import { backgroundsOf, withNewcomersInSight } from './stacking';
import { layoutStage, type Tile, type Tiles } from './tiles';

export type Arranged = {
  state: StudioState;
  /** The ids of the layers that this arrangement has moved. */
  placed: ReadonlySet<string>;
  onStage: OnStage;
};

const isSameBox = (a: Partial<Box>, b: Box): boolean =>
  (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs((a[side] ?? -1) - b[side]) <= 1);

type Layer = CanvasSource & { fillFrame?: boolean };

/**
 * Puts a layer into its tile. The host's picture is cropped to the tile, a guest is shown whole, and a screen keeps the
 * operator's crop. `wasFilled`: the stage, not the operator, had made the screen fill its box.
 */
const inTile = <Each extends Layer>(
  layer: Each,
  { isCovered = false, ...box }: Tile,
  item: StageItem,
  wasFilled: boolean,
): Each => {
  const crop = item.kind === 'host' ? (cropToAspect(item.aspect, box.w / box.h) ?? fullCrop()) : fullCrop();
  const place: SourceBox & { fillFrame?: boolean } =
    item.kind === 'screen'
      ? { ...box, fillFrame: isCovered || (layer.fillFrame === true && !wasFilled) }
      : { ...box, crop };
  const isThere =
    isSameBox(layer, box) &&
    (place.crop === undefined || sameCrop(layer.crop, place.crop, 0.002)) &&
    (layer.fillFrame ?? false) === (place.fillFrame ?? false);
  return isThere ? layer : { ...layer, ...place };
};

const isOfSameCast = (plan: StagePlan, next: StagePlan): boolean =>
  plan.mode === next.mode &&
  plan.orientation === next.orientation &&
  plan.items.length === next.items.length &&
  next.items.every(({ id }) => plan.items.some((item) => item.id === id));

const tilesOf = ({ mode, orientation, items }: StagePlan): Tiles =>
  layoutStage(mode, designFrameFor(orientation), items);

/**
 * Keeps the shape of each known item, so that cropping a screen does not move it. The new shape counts the next time.
 */
const withKnownShapes = (before: StagePlan, next: StagePlan): StagePlan => ({
  ...next,
  items: next.items.map(
    (item) => before.items.find(({ id, aspect }) => id === item.id && aspect === item.aspect) ?? item,
  ),
});

/** Gives the host's new camera the place of the previous one, whatever its shape. */
const withHostInPlace = (state: StudioState, host: StageItem | undefined) => {
  const { stagePlan, cameraSources } = state;
  const before = stagePlan?.items.find(({ kind }) => kind === 'host');
  const place = cameraSources.find(({ id }) => id === before?.id);
  if (!stagePlan || !host || !place || (before?.id === host.id && before.aspect === host.aspect))
    return { state, isHostPlaced: false };
  const { x, y, w, h } = place;
  const placed: StudioState = {
    ...state,
    cameraSources: cameraSources.map((camera) =>
      camera.id === host.id ? inTile(camera, { x, y, w, h }, host, false) : camera,
    ),
    stagePlan: { ...stagePlan, items: stagePlan.items.map((item) => (item === before ? host : item)) },
  };
  return { state: placed, isHostPlaced: true };
};

type Planned = {
  plan: StagePlan;
  tiles: Tiles;
  /** The items that get another tile than before: all of them if somebody has come or gone. */
  moved: readonly StageItem[];
  onStage: OnStage;
};

const planStage = (state: StudioState, present: Present, wishes: Wishes): Planned => {
  const { stagePlan: before, orientation, screenShares, remoteSources, cameraSources } = state;
  const { mode, items: cast, onStage } = castStage(present.people, present.screens, wishes);
  const { mainSpeakerId, spotlight, gallery, cameraId, talkers, screenFirst } = wishes;

  const isThere = (id: string) =>
    [...screenShares, ...remoteSources, ...cameraSources].some((layer) => layer.id === id);
  const faces = present.people.flatMap(({ items }) => items.map(({ id }) => id));
  const screens = present.screens.map(({ id }) => id);
  const [main, ...further] = screens.filter((id) => cast.some((item) => item.id === id));
  const stacked = before?.stacked.filter((id) => isThere(id) && id !== main) ?? [];
  const fresh: StagePlan = {
    mode,
    orientation,
    items: cast.map(({ id, kind, aspect, shape }) => ({ id, kind, aspect, shape })),
    screens: [...new Set([...(before?.screens.filter(isThere) ?? []), ...screens])],
    stacked: [...new Set([...stacked, ...further])],
    people: [...new Set([...(before?.people.filter(isThere) ?? []), ...faces])],
    backgrounds: backgroundsOf(state, present),
    wishes: { mainSpeakerId, spotlight, gallery, cameraId, talkers, screenFirst },
  };
  const known = before && isOfSameCast(before, fresh) ? before : undefined;
  const plan = known ? withKnownShapes(known, fresh) : fresh;
  const tiles = tilesOf(plan);
  const tilesBefore = known && tilesOf(known);

  /** `withKnownShapes` has kept the earlier item if its shape is the same. */
  const hasNewShape = (item: StageItem) => !known?.items.includes(item);
  /** A guest who has left and come back while another scene was open has a new layer, which is not in its tile yet. */
  const isBack = ({ id }: StageItem) => remoteSources.some((layer) => layer.id === id && layer.offStage);
  const isMoved = (item: StageItem): boolean => {
    const was = tilesBefore?.get(item.id);
    const tile = tiles.get(item.id);
    const isAsBefore = was && tile && isSameBox(was, tile) && !hasNewShape(item) && !isBack(item);
    const isLeftToOperator = further.includes(item.id) && stacked.includes(item.id);
    return tile !== undefined && !isAsBefore && !isLeftToOperator;
  };
  return { plan, tiles, moved: plan.items.filter(isMoved), onStage };
};

/**
 * Arranges the canvas for the people who are there now. Returns the same state if nothing changes. `isOpened`: this scene
 * has just come onto the canvas.
 */
export const arrangeStage = (given: StudioState, present: Present, wishes: Wishes, isOpened: boolean): Arranged => {
  const host = present.people.find(({ isHost }) => isHost)?.items[0];
  const { state: withHost, isHostPlaced } = withHostInPlace(given, host);
  const state = withNewcomersInSight(withHost, present, isOpened);
  const { stagePlan: before, cameraSources, remoteSources, screenShares } = state;
  const { plan, tiles, moved, onStage } = planStage(state, present, wishes);
  const tilesBefore = before && tilesOf(before);

  const arranged = <Each extends Layer>(layers: Each[]): Each[] => {
    const changed = layers.map((layer) => {
      const tile = tiles.get(layer.id);
      const item = moved.find(({ id }) => id === layer.id);
      const wasFilled = tilesBefore?.get(layer.id)?.isCovered ?? false;
      const placed = tile && item ? inTile(layer, tile, item, wasFilled) : layer;
      return (placed.offStage ?? false) === !tile ? placed : { ...placed, offStage: !tile };
    });
    return changed.every((layer, index) => layer === layers[index]) ? layers : changed;
  };
  const next = {
    cameraSources: arranged(cameraSources),
    remoteSources: arranged(remoteSources),
    screenShares: arranged(screenShares),
    stagePlan: keepUnchanged(before ?? undefined, plan),
  };
  const isNews = (Object.keys(next) as (keyof typeof next)[]).some((field) => next[field] !== state[field]);
  return {
    state: isNews ? { ...state, ...next } : state,
    placed: new Set([...moved, ...(host && isHostPlaced ? [host] : [])].map(({ id }) => id)),
    onStage,
  };
};
