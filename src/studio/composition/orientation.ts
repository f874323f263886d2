import { type CropMap, cropMap, normalizeCrop } from './crop';
import { type Box, normalizeBox, type Orientation } from './frame';
import { DEFAULT_OVERLAY_BOXES, OVERLAY_BOX_KEYS, type OverlayKey } from './overlays';
import { type BoxMap, recallBox, remapLayerBox, remapOverlayBox, turnLayer } from './remap';
import type { CameraSource, CanvasSource, Composition, MediaSource, ScreenSource, TextSource } from './sources';
import { rescaleFontSize } from './textStyle';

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
  /** The shapes of the cameras' pictures when their crops were made. */
  cameraAspects?: Record<string, number>;
  overlays?: Partial<Record<OverlayKey, Box>>;
};
export type AspectLayouts = Record<Orientation, OrientationLayout>;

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

const boxesOf = (layers: readonly CanvasSource[], orientation: Orientation): BoxMap =>
  Object.fromEntries(layers.map((layer) => [layer.id, normalizeBox(layer, orientation)]));

const layoutOf = (composition: Composition, orientation: Orientation): OrientationLayout => ({
  camera: normalizeBox(composition.cameraBox, orientation),
  image: normalizeBox(composition.imageBox, orientation),
  images: boxesOf(composition.imageLayers, orientation),
  screens: boxesOf(composition.screenShares, orientation),
  cameras: boxesOf(composition.cameraSources, orientation),
  remotes: boxesOf(composition.remoteSources, orientation),
  media: boxesOf(composition.mediaSources.filter(isSeen), orientation),
  webs: boxesOf(composition.webSources, orientation),
  texts: boxesOf(composition.textSources, orientation),
  imageCrops: cropMap(composition.imageLayers),
  screenCrops: cropMap(composition.screenShares),
  cameraCrops: cropMap(composition.cameraSources),
  remoteCrops: cropMap(composition.remoteSources),
  mediaCrops: cropMap(composition.mediaSources.filter(isSeen)),
  webCrops: cropMap(composition.webSources),
  textFontSizes: Object.fromEntries(composition.textSources.map(({ id, style }) => [id, style.fontSize])),
  cameraAspects: Object.fromEntries(
    composition.cameraSources.flatMap(({ id, aspect }) => (aspect ? [[id, aspect]] : [])),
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

/**
 * Turns a canvas into the other orientation. Layers return to the places that they last had there. Strokes do not
 * change, because their points are fractions of the frame.
 */
export const turnComposition = <Canvas extends Composition>(
  composition: Canvas,
  layouts: AspectLayouts,
  to: Orientation,
): { composition: Canvas; aspectLayouts: AspectLayouts } => {
  const from = composition.orientation;
  if (from === to) return { composition, aspectLayouts: layouts };
  const saved = layouts[to];

  const turn =
    (boxes?: BoxMap, crops?: CropMap) =>
    <Layer extends CanvasSource>(layer: Layer): Layer => ({
      ...turnLayer(layer, boxes, from, to),
      crop: normalizeCrop(crops?.[layer.id] ?? layer.crop),
    });
  const turnMedia = turn(saved.media, saved.mediaCrops);

  /** A text is scaled with its box, so that its lines break in the same places. */
  const turnText = (text: TextSource): TextSource => {
    const turned = turnLayer(text, saved.texts, from, to);
    const fontSize = saved.textFontSizes?.[text.id] ?? rescaleFontSize(text.style.fontSize, text.h, turned.h);
    return { ...turned, style: { ...text.style, fontSize } };
  };

  const turnOverlay = (key: OverlayKey): Box => {
    const remembered = saved.overlays?.[key];
    if (remembered) return recallBox(remembered, to);
    const box = composition.overlayBoxes[key] ?? DEFAULT_OVERLAY_BOXES[from][key];
    return isDefaultOverlay(key, box, from) ? { ...DEFAULT_OVERLAY_BOXES[to][key] } : remapOverlayBox(box, from, to);
  };

  const turnCamera = (camera: CameraSource): CameraSource => {
    const turned = turn(saved.cameras, saved.cameraCrops)(camera);
    const aspect = saved.cameraAspects?.[camera.id];
    return aspect ? { ...turned, aspect } : turned;
  };

  const turnScreen = (share: ScreenSource): ScreenSource => {
    const turned = turn(saved.screens, saved.screenCrops)(share);
    const { fillFrameRestoreBox: kept } = share;
    return kept ? { ...turned, fillFrameRestoreBox: { ...kept, ...remapLayerBox(kept, from, to) } } : turned;
  };

  const turned: Canvas = {
    ...composition,
    orientation: to,
    cameraBox: saved.camera ? recallBox(saved.camera, to) : remapOverlayBox(composition.cameraBox, from, to),
    imageBox: {
      ...composition.imageBox,
      ...(saved.image ? recallBox(saved.image, to) : remapLayerBox(composition.imageBox, from, to)),
    },
    overlayBoxes: Object.fromEntries(OVERLAY_BOX_KEYS.map((key) => [key, turnOverlay(key)])),
    imageLayers: composition.imageLayers.map(turn(saved.images, saved.imageCrops)),
    screenShares: composition.screenShares.map(turnScreen),
    cameraSources: composition.cameraSources.map(turnCamera),
    remoteSources: composition.remoteSources.map(turn(saved.remotes, saved.remoteCrops)),
    mediaSources: composition.mediaSources.map((source) => (isSeen(source) ? turnMedia(source) : source)),
    webSources: composition.webSources.map(turn(saved.webs, saved.webCrops)),
    textSources: composition.textSources.map(turnText),
  };
  return {
    composition: turned,
    aspectLayouts: {
      ...layouts,
      [from]: remember(layouts[from], layoutOf(composition, from)),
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
