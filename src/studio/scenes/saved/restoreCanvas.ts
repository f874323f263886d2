/*
 * Rebuilds canvases, scenes and layouts from saved data of unknown shape. Values are read field by
 * field, and what cannot be used gets a default or is left out. `restoreScenes` first has the
 * cameras migrated, then passes each composition to `restoreCanvas`, which hands the layer lists
 * to the functions of `savedSources`. `reopenedCanvas` sends a live canvas through the same saving
 * and restoring.
 */
import { fieldsOf, isRecord } from '../../../../bridge/reading';
import {
  type AspectLayouts,
  type Composition,
  defaultOverlayBoxes,
  finiteOr,
  migrateSceneCameras,
  normalizeCameraBox,
  type Orientation,
  type OrientationLayout,
  orientationOf,
  restoreStagePlan,
  type SourceFlags,
  type UnknownRecord,
} from '../../composition';
import { entriesLike, isBox, membersLike, restoreBox, type StudioState } from '../../runtime';
import {
  restoreImages,
  restoreMediaSources,
  restorePlaceBeforeFill,
  restoreRemoteSources,
  restoreScreenShares,
  restoreStrokes,
  restoreTextSources,
  restoreWebSources,
  serializeCanvas,
} from './savedSources';

/**
 * These are the flags for a key without usual ones, and also the pattern that tells `membersLike`
 * which type each flag must have.
 */
const NO_FLAGS: SourceFlags = { enabled: false, visible: false, locked: false };

/**
 * The keys of both sides are kept, and a saved flag wins over the usual one. If the usual flags
 * are enabled and visible and only `visible: false` was saved, the source stays enabled and is
 * hidden.
 */
export const restoreFlags = (saved: unknown, usual: StudioState['sources'] = {}): StudioState['sources'] =>
  Object.fromEntries(
    Object.entries({ ...usual, ...fieldsOf(saved) }).map(([key, flags]) => [
      key,
      { ...(usual[key] ?? NO_FLAGS), ...membersLike(NO_FLAGS, flags) },
    ]),
  );

/**
 * If something is missing or broken in a saved canvas, it gets the value of a new one. Cameras are restored separately.
 */
export const restoreCanvas = (
  saved: UnknownRecord,
  orientation: Orientation,
): Omit<Composition, 'cameraSources' | 'sources' | 'continuousBackgroundSourceId' | 'layerOrder'> => {
  // Below, the keys come from the default boxes and not from here. A saved box with an unknown key
  // is dropped, and a missing one gets the default place for this orientation.
  const overlayBoxes = fieldsOf(saved.overlayBoxes);
  return {
    orientation,
    cameraBox: normalizeCameraBox(saved.cameraBox),
    imageBox: restoreBox(saved.imageBox, { x: 128, y: 93, w: 277, h: 156, rotation: 0 }),
    imageLayers: restoreImages(saved.imageLayers),
    overlayBoxes: Object.fromEntries(
      Object.entries(defaultOverlayBoxes(orientation)).map(([key, box]) => [key, restoreBox(overlayBoxes[key], box)]),
    ) as Composition['overlayBoxes'],
    sourceAssetNames: entriesLike('', saved.sourceAssetNames),
    drawingStrokes: restoreStrokes(saved.drawingStrokes),
    screenShares: restoreScreenShares(saved.screenShares),
    webSources: restoreWebSources(saved.webSources),
    mediaSources: restoreMediaSources(saved.mediaSources),
    textSources: restoreTextSources(saved.textSources),
    remoteSources: restoreRemoteSources(saved.remoteSources),
  };
};

/** The canvas of a page that has ended. Its captures have ended, too, and wait to be found again. */
export const reopenedCanvas = (canvas: Composition): Composition => {
  // Fields that `restoreCanvas` does not return, such as the cameras and the layer order, come
  // from the written form. The restored fields must be spread last to replace the written ones.
  const written = serializeCanvas(canvas);
  return { ...written, ...restoreCanvas({ ...written }, canvas.orientation) };
};

/**
 * Keys are kept as they are, so `read` has to supply a value even when the fields it looks for are
 * missing.
 */
const valuesOf = <Value>(saved: unknown, read: (value: UnknownRecord) => Value): Record<string, Value> =>
  Object.fromEntries(Object.entries(fieldsOf(saved)).map(([id, value]) => [id, read(fieldsOf(value))]));

const restoreLayout = (saved: UnknownRecord): OrientationLayout => {
  // The four named fields have shapes of their own. Whatever remains is taken as boxes by id,
  // grouped by kind, so a new layout field of another shape must be named here too, or its entries
  // are filtered out as broken boxes.
  const { camera, image, textFontSizes, screenFillings, ...maps } = saved;
  const places = Object.entries(maps).map(([kind, boxes]) => [
    kind,
    Object.fromEntries(Object.entries(fieldsOf(boxes)).filter(([, box]) => isBox(box))),
  ]);
  // A field that fails its check is left out and not set to undefined, because spreading `false`
  // adds nothing.
  return {
    ...Object.fromEntries(places),
    ...(isBox(camera) && { camera }),
    ...(isBox(image) && { image }),
    ...(isRecord(textFontSizes) && { textFontSizes: entriesLike(0, textFontSizes) }),
    ...(isRecord(screenFillings) && {
      screenFillings: valuesOf(screenFillings, ({ fillFrame, fillFrameRestoreBox }) => ({
        fillFrame: fillFrame === true,
        fillFrameRestoreBox: restorePlaceBeforeFill(fillFrameRestoreBox),
      })),
    }),
  };
};

/**
 * Both orientations are present in the result, so code that reads a layout need not check for a
 * missing one.
 */
export const restoreAspectLayouts = (saved: unknown): AspectLayouts => {
  const { landscape, portrait } = fieldsOf(saved);
  return { landscape: restoreLayout(fieldsOf(landscape)), portrait: restoreLayout(fieldsOf(portrait)) };
};

type SceneOptions = Parameters<typeof migrateSceneCameras>[1];

export const restoreScenes = (saved: unknown, options: SceneOptions): StudioState['scenes'] =>
  migrateSceneCameras(saved, options).flatMap((scene, index) => {
    // The fields named here are checked one by one below. Those in `others` are passed on as they
    // were saved.
    const { id, name, createdAt, updatedAt, durationSec, aspectLayouts, stagePlan, ...others } = scene as UnknownRecord;
    // Without an id a scene could not be opened or found, so the empty array makes `flatMap` drop
    // it. The index still counts it: if the first of two scenes is dropped, a nameless second one
    // is called "Scene 2".
    if (typeof id !== 'string' || !id) return [];
    const { composition } = scene;
    // In the composition below, the saved fields come first and the restored ones replace them.
    // Cameras and layer order are not among the restored ones, so they stay as the migration left
    // them.
    return {
      ...others,
      id,
      name: typeof name === 'string' && name ? name : `Scene ${index + 1}`,
      createdAt: finiteOr(createdAt, 0),
      updatedAt: finiteOr(updatedAt, 0),
      ...(finiteOr(durationSec, 0) > 0 && { durationSec: finiteOr(durationSec, 0) }),
      ...(isRecord(aspectLayouts) && { aspectLayouts: restoreAspectLayouts(aspectLayouts) }),
      ...(isRecord(stagePlan) && { stagePlan: restoreStagePlan(stagePlan) }),
      composition: {
        ...(composition as unknown as Composition),
        ...restoreCanvas(composition, orientationOf(composition.orientation)),
        continuousBackgroundSourceId: null,
        sources: restoreFlags(composition.sources),
      },
    };
  });
