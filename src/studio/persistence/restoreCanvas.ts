/*
 * Rebuilds canvases, scenes and the layouts of both orientations from saved values that may have
 * any shape. Scenes first pass through migrateSceneCameras, and their compositions then through
 * restoreCanvas, which does not touch cameras or remote sources. A canvas that is still in memory
 * takes the same way after being serialized, so it comes back as if it had been saved and loaded.
 */
import {
  type Composition,
  defaultOverlayBoxes,
  emptyAspectLayouts,
  isRecord,
  listOf,
  migrateSceneCameras,
  normalizeCameraBox,
  type Orientation,
  orientationOf,
  type SourceBox,
  type UnknownRecord,
} from '../composition';
import type { StudioState } from '../runtime';
import {
  restoreImages,
  restoreMediaSources,
  restoreRemoteSources,
  restoreScreenShares,
  restoreStrokes,
  restoreTextSources,
  restoreWebSources,
  serializeCanvas,
} from './savedSources';

/**
 * Lets callers spread or destructure a value that may be missing or broken.
 */
export const recordOf = (value: unknown): UnknownRecord => (isRecord(value) ? value : {});
export const textsOf = (value: unknown): string[] =>
  listOf(value).filter((entry): entry is string => typeof entry === 'string');

type Boxes = Composition['overlayBoxes'];

/** Whatever is missing or broken in a saved canvas is as on a new one. The cameras have been restored before. */
export const restoreCanvas = (saved: UnknownRecord, orientation: Orientation) => ({
  orientation,
  cameraBox: normalizeCameraBox(saved.cameraBox),
  imageBox: { x: 128, y: 93, w: 277, h: 156, rotation: 0, ...recordOf(saved.imageBox) } as SourceBox,
  imageLayers: restoreImages(saved.imageLayers),
  overlayBoxes: { ...defaultOverlayBoxes(orientation), ...recordOf(saved.overlayBoxes) } as Boxes,
  sourceAssetNames: recordOf(saved.sourceAssetNames) as Record<string, string>,
  drawingStrokes: restoreStrokes(saved.drawingStrokes),
  screenShares: restoreScreenShares(saved.screenShares),
  webSources: restoreWebSources(saved.webSources),
  mediaSources: restoreMediaSources(saved.mediaSources),
  textSources: restoreTextSources(saved.textSources),
});

/** A canvas whose page has ended: its captures have ended as well, and wait to be found again. */
export const reopenedCanvas = (canvas: Composition): Composition => {
  const written = serializeCanvas(canvas);
  // What restoreCanvas does not return, such as cameraSources, stays as written. What it returns
  // must come last to win.
  return { ...written, ...restoreCanvas({ ...written }, canvas.orientation) };
};

export const restoreAspectLayouts = (saved: unknown): StudioState['aspectLayouts'] => {
  const { landscape, portrait } = recordOf(saved);
  // One orientation alone is not enough: if either is no record, both start empty.
  return isRecord(landscape) && isRecord(portrait) ? { landscape, portrait } : emptyAspectLayouts();
};

type SceneOptions = Parameters<typeof migrateSceneCameras>[1];

/**
 * An unnamed scene is numbered by its place before unusable ones are dropped. If the first of two
 * is dropped, the second is still "Scene 2".
 */
export const restoreScenes = (saved: unknown, options: SceneOptions): StudioState['scenes'] =>
  migrateSceneCameras(saved, options).flatMap((scene, index) => {
    // Taken out of `others` so that no unchecked value slips through the spread. Broken layouts
    // are then left out, and a time that is no number becomes 0.
    const { id, name, createdAt, updatedAt, aspectLayouts, ...others } = scene as UnknownRecord;
    if (typeof id !== 'string' || !id) return [];
    const { composition } = scene;
    return {
      ...others,
      id,
      name: typeof name === 'string' && name ? name : `Scene ${index + 1}`,
      createdAt: Number(createdAt) || 0,
      updatedAt: Number(updatedAt) || 0,
      ...(isRecord(aspectLayouts) && { aspectLayouts: restoreAspectLayouts(aspectLayouts) }),
      composition: {
        ...(composition as unknown as Composition),
        ...restoreCanvas(composition, orientationOf(composition.orientation)),
        remoteSources: restoreRemoteSources(composition.remoteSources),
      },
    };
  });
