import { arrangementOf } from './arrangements';
import { type CropMap, cropMap, FULL_CROP, fitBoxToPicture, normalizeCrop, sameCrop } from './crop';
import {
  type Box,
  boxOf,
  denormalizeBox,
  designFrameFor,
  frameBox,
  normalizeBox,
  type Orientation,
  offFrameEdge,
  type Size,
} from './frame';
import { LAYER_LISTS } from './layerLists';
import { seenLayersInOrder } from './layerOrder';
import { refilledBox } from './newLayers';
import { DEFAULT_OVERLAY_BOXES, OVERLAY_BOX_KEYS, type OverlayKey } from './overlays';
import { plateOf } from './plates';
import { type BoxMap, recallBox, remapLayerBox, remapOverlayBox, turnLayer } from './remap';
import { isLargest, seenGuest, shapeArrangedFor } from './seen';
import type {
  CanvasSource,
  Composition,
  LayerList,
  LayerLists,
  MediaSource,
  RemoteSource,
  ScreenSource,
  TextSource,
} from './sources';
import { textBoxOfHeight } from './textSources';
import { rescaleFontSize } from './textStyle';

/** Whether a share covers its box, and what it returns to. */
type Filling = Pick<ScreenSource, 'fillFrame' | 'fillFrameRestoreBox'>;

/**
 * The places of all layers when an orientation was last left: boxes in fractions of the frame, crops, and sizes of
 * texts.
 */
export type OrientationLayout = {
  /** The only camera and the only picture of old workspaces. */
  camera?: Box;
  image?: Box;
  images?: BoxMap;
  screens?: BoxMap;
  cameras?: BoxMap;
  remotes?: BoxMap;
  media?: BoxMap;
  webs?: BoxMap;
  texts?: BoxMap;
  imageCrops?: CropMap;
  screenCrops?: CropMap;
  cameraCrops?: CropMap;
  remoteCrops?: CropMap;
  mediaCrops?: CropMap;
  webCrops?: CropMap;
  textFontSizes?: Record<string, number>;
  screenFillings?: Record<string, Filling>;
  overlays?: Partial<Record<OverlayKey, Box>>;
};
export type AspectLayouts = Record<Orientation, OrientationLayout>;

/** Where the places and the crops of each kind of layer are remembered. A text is never cropped. */
const REMEMBERED_IN = {
  screenShares: { boxes: 'screens', crops: 'screenCrops' },
  cameraSources: { boxes: 'cameras', crops: 'cameraCrops' },
  remoteSources: { boxes: 'remotes', crops: 'remoteCrops' },
  imageLayers: { boxes: 'images', crops: 'imageCrops' },
  mediaSources: { boxes: 'media', crops: 'mediaCrops' },
  webSources: { boxes: 'webs', crops: 'webCrops' },
  textSources: { boxes: 'texts' },
} as const satisfies Record<LayerList, { boxes: keyof OrientationLayout; crops?: keyof OrientationLayout }>;

export const emptyAspectLayouts = (): AspectLayouts => ({ landscape: {}, portrait: {} });

/** Removes everything that is remembered of a layer. */
export const forgetLayer = ({ landscape, portrait }: AspectLayouts, id: string): AspectLayouts => {
  const forget = (layout: OrientationLayout): OrientationLayout =>
    Object.fromEntries(
      Object.entries(layout).map(([member, byLayer]) => {
        const { [id]: _forgotten, ...others } = byLayer as Record<string, unknown>;
        return [member, others];
      }),
    );
  return { landscape: forget(landscape), portrait: forget(portrait) };
};

/** Restores what was remembered earlier. Only `newLayers`, which have come since, keep what is remembered now. */
export const recallLayouts = (
  earlier: AspectLayouts,
  now: AspectLayouts,
  newLayers: readonly string[],
): AspectLayouts => {
  const recall = (layout: OrientationLayout, later: OrientationLayout): OrientationLayout => {
    const recalled: Record<string, object> = { ...layout };
    for (const [member, byLayer] of Object.entries(later)) {
      const added = Object.entries(byLayer).filter(([id]) => newLayers.includes(id));
      if (added.length > 0) recalled[member] = { ...Object.fromEntries(added), ...recalled[member] };
    }
    return recalled;
  };
  return {
    landscape: recall(earlier.landscape, now.landscape),
    portrait: recall(earlier.portrait, now.portrait),
  };
};

/** An audio file has no place on the canvas. */
const isSeen = ({ kind }: MediaSource): boolean => kind !== 'audio';

/** A text that has moved up is remembered where the operator put it. */
const lowered = ({ raisedFrom, ...text }: TextSource): TextSource =>
  raisedFrom === undefined ? text : { ...text, y: raisedFrom };

/**
 * How much higher a text has become since its canvas came into this orientation, because it has got more lines. In
 * multiples of the size of its letters. A text that was made narrower has its new lines only here.
 */
const linesSince = (
  { texts, textFontSizes }: OrientationLayout,
  text: TextSource,
  orientation: Orientation,
): number => {
  const { fontSize } = text.style;
  const sizeThen = textFontSizes?.[text.id];
  const boxThen = texts?.[text.id];
  if (!sizeThen || !boxThen) return 0;
  const { w, h } = denormalizeBox(boxThen, orientation);
  const isAsWide = Math.abs(text.w / fontSize / (w / sizeThen) - 1) < 0.05;
  const grown = text.h / fontSize - h / sizeThen;
  // Letters have whole sizes, so a height is never exact.
  return isAsWide && Math.abs(grown) > 0.5 ? grown : 0;
};

const boxesOf = (layers: readonly CanvasSource[], orientation: Orientation): BoxMap =>
  Object.fromEntries(layers.map((layer) => [layer.id, normalizeBox(layer, orientation)]));

const placesOf = (composition: Composition, orientation: Orientation): OrientationLayout => {
  const layers: LayerLists = {
    ...composition,
    mediaSources: composition.mediaSources.filter(isSeen),
    textSources: composition.textSources.map(lowered),
  };
  return Object.fromEntries(
    LAYER_LISTS.flatMap((list) => {
      const { boxes, crops } = { crops: undefined, ...REMEMBERED_IN[list] };
      return [[boxes, boxesOf(layers[list], orientation)], ...(crops ? [[crops, cropMap(layers[list])]] : [])];
    }),
  );
};

const layoutOf = (composition: Composition, orientation: Orientation): OrientationLayout => ({
  camera: normalizeBox(composition.cameraBox, orientation),
  image: normalizeBox(composition.imageBox, orientation),
  ...placesOf(composition, orientation),
  textFontSizes: Object.fromEntries(composition.textSources.map(({ id, style }) => [id, style.fontSize])),
  screenFillings: Object.fromEntries(
    composition.screenShares.map(({ id, fillFrame, fillFrameRestoreBox }) => [id, { fillFrame, fillFrameRestoreBox }]),
  ),
  overlays: Object.fromEntries(
    OVERLAY_BOX_KEYS.flatMap((key) => {
      const box = composition.overlayBoxes[key];
      return box ? [[key, normalizeBox(box, orientation)]] : [];
    }),
  ),
});

/** Keeps what is known of missing layers, because undo may bring them back. */
const remember = (known: OrientationLayout, now: OrientationLayout): OrientationLayout =>
  Object.fromEntries(
    (Object.keys(now) as (keyof OrientationLayout)[]).map((member) => [member, { ...known[member], ...now[member] }]),
  );

const isDefaultOverlay = (key: OverlayKey, box: Box, orientation: Orientation): boolean => {
  const { x, y, w, h } = DEFAULT_OVERLAY_BOXES[orientation][key];
  return box.x === x && box.y === y && box.w === w && box.h === h;
};

const isFullFrame = ({ x, y, w, h, rotation }: CanvasSource, { width, height }: Size): boolean =>
  !rotation && x < 1 && y < 1 && x + w > width - 1 && y + h > height - 1;

/**
 * A guest without the height that a wide picture leaves free in their place. In a frame that is less high, it would make
 * them smaller.
 */
const asHighAsSeen = (guest: RemoteSource, orientation: Orientation): RemoteSource => {
  const { y, h } = seenGuest(guest, orientation);
  return guest.rotation ? guest : { ...guest, y, h };
};

/**
 * Turns a canvas into the other orientation. Layers return to the places that they last had there. Strokes do not
 * change, because their points are fractions of the frame.
 */
export const turnComposition = <Canvas extends Composition>(
  given: Canvas,
  layouts: AspectLayouts,
  to: Orientation,
): { composition: Canvas; aspectLayouts: AspectLayouts } => {
  const from = given.orientation;
  if (from === to) return { composition: given, aspectLayouts: layouts };
  const composition = { ...given, remoteSources: given.remoteSources.map((guest) => asHighAsSeen(guest, from)) };
  const saved = layouts[to];

  const frame = designFrameFor(from);
  const plates = new Set(composition.textSources.map(({ id }) => plateOf(composition, id)?.id));
  const order = seenLayersInOrder(composition);
  const isShown = ({ visible }: CanvasSource): boolean => visible !== false;
  /** A guest who is away for now keeps their part of the arrangement. */
  const isAwaited = (layer: CanvasSource): boolean => 'awaits' in layer && layer.awaits !== undefined;
  const layers = order.filter((layer) => isShown(layer) || isAwaited(layer));
  const isBackground = ({ id }: CanvasSource): boolean =>
    order.slice(order.findIndex((layer) => layer.id === id) + 1).some(isShown);

  const remembered: BoxMap = Object.assign({}, ...LAYER_LISTS.map((list) => saved[REMEMBERED_IN[list].boxes]));
  const kindOf = ({ id }: CanvasSource): 'text' | 'person' | 'picture' => {
    if (composition.textSources.some((text) => text.id === id)) return 'text';
    const people = [...composition.cameraSources, ...composition.remoteSources];
    return people.some((person) => person.id === id) ? 'person' : 'picture';
  };
  const keptBy = (layer: CanvasSource): 'size' | 'fraction' =>
    kindOf(layer) === 'text' || plates.has(layer.id) ? 'size' : 'fraction';
  /** What is as large as one frame allows is so in the other one, too. */
  const largestOf = (layer: CanvasSource): Box | undefined =>
    !layer.rotation && keptBy(layer) === 'fraction' && isLargest(layer, from)
      ? fitBoxToPicture(frameBox(to), { width: layer.w, height: layer.h })
      : undefined;
  const standing = layers
    .filter((layer) => !isFullFrame(layer, frame) && !offFrameEdge(layer, frame))
    .map((layer) => {
      const known = remembered[layer.id];
      const recalled = known && recallBox(known, to, layer.rotation);
      const { id } = layer;
      return { id, box: boxOf(layer), kind: kindOf(layer), kept: keptBy(layer), recalled, largest: largestOf(layer) };
    });
  const { tiles, passages } = arrangementOf(standing, from, to);

  const turn =
    (boxes?: BoxMap, crops?: CropMap, fillsAgain: (layer: CanvasSource) => boolean = () => false) =>
    <Layer extends CanvasSource>(layer: Layer): Layer => {
      const isFilled = !boxes?.[layer.id] && isFullFrame(layer, frame) && fillsAgain(layer);
      const filled = isFilled ? frameBox(to) : tiles.get(layer.id);
      if (filled) return { ...layer, ...refilledBox(filled, shapeArrangedFor(layer), normalizeCrop(layer.crop)) };
      const passage = passages.get(layer.id);
      const largest = boxes?.[layer.id] || passage ? undefined : largestOf(layer);
      return {
        ...(largest ? { ...layer, ...largest } : turnLayer(layer, boxes, from, to, passage ?? keptBy(layer))),
        crop: normalizeCrop(crops?.[layer.id] ?? layer.crop),
      };
    };
  const always = () => true;
  /** Viewers have to see the whole of a picture that stands alone. Behind others, it is a background. */
  const unlessWhole = (layer: CanvasSource) => isBackground(layer) || !sameCrop(layer.crop, FULL_CROP);
  const turnMedia = turn(saved.media, saved.mediaCrops, unlessWhole);
  const imageLayers = composition.imageLayers.map(turn(saved.images, saved.imageCrops, unlessWhole));

  /** A text keeps its size, so that viewers can read it. So does its plate, on which it keeps its place. */
  const placeOfText = (text: TextSource): Box => {
    const passage = passages.get(text.id);
    if (passage) return remapLayerBox(text, from, to, passage);
    const plate = plateOf(composition, text.id);
    const turned = imageLayers.find(({ id }) => id === plate?.id);
    if (!plate || !turned) return remapLayerBox(text, from, to, 'size');
    const scale = Math.min(turned.w / plate.w, turned.h / plate.h);
    const across = (text.x + text.w / 2 - plate.x) / plate.w;
    const down = (text.y + text.h / 2 - plate.y) / plate.h;
    const w = text.w * scale;
    const h = text.h * scale;
    return { x: turned.x + across * turned.w - w / 2, y: turned.y + down * turned.h - h / 2, w, h };
  };
  const recallText = (text: TextSource, remembered: Box, fontSize: number): ReturnType<typeof textBoxOfHeight> => {
    const box = recallBox(remembered, to, text.rotation);
    const grown = linesSince(layouts[from], text, from) * fontSize;
    // The first line alone fits into the frame, so it is where the operator put it.
    const { y: first } = recallBox({ ...remembered, h: 0 }, to);
    const isRaised = !text.rotation && first > box.y && !offFrameEdge(box, designFrameFor(to));
    if (!grown && !isRaised) return box;
    const raisedFrom = isRaised ? first : undefined;
    return textBoxOfHeight({ ...box, rotation: text.rotation, raisedFrom }, box.h + grown, designFrameFor(to));
  };
  /** The letters grow and shrink with the box, so that the lines break in the same places. */
  const turnText = (raised: TextSource): TextSource => {
    const text = lowered(raised);
    const remembered = saved.texts?.[text.id];
    const size = saved.textFontSizes?.[text.id];
    const place = remembered ? recallText(text, remembered, size ?? text.style.fontSize) : placeOfText(text);
    const fontSize = size ?? rescaleFontSize(text.style.fontSize, text.h, place.h);
    return { ...text, ...place, style: { ...text.style, fontSize } };
  };

  const turnOverlay = (key: OverlayKey): Box => {
    const remembered = saved.overlays?.[key];
    if (remembered) return recallBox(remembered, to);
    const box = composition.overlayBoxes[key] ?? DEFAULT_OVERLAY_BOXES[from][key];
    return isDefaultOverlay(key, box, from) ? { ...DEFAULT_OVERLAY_BOXES[to][key] } : remapOverlayBox(box, from, to);
  };

  /** A share that fills this frame is shown whole in the other one until the operator fills that, too. */
  const turnScreen = (share: ScreenSource): ScreenSource => {
    const filling = saved.screenFillings?.[share.id];
    const { fillFrame, fillFrameRestoreBox: before } = share;
    const whole = {
      ...share,
      ...(before && boxOf(before)),
      fillFrame: before?.fill ?? false,
      fillFrameRestoreBox: undefined,
    };
    // Earlier versions remembered the filled box alone, in which the whole share would stand between black bars.
    const isPlaceKnown = filling !== undefined || !fillFrame;
    const turned = turn(isPlaceKnown ? saved.screens : undefined, saved.screenCrops)(fillFrame ? whole : share);
    return filling ? { ...turned, ...filling } : turned;
  };

  const layersThere: LayerLists = {
    imageLayers,
    screenShares: composition.screenShares.map(turnScreen),
    cameraSources: composition.cameraSources.map(turn(saved.cameras, saved.cameraCrops, always)),
    remoteSources: composition.remoteSources.map(turn(saved.remotes, saved.remoteCrops, always)),
    mediaSources: composition.mediaSources.map((source) => (isSeen(source) ? turnMedia(source) : source)),
    webSources: composition.webSources.map(turn(saved.webs, saved.webCrops)),
    textSources: composition.textSources.map(turnText),
  };
  const turned: Canvas = {
    ...composition,
    ...layersThere,
    orientation: to,
    cameraBox: saved.camera ? recallBox(saved.camera, to) : remapOverlayBox(composition.cameraBox, from, to),
    imageBox: {
      ...composition.imageBox,
      ...(saved.image ? recallBox(saved.image, to) : remapLayerBox(composition.imageBox, from, to)),
    },
    overlayBoxes: Object.fromEntries(OVERLAY_BOX_KEYS.map((key) => [key, turnOverlay(key)])),
  };
  return {
    composition: turned,
    aspectLayouts: {
      ...layouts,
      [from]: remember(layouts[from], layoutOf(given, from)),
      [to]: remember(saved, layoutOf(turned, to)),
    },
  };
};

type QualityState = Composition & {
  quality: { orientation: Orientation };
  aspectLayouts: AspectLayouts;
  isVero: boolean;
  isStartingVero: boolean;
};

/**
 * The orientation cannot change while something goes out. `isOutputBusy` covers what the state does not show by itself:
 * a broadcast that is stopping, or a recording, which cannot change its shape.
 */
export const applyQualityPatch = <State extends QualityState>(
  state: State,
  patch: Partial<State['quality']>,
  isOutputBusy: boolean,
): State => {
  const current = state.quality.orientation;
  const isHeld = state.isVero || state.isStartingVero || isOutputBusy;
  const orientation = isHeld ? current : (patch.orientation ?? current);
  const next: State = { ...state, quality: { ...state.quality, ...patch, orientation } };
  if (orientation === current) return next;
  const { composition, aspectLayouts } = turnComposition(next, state.aspectLayouts, orientation);
  return { ...composition, aspectLayouts };
};
