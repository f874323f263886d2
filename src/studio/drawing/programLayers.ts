import {
  applyOrder,
  type Box,
  boxOf,
  type Crop,
  type DrawingStroke,
  type DrawnOverlayKey,
  isLayerOn,
  isLayerSeen,
  isNotHidden,
  LAYER_LISTS,
  type Layered,
  type LayerList,
  mapLayerLists,
  mediaOwnerIdOf,
  type Orientation,
  orderedLayerIds,
  orientationOf,
  type RemoteSource,
  type Size,
  type SourceBox,
  sameCrop,
  seenGuest,
  type TextStyle,
} from '../composition';
import { filtersNeedTransparency, runnableFilters, type SourceFilter } from '../filters';

/** Fields that every layer has. `z` is its place in the list, 0 at the bottom. */
type Layer = { id: string; z: number };
type Placed = Layer & { box: Box; rotation: number; crop?: Crop };

/** A moving picture. `sourceId` names the media, which a duplicate shares with the layer that it copies. */
type Moving = Placed & { sourceId: string };

/** A guest's appearance, the same in every layer that shows them. */
export type GuestLook = {
  name: string;
  isCameraOff: boolean;
  /** The plain tile of a webinar's stage. */
  nameOnly: boolean;
  hasLabel: boolean;
  isMirrored: boolean;
  /** A guest's shared screen has a blurred copy of itself behind it. */
  hasBackdrop: boolean;
  pictureUrl: string;
  /** The size of the incoming picture. */
  size: Size | undefined;
};
/** Keyed by the ids of the guests' relays. */
export type GuestLooks = Readonly<Record<string, GuestLook>>;

/** A layer whose picture moves: it comes from a source, frame by frame. */
export type VideoLayer =
  | (Moving & { type: 'screen'; fill: boolean })
  | (Moving & { type: 'camera' | 'media'; transparent: boolean; filters?: SourceFilter[] })
  | (Moving & {
      type: 'remote';
      isMirrored: boolean;
      /** Set for both pictures of a guest's shared screen: true for the blurred one behind. */
      isBackdrop?: boolean;
      hasBackdrop?: boolean;
      /** The place of the label and the border, if the picture is not seen in the whole box. */
      tile?: Box;
      label?: string;
    })
  | (Moving & { type: 'web'; url: string; transparent: true });
export type PictureLayer = VideoLayer | (Placed & { type: 'image'; url: string });
export type TextLayer = Omit<Placed, 'crop'> & {
  type: 'text';
  content: string;
  style: TextStyle;
  transparent: true;
};
/** The label and the border over a person's picture. */
export type TileFrontLayer = Placed & { type: 'tile-front'; label?: string; isFramed: boolean };
/** A guest whose camera is off. `url` is empty if they have no picture. */
export type GuestTileLayer = Placed & { type: 'guest-tile'; name: string; nameOnly: boolean; url: string };
export type OverlayLayer = Layer & { type: 'overlay'; overlayKey: DrawnOverlayKey; box?: Box };
export type StrokesLayer = Layer & { type: 'strokes'; strokes: DrawingStroke[] };

/** One thing to draw, resolved and plain: it can be posted to a worker as it is. */
export type ProgramLayer = PictureLayer | TextLayer | OverlayLayer | StrokesLayer | GuestTileLayer | TileFrontLayer;

/** A composition ready to be drawn, in the frame for which its boxes were made. */
export type ProgramScene = { orientation: Orientation; layers: ProgramLayer[] };

/** Bottom to top. */
export const OVERLAY_KEYS = ['alertBox', 'logoOverlay', 'chatBox'] as const satisfies DrawnOverlayKey[];

const UNNUMBERED = 0;
type ShownSource = SourceBox & { id: string; visible?: boolean; offStage?: boolean; enabled?: boolean };

const placeOf = (source: ShownSource) => ({
  id: source.id,
  z: UNNUMBERED,
  box: boxOf(source),
  rotation: source.rotation ?? 0,
  ...(source.crop && { crop: source.crop }),
});
const filtering = (source: { filters?: SourceFilter[] }) => {
  const filters = runnableFilters(source.filters);
  return { transparent: filtersNeedTransparency(filters), ...(filters.length > 0 && { filters }) };
};
export const filtersOf = (layer: VideoLayer): SourceFilter[] | undefined =>
  'filters' in layer ? layer.filters : undefined;

const imageLayers = (composition: Layered): ProgramLayer[] => {
  const { imageLayers: images = [], sources, sourceAssetNames, imageBox } = composition;
  if (images.length > 0)
    return images.filter(isNotHidden).map((image) => ({ ...placeOf(image), type: 'image', url: image.url }));
  const url = sourceAssetNames?.customImage;
  if (!sources?.customImage?.enabled || !sources.customImage.visible || !url || !imageBox) return [];
  return [{ ...placeOf({ ...imageBox, id: 'legacy-image', rotation: 0 }), type: 'image', url }];
};

const overlayLayers = ({ sources, overlayBoxes }: Layered): ProgramLayer[] =>
  OVERLAY_KEYS.filter((key) => sources?.[key]?.enabled && sources[key].visible).map((key) => {
    const box = overlayBoxes?.[key];
    return { id: key, type: 'overlay', z: UNNUMBERED, overlayKey: key, ...(box && { box: boxOf(box) }) };
  });

const strokesLayer = ({ drawingStrokes: strokes = [] }: Layered): ProgramLayer[] =>
  strokes.length > 0 ? [{ id: 'strokes', type: 'strokes', z: UNNUMBERED, strokes }] : [];

const guestLayer = (source: RemoteSource, look: GuestLook | undefined, orientation: Orientation): ProgramLayer => {
  const seen = look?.hasBackdrop ? source : seenGuest(source, orientation, look?.size);
  if (look?.isCameraOff)
    return { ...placeOf(seen), type: 'guest-tile', name: look.name, nameOnly: look.nameOnly, url: look.pictureUrl };
  return {
    ...placeOf(source),
    type: 'remote',
    sourceId: mediaOwnerIdOf(source),
    isMirrored: look?.isMirrored ?? false,
    ...(look?.hasBackdrop && { hasBackdrop: true }),
    ...(seen !== source && { tile: boxOf(seen) }),
    // Before the first picture, the name would stand alone.
    ...(look?.hasLabel && look.name && look.size && { label: look.name }),
  };
};

export const applyLayerOrder = (layers: readonly ProgramLayer[], order: readonly string[]): ProgramLayer[] =>
  applyOrder(layers, order).map((layer, z) => ({ ...layer, z }));

/** Everything that shows, bottom to top. */
export const buildProgramLayers = (composition: Layered, guests: GuestLooks = {}): ProgramLayer[] => {
  const moving = (source: ShownSource & { mediaOwnerId?: string }) => ({
    ...placeOf(source),
    sourceId: mediaOwnerIdOf(source),
  });
  const canvas = mapLayerLists(composition, (layers) => [...layers]);
  const drawn: Record<LayerList, ProgramLayer[]> = {
    screenShares: canvas.screenShares
      .filter(isLayerSeen)
      .map((source) => ({ ...moving(source), type: 'screen', fill: source.fillFrame === true })),
    cameraSources: canvas.cameraSources
      .filter(isLayerSeen)
      .map((source) => ({ ...moving(source), type: 'camera', ...filtering(source) })),
    remoteSources: canvas.remoteSources
      .filter(isLayerSeen)
      .map((source) => guestLayer(source, guests[source.relayId ?? ''], orientationOf(composition.orientation))),
    imageLayers: imageLayers(composition),
    mediaSources: canvas.mediaSources
      .filter((source) => isLayerOn(source) && source.kind !== 'audio' && !source.stageHidden)
      .map((source) => ({ ...moving(source), type: 'media', ...filtering(source) })),
    webSources: canvas.webSources
      .filter(isLayerOn)
      .map((source) => ({ ...moving(source), type: 'web', url: source.url, transparent: true })),
    textSources: canvas.textSources
      .filter((source) => isLayerOn(source) && source.content.trim() !== '')
      .map(({ crop: _uncropped, ...source }) => ({
        ...placeOf(source),
        type: 'text',
        content: source.content,
        style: source.style,
        transparent: true,
      })),
  };
  const layers = [
    ...LAYER_LISTS.flatMap((list) => drawn[list]),
    ...overlayLayers(composition),
    ...strokesLayer(composition),
  ];
  // Hidden layers have positions in the order, too. Without them, the others could be stacked differently than on
  // Preview.
  const asOnPreview = applyOrder(layers, orderedLayerIds(composition));
  return applyLayerOrder(asOnPreview, composition.layerOrder ?? []);
};

export const buildProgramScene = (composition: Layered, guests?: GuestLooks): ProgramScene => ({
  orientation: orientationOf(composition.orientation),
  layers: buildProgramLayers(composition, guests),
});

const sameBox = (a?: Box, b?: Box): boolean =>
  a === b || (!!a && !!b && a.x === b.x && a.y === b.y && a.w === b.w && a.h === b.h);

/** True if two layers have the same kind, place, rotation and crop, and show the same picture or overlay. */
export const samePlacement = (a: ProgramLayer, b: ProgramLayer): boolean => {
  const place = (layer: ProgramLayer) => ({ rotation: 0, crop: undefined, url: '', overlayKey: '', ...layer });
  const first = place(a);
  const second = place(b);
  return (
    a.type === b.type &&
    first.rotation === second.rotation &&
    first.url === second.url &&
    first.overlayKey === second.overlayKey &&
    sameCrop(first.crop, second.crop) &&
    sameBox('box' in a ? a.box : undefined, 'box' in b ? b.box : undefined)
  );
};
