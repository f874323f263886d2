import type { MediaKind } from '../../../../bridge/media/media';
import {
  type Box,
  type CanvasSource,
  type Composition,
  defaultMediaPlaybackSettings,
  designFrameFor,
  fitBoxToPicture,
  isLayerSeen,
  layersInOrder,
  type MediaMetadata,
  type MediaPlaybackSettings,
  type MediaSource,
  normalizeMediaPlaybackSettings,
  type Orientation,
  orderedLayerIds,
  remapLayerBox,
  type SourceBox,
} from '../../composition';
import { filtersNeedTransparency } from '../../filters';
import type { StudioState } from '../../runtime';
import {
  canvasOfScene,
  changeEveryCanvas,
  changeLayer,
  nextNumberedName,
  patchRecord,
  withLayerInFront,
} from '../../scenes';
import { isLooping, playableOf } from '../transport/playback';
import { hiddenAtEnd, isActive, isReplayTime, mediaVisibilityMode } from './clipUses';

export const MEDIA_NAME_MAX_CHARS = 80;

export type NewClip = {
  filePath: string;
  kind: MediaKind;
  metadata: MediaMetadata;
  name?: string;
  settings?: Partial<MediaPlaybackSettings>;
  crop?: SourceBox['crop'];
  /** The clip's box when it was last used, and the orientation of the canvas then. */
  box?: Box & { orientation?: Orientation };
};

export const newMediaId = (): string =>
  `media-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;

const roundedBox = ({ x, y, w, h }: SourceBox) => ({
  x: Math.round(x),
  y: Math.round(y),
  w: Math.round(w),
  h: Math.round(h),
});

/** The largest box in the shape of the video. */
const videoBox = ({ width, height }: MediaMetadata, orientation: Orientation) => {
  const frame = designFrameFor(orientation);
  const whole = { x: 0, y: 0, w: frame.width, h: frame.height };
  if (width > 0 && height > 0) return roundedBox(fitBoxToPicture(whole, { width, height }));
  return roundedBox({ x: 0.15 * whole.w, y: 0.15 * whole.h, w: 0.7 * whole.w, h: 0.7 * whole.h });
};

/** The box of the last time. If its orientation is unknown, it only counts if it lies within the frame. */
const rememberedBox = ({ orientation: from, ...box }: NonNullable<NewClip['box']>, orientation: Orientation) => {
  if (from) return from === orientation ? box : remapLayerBox(box, from, orientation);
  const { width, height } = designFrameFor(orientation);
  return box.x >= 0 && box.y >= 0 && box.x + box.w <= width && box.y + box.h <= height ? box : undefined;
};

/** The player of an audio clip starts in the upper left corner, below the one before. There it covers no title. */
const audioPlace = (present: readonly MediaSource[], orientation: Orientation) => {
  const { width, height } = designFrameFor(orientation);
  const above = present.filter(({ kind }) => kind === 'audio').length;
  return { x: Math.round(0.03 * width), y: Math.round((0.05 + 0.07 * above) * height), w: 0, h: 0 };
};

const isReplay = (film: MediaSource): boolean => film.playsOnce === true && !isLooping(playableOf(film).settings);

/**
 * Adds a clip to the canvas. During a show, a film is usually a replay: it plays once, and switches off an earlier one,
 * unless viewers see that at this moment.
 */
export const withNewClip = (state: StudioState, id: string, clip: NewClip, onVero: Composition): StudioState => {
  const { filePath, kind, metadata, name, crop, box } = clip;
  const { mediaSources, orientation } = state;
  // What was cut to fill one format is a strip in the other.
  const isCutElsewhere = crop !== undefined && box?.orientation !== undefined && box.orientation !== orientation;
  const settings = normalizeMediaPlaybackSettings({ ...defaultMediaPlaybackSettings(), ...clip.settings });
  const playsOnce = isReplayTime(state) && kind === 'video' && !isLooping(settings);
  const isOnVero = (film: MediaSource) => onVero.mediaSources.some((taken) => taken.id === film.id && isActive(taken));
  const others = mediaSources.map((film) =>
    playsOnce && isReplay(film) && !isOnVero(film) ? { ...film, visible: false } : film,
  );
  const trimmed = mediaSources.map((source) => ({ name: source.name.trim() }));
  const source: MediaSource = {
    id,
    name:
      name?.trim().slice(0, MEDIA_NAME_MAX_CHARS) || nextNumberedName(kind === 'audio' ? 'Audio' : 'Video', trimmed),
    filePath,
    kind,
    metadata,
    settings,
    positionSec: settings.startSec,
    visible: true,
    enabled: true,
    rotation: 0,
    ...(playsOnce && { playsOnce }),
    ...(kind === 'audio'
      ? audioPlace(mediaSources, orientation)
      : (box && !isCutElsewhere && rememberedBox(box, orientation)) || videoBox(metadata, orientation)),
    ...(crop && !isCutElsewhere && { crop }),
  };
  const added = { ...state, mediaSources: [...others, source] };
  return kind === 'audio' ? added : withLayerInFront(added, id);
};

/** Changes a clip on the canvas and in every scene: the same clip may stand in several. */
export const changeClipEverywhere = (
  state: StudioState,
  id: string,
  change: (source: MediaSource) => MediaSource,
): StudioState => changeEveryCanvas(state, (canvas) => changeLayer(canvas, 'mediaSources', id, change));

/** The clips of a scene, which may be open. */
export const clipsInScene = (state: StudioState, sceneId: string): MediaSource[] =>
  canvasOfScene(state, sceneId)?.mediaSources ?? [];

const withFilms = <Canvas extends Composition>(
  canvas: Canvas,
  isMeant: (film: MediaSource) => boolean,
  fields: Partial<MediaSource>,
): Canvas => {
  if (!canvas.mediaSources.some(isMeant)) return canvas;
  return { ...canvas, mediaSources: canvas.mediaSources.map((one) => (isMeant(one) ? { ...one, ...fields } : one)) };
};

/** Shows the films again that have hidden themselves at their end, except those that stay hidden. */
export const withFilmsBack =
  (staysHidden: (id: string) => boolean) =>
  <Canvas extends Composition>(canvas: Canvas): Canvas =>
    withFilms(canvas, ({ id, isOver }) => isOver === true && !staysHidden(id), { visible: true, isOver: false });

const covers = (front: MediaSource, behind: Box): boolean =>
  !front.rotation &&
  !filtersNeedTransparency(front.filters) &&
  front.x <= behind.x &&
  front.y <= behind.y &&
  front.x + front.w >= behind.x + behind.w &&
  front.y + front.h >= behind.y + behind.h;

const isClip = (layer: CanvasSource): layer is MediaSource => 'filePath' in layer;
const isFilmShown = (clip: MediaSource): boolean => clip.kind === 'video' && mediaVisibilityMode(clip) === 'on';

/** The films in front of this layer that hide it. Only its sound is noticed. */
const filmsCovering = (canvas: Composition, layer: CanvasSource): MediaSource[] => {
  if (!(isClip(layer) ? isFilmShown(layer) : isLayerSeen(layer))) return [];
  const order = orderedLayerIds(canvas);
  return canvas.mediaSources.filter(
    (front) => isFilmShown(front) && order.indexOf(front.id) > order.indexOf(layer.id) && covers(front, layer),
  );
};

const beginsWithScene = (film: MediaSource): boolean => {
  const { settings } = playableOf(film);
  return !film.playsOnce && !isLooping(settings) && settings.autoPlay !== 'off';
};

/**
 * All films that are on begin when their scene returns, also those that nobody sees behind another one. A replay makes
 * way for the films of the scene and for a later replay, unless it has yet to be seen. Once it is over, it also makes way
 * for the live picture.
 */
export const withoutReplaysInTheWay =
  (wasOnVero: (id: string) => boolean, isOver: (film: MediaSource) => boolean) =>
  <Canvas extends Composition>(canvas: Canvas): Canvas => {
    const films = canvas.mediaSources.filter(beginsWithScene);
    const live = [...canvas.cameraSources, ...canvas.screenShares, ...canvas.remoteSources];
    const coversOneOf = (film: MediaSource, layers: readonly CanvasSource[]) =>
      layers.some((layer) => filmsCovering(canvas, layer).includes(film));
    const isInTheWay = (film: MediaSource) =>
      coversOneOf(film, films) || filmsCovering(canvas, film).length > 0 || (isOver(film) && coversOneOf(film, live));
    return withFilms(canvas, (film) => isReplay(film) && wasOnVero(film.id) && isInTheWay(film), { visible: false });
  };

/** A film has been started, or somebody has come: films that cover them with their last frame hide themselves. */
export const withWayFor =
  (id: string, isOver: (film: MediaSource) => boolean) =>
  <Canvas extends Composition>(canvas: Canvas): Canvas => {
    const layer = layersInOrder(canvas).find((one) => one.id === id);
    if (!layer || (isClip(layer) && isLooping(playableOf(layer).settings))) return canvas;
    return filmsCovering(canvas, layer)
      .filter(isOver)
      .reduce((changed, front) => changeLayer(changed, 'mediaSources', front.id, hiddenAtEnd), canvas);
  };

/** A replay that is on when a show begins is a film of its scene, unless it is left over from an earlier show. */
export const withFilmsOfScene =
  (isLeftOver: (film: MediaSource) => boolean) =>
  <Canvas extends Composition>(canvas: Canvas): Canvas =>
    withFilms(canvas, (film) => film.playsOnce === true && isActive(film) && !isLeftOver(film), { playsOnce: false });

/**
 * Gives each clip the same file and settings in all scenes. Otherwise a clip on Vero would show another film, or change
 * its speed, when another scene is chosen for Preview.
 */
export const withSettingsEverywhere = (state: StudioState): StudioState =>
  state.mediaSources.reduce(
    (all, { id, settings, filePath, metadata, missing, error }) =>
      changeClipEverywhere(all, id, (source) => patchRecord(source, { settings, filePath, metadata, missing, error })),
    state,
  );
