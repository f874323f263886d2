import { orientationOf } from './frame';
import { allLayers, LAYER_LISTS, mapLayerLists } from './layerLists';
import { backgroundLayerId } from './layerOrder';
import type { Composition, LayerList, RemoteSource, SourceBox } from './sources';

export const COMPOSITION_FIELDS: readonly (keyof Composition)[] = [
  'orientation',
  'sources',
  'cameraBox',
  'imageBox',
  'overlayBoxes',
  'sourceAssetNames',
  'drawingStrokes',
  'continuousBackgroundSourceId',
  ...LAYER_LISTS,
  'layerOrder',
];

/** A composition as older versions saved it, without the orientation and the kinds of layers that came later. */
export type StoredComposition = Omit<Composition, 'orientation' | LayerList> &
  Partial<Pick<Composition, 'orientation' | LayerList>>;

const copies = <Item extends object>(items: readonly Item[]): Item[] => items.map((item) => ({ ...item }));

const copyEach = <Value extends object>(map: Readonly<Record<string, Value>>): Record<string, Value> =>
  Object.fromEntries(Object.entries(map).map(([key, value]) => [key, { ...value }]));

/**
 * Copies each layer's own fields. Anything deeper is shared, because it is always replaced and never changed in place.
 */
export const cloneComposition = (composition: StoredComposition): Composition => ({
  ...mapLayerLists(composition, copies),
  orientation: orientationOf(composition.orientation),
  sources: copyEach(composition.sources),
  cameraBox: { ...composition.cameraBox },
  imageBox: { ...composition.imageBox },
  overlayBoxes: copyEach(composition.overlayBoxes as Record<string, SourceBox>),
  sourceAssetNames: { ...composition.sourceAssetNames },
  drawingStrokes: composition.drawingStrokes.map((stroke) => ({ ...stroke, points: copies(stroke.points) })),
  continuousBackgroundSourceId: backgroundLayerId(composition),
  textSources: (composition.textSources ?? []).map((text) => ({ ...text, style: { ...text.style } })),
  layerOrder: [...composition.layerOrder],
});

export const emptyCanvas = () =>
  ({
    ...mapLayerLists({}, () => []),
    drawingStrokes: [],
    continuousBackgroundSourceId: null,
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

export const isCompositionEmpty = (composition: Partial<Composition> | null | undefined): boolean =>
  !composition || (allLayers(composition).length === 0 && !composition.layerOrder?.length);

/** Every scene lists all guests. Whoever is hidden and awaits nobody has no place in this one. */
const hasPlace = ({ visible, awaits }: RemoteSource): boolean => visible !== false || awaits !== undefined;

/** Nobody has put anything into this scene: Preview offers to add a source, and TAKE would bring nothing. */
export const isSceneBlank = (composition: Composition): boolean =>
  allLayers({ ...composition, remoteSources: composition.remoteSources.filter(hasPlace) }).length === 0;

/**
 * Whether the first camera gets the whole frame. Music has no picture, and web pages and texts stay in front of the
 * camera.
 */
export const hasNoPictures = (composition: Composition): boolean =>
  isSceneBlank({
    ...composition,
    mediaSources: composition.mediaSources.filter(({ kind }) => kind === 'video'),
    webSources: [],
    textSources: [],
  });
