import { orientationOf } from './frame';
import { backgroundLayerId } from './layerOrder';
import type { Composition, RemoteSource, SourceBox } from './sources';

export const COMPOSITION_FIELDS = [
  'orientation',
  'sources',
  'cameraBox',
  'imageBox',
  'imageLayers',
  'overlayBoxes',
  'sourceAssetNames',
  'drawingStrokes',
  'continuousBackgroundSourceId',
  'screenShares',
  'cameraSources',
  'remoteSources',
  'webSources',
  'mediaSources',
  'textSources',
  'layerOrder',
] as const satisfies (keyof Composition)[];

/** A composition as older versions saved it, without the orientation and the kinds of layers that came later. */
export type StoredComposition = Omit<Composition, 'orientation' | 'webSources' | 'mediaSources' | 'textSources'> &
  Partial<Pick<Composition, 'orientation' | 'webSources' | 'mediaSources' | 'textSources'>>;

const copies = <Item extends object>(items: readonly Item[] | undefined): Item[] =>
  (items ?? []).map((item) => ({ ...item }));

const copyEach = <Value extends object>(map: Readonly<Record<string, Value>>): Record<string, Value> =>
  Object.fromEntries(Object.entries(map).map(([key, value]) => [key, { ...value }]));

/**
 * Copies each layer's own fields. Anything deeper is shared, because it is always replaced and never changed in place.
 */
export const cloneComposition = (composition: StoredComposition): Composition => ({
  orientation: orientationOf(composition.orientation),
  sources: copyEach(composition.sources),
  cameraBox: { ...composition.cameraBox },
  imageBox: { ...composition.imageBox },
  imageLayers: copies(composition.imageLayers),
  overlayBoxes: copyEach(composition.overlayBoxes as Record<string, SourceBox>),
  sourceAssetNames: { ...composition.sourceAssetNames },
  drawingStrokes: composition.drawingStrokes.map((stroke) => ({ ...stroke, points: copies(stroke.points) })),
  continuousBackgroundSourceId: backgroundLayerId(composition),
  screenShares: copies(composition.screenShares),
  cameraSources: copies(composition.cameraSources),
  remoteSources: copies(composition.remoteSources),
  webSources: copies(composition.webSources),
  mediaSources: copies(composition.mediaSources),
  textSources: (composition.textSources ?? []).map((text) => ({ ...text, style: { ...text.style } })),
  layerOrder: [...composition.layerOrder],
});

export const emptyCanvas = () =>
  ({
    imageLayers: [],
    drawingStrokes: [],
    continuousBackgroundSourceId: null,
    screenShares: [],
    cameraSources: [],
    remoteSources: [],
    webSources: [],
    mediaSources: [],
    textSources: [],
    layerOrder: [],
  }) satisfies Partial<Composition>;

/** The blank canvas of a new scene. It keeps the locks and the places of the fixed boxes. */
export const emptyComposition = (composition: StoredComposition): Composition => {
  const copy = cloneComposition(composition);
  return {
    ...copy,
    sources: Object.fromEntries(
      Object.entries(copy.sources).map(([key, { locked }]) => [key, { enabled: false, visible: false, locked }]),
    ),
    ...emptyCanvas(),
  };
};

type Lists = Partial<Composition>;
const areEmpty = (...lists: (readonly unknown[] | undefined)[]): boolean => lists.every((list) => !list?.length);

export const isCompositionEmpty = (composition: Lists | null | undefined): boolean =>
  !composition ||
  areEmpty(
    composition.cameraSources,
    composition.screenShares,
    composition.remoteSources,
    composition.mediaSources,
    composition.imageLayers,
    composition.webSources,
    composition.textSources,
    composition.layerOrder,
  );

/** Every scene lists all guests. Whoever is hidden and awaits nobody has no place in this one. */
const hasPlace = ({ visible, awaits }: RemoteSource): boolean => visible !== false || awaits !== undefined;

/**
 * Whether the first camera gets the whole frame. Music has no picture, and web pages and texts stay in front of the
 * camera.
 */
export const hasNoPictures = (composition: Composition): boolean =>
  areEmpty(
    composition.cameraSources,
    composition.screenShares,
    composition.remoteSources.filter(hasPlace),
    composition.mediaSources.filter(({ kind }) => kind === 'video'),
    composition.imageLayers,
  );

/** Nobody has put anything into this scene: Preview offers to add a source, and TAKE would bring nothing. */
export const isSceneBlank = (composition: Composition): boolean =>
  hasNoPictures(composition) && areEmpty(composition.mediaSources, composition.webSources, composition.textSources);
